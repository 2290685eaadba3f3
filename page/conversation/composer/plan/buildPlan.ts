/*
 * Decides which messages a compose becomes, without sending anything. An edit is settled first,
 * then a single rich text for all, then files followed by a rich text, and last one operation for
 * each block. The part ids tie every operation to its place in the request, by which the settling
 * later tells what went out.
 */
import {
  type AttachmentFile,
  type ChatSendRequest,
  type ChatSendTarget,
  type EditorContentBlock,
  type ExtensionBlock,
  HandlerType,
  type OutgoingText,
} from '../../contracts';
import { isImageFile } from '../parts/fileKinds';

export type RichTextPart = OutgoingText | { image: File };

/** One message, or one edit. It owns the named parts of the compose. */
export type ChatSendOperation = {
  partIds: string[];
  /** At most one operation of a plan has it. */
  sendTarget?: ChatSendTarget;
  /**
   * Skipped when nothing before it in the plan went out.
   */
  requiresPreviousEnqueue?: boolean;
} & (
  | ({ kind: 'edit_text'; sendTarget: ChatSendTarget } & OutgoingText)
  | ({ kind: 'send_text' } & OutgoingText)
  | { kind: 'send_media'; attachment: AttachmentFile }
  | { kind: 'send_rich_text'; parts: RichTextPart[] }
  | { kind: ExtensionBlock['type']; payload: unknown }
);

export const topPartId = ({ id }: AttachmentFile) => `top:${id}`;
/**
 * The position is the identity here, since text blocks are not looked up by an id. The settling
 * must count over the same unfiltered `editorBlocks`.
 */
export const editorPartId = (index: number) => `editor:${index}`;

/** The files above the editor go first, then the editor's content in its order. Text and pictures join where they can. */
export function buildChatSendPlan(
  request: ChatSendRequest,
  isPicture: (file: File) => boolean = isImageFile,
): ChatSendOperation[] {
  const { topFiles, editorBlocks, sendTarget, text, mention } = request;
  const editorIds = editorBlocks.map((_, index) => editorPartId(index));
  const hasText = editorBlocks.some(({ type }) => type === 'text');

  // An edit changes text only: pictures and top files get no operation, and their ids stay out of
  // `partIds`. Text, image, text gives `editor:0 editor:2`; without a text block the plan is
  // empty.
  if (sendTarget?.handlerType === HandlerType.edit) {
    const partIds = editorIds.filter((_, index) => editorBlocks[index]?.type === 'text');
    return hasText ? [{ kind: 'edit_text', partIds, text, mention, sendTarget }] : [];
  }

  const files = editorBlocks.flatMap((block) => ('file' in block ? block.file : []));
  // `every` is true for no files at all, so plain text passes as well. That is why the second use
  // below also asks for `files.length > 0`.
  const canBeRich = hasText && files.every(isPicture) && !editorBlocks.some((block) => 'payload' in block);
  const inlineParts = editorBlocks.flatMap(richTextPartsOf);
  if (canBeRich && topFiles.length > 0 && topFiles.every(({ file }) => isPicture(file))) {
    const parts = [...topFiles.map(({ file }) => ({ image: file })), ...inlineParts];
    return [{ kind: 'send_rich_text', partIds: [...topFiles.map(topPartId), ...editorIds], parts, sendTarget }];
  }

  // One top file that is no picture sends all of them singly. With `a.pdf` above and text, image,
  // text below, the PDF goes first and one rich text with the target follows.
  const plan = topFiles.map((top) => mediaOperation(top, topPartId(top)));
  if (canBeRich && files.length > 0) {
    return [...plan, { kind: 'send_rich_text', partIds: editorIds, parts: inlineParts, sendTarget }];
  }

  // The first block that can quote gets the target, and -1 means none can. For image, text, PDF,
  // text it is index 1, so the second text goes without the quote.
  const carrier = editorBlocks.findIndex(acceptsTarget);
  for (const [index, block] of editorBlocks.entries()) {
    const operation = operationOf(block, editorPartId(index));
    plan.push(sendTarget && index === carrier ? { ...operation, sendTarget } : operation);
  }
  // A file cannot quote, so an empty text carries the reply.
  if (sendTarget && carrier < 0 && plan.length > 0) {
    // `reply:empty` equals no top or editor id, so the settling never takes it for a part of the
    // compose.
    plan.push({ kind: 'send_text', partIds: ['reply:empty'], text: '', sendTarget, requiresPreviousEnqueue: true });
  }
  return plan;
}

function acceptsTarget(block: EditorContentBlock): boolean {
  return block.type === 'text' || ('payload' in block && block.acceptsSendTarget === true);
}

function richTextPartsOf(block: EditorContentBlock): RichTextPart[] {
  if (block.type === 'text') return [block.plain];
  return 'file' in block ? [{ image: block.file }] : [];
}

function operationOf(block: EditorContentBlock, partId: string): ChatSendOperation {
  if (block.type === 'text') return { kind: 'send_text', partIds: [partId], text: block.text, mention: block.mention };
  if ('payload' in block) return { kind: block.type, partIds: [partId], payload: block.payload };
  return mediaOperation(block, partId);
}

function mediaOperation({ id, file }: AttachmentFile, partId: string): ChatSendOperation {
  return { kind: 'send_media', partIds: [partId], attachment: { id, file } };
}
