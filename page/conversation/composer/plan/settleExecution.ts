/*
 * Compares the parts of a request with those of the operations that were enqueued. One sent part
 * is enough to count the editor as consumed, and what is missing comes back block by block.
 */
import type { ChatSendOutcome, ChatSendRequest, EditorContentBlock, UnsentEditorBlock } from '../../contracts';
import { type ChatSendOperation, editorPartId, topPartId } from './buildPlan';

/** Tells what of the compose is on its way and what has to go back. */
export function settleChatSendExecution(
  { topFiles, editorBlocks, sendTarget }: ChatSendRequest,
  enqueued: readonly ChatSendOperation[],
): ChatSendOutcome {
  const sent = new Set(enqueued.flatMap(({ partIds }) => partIds));
  return {
    editorConsumed: sent.size > 0,
    consumedTopIds: topFiles.filter((top) => sent.has(topPartId(top))).map(({ id }) => id),
    unsentEditorBlocks: editorBlocks.filter((_, index) => !sent.has(editorPartId(index))).map(toUnsent),
    restoreSendTarget: sendTarget !== undefined && !enqueued.some((operation) => operation.sendTarget),
  };
}

function toUnsent(block: EditorContentBlock): UnsentEditorBlock {
  // Text returns in its `restoreText` form, while other blocks return as a mere id by which their
  // node or file has to be found again.
  if (block.type === 'text') return { type: 'text', text: block.restoreText };
  return { type: 'payload' in block ? 'extension' : 'attachment', id: block.id };
}
