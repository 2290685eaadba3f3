/*
 * Works out what goes back into the composer once a send has come to an end. The outcome names
 * what stayed unsent; attachments are filtered by it, and editor blocks are rebuilt in their old
 * order from the parts that were taken out. Whatever isn't kept loses its preview and is disposed
 * of, so the result must be used in place of the compose that was passed in.
 */
import type { JSONContent } from '@tiptap/core';
import type { ChatSendOutcome, ComposeRecoveryRecord, UnsentEditorBlock } from '../../contracts';
import { revokePreviews } from '../../recovery/previews';
import type { EditorComposePart } from '../parts/composeParts';
import { paragraphOf } from '../text/inlineNodes';
import { parseConsumedTextToContent } from '../text/mentionMarker';

/** All that a send took out of the composer. */
export type Compose = Omit<ComposeRecoveryRecord, 'channelKey' | 'attemptId' | 'draftText'>;

/** Lets go of what is on its way, and answers the rest; none when all went out. */
export function settleCompose(
  compose: Compose,
  parts: readonly EditorComposePart[],
  { editorConsumed, consumedTopIds, unsentEditorBlocks, restoreSendTarget }: ChatSendOutcome,
): Compose | undefined {
  // The editor's content did not go out, so the same object goes back with its previews and parts
  // still alive.
  if (!editorConsumed) return compose;

  const isUnsent = ({ id }: { id: string }) => unsentEditorBlocks.some((block) => 'id' in block && block.id === id);
  const rest: Compose = {
    blocks: rebuildBlocks(unsentEditorBlocks, parts),
    inlineAttachments: compose.inlineAttachments.filter(isUnsent),
    topAttachments: compose.topAttachments.filter(({ id }) => !consumedTopIds.includes(id)),
    sendTarget: restoreSendTarget ? compose.sendTarget : undefined,
    expanded: false,
  };

  const kept = [...rest.inlineAttachments, ...rest.topAttachments];
  // Compares by identity, which holds because the filters above pass on the same objects. A kept
  // attachment still shows its preview, so that one must not be revoked.
  revokePreviews([...compose.inlineAttachments, ...compose.topAttachments].filter((item) => !kept.includes(item)));
  for (const { block, extension, node } of parts) if (!isUnsent(block)) guarded(() => extension.dispose?.(node));
  return rest.blocks.length > 0 || rest.topAttachments.length > 0 || rest.sendTarget ? rest : undefined;
}

/**
 * Inline nodes gather in `line` until something standalone comes. Text, inline x, inline y, block
 * z become the text's blocks, one paragraph with x and y, then z.
 */
function rebuildBlocks(unsent: readonly UnsentEditorBlock[], parts: readonly EditorComposePart[]): JSONContent[] {
  const blocks: JSONContent[] = [];
  let line: JSONContent[] = [];
  const add = (standalone: JSONContent[]) => {
    blocks.push(...(line.length > 0 ? [paragraphOf(line)] : []), ...standalone);
    line = [];
  };

  for (const item of unsent) {
    if (item.type === 'text') {
      add(parseConsumedTextToContent(item.text));
      continue;
    }
    for (const { node, extension } of parts.filter(({ block }) => block.id === item.id)) {
      // Without a `restore`, or when it throws, the node goes back as it was taken out.
      const restored = guarded(() => extension.restore?.(node)) ?? node;
      if (extension.placement === 'block') add([restored]);
      else line.push(restored);
    }
  }
  // Writes the last line, which no standalone block has followed.
  add([]);
  return blocks;
}

/** An extension's fault must not cost the rest of the compose. */
function guarded<Result>(step: () => Result): Result | undefined {
  try {
    return step();
  } catch (error) {
    console.error('[MessageInput] a compose part could not be settled', error);
    return undefined;
  }
}
