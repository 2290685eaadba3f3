/** Taking an own revoked message back into the composer. */
import type { Mention } from '@/imClient/contents';
import type { Message } from '@/imClient/records';

/** The largest image or file that is fetched again for the composer. */
export const MAX_REEDIT_FILE_BYTES = 100 * 1024 * 1024;

/** What an administrator revoked stays revoked. `blocksOf` is the view's way of taking a message apart. */
export function canReeditRevokedMessage<M extends Pick<Message, 'fromUID' | 'remoteExtra'>>(
  message: M,
  ownUid: string | undefined,
  blocksOf: (message: M) => readonly unknown[],
): boolean {
  const { revoke, revoker } = message.remoteExtra;
  if (!ownUid || !revoke || message.fromUID !== ownUid) return false;
  return (revoker || message.fromUID) === ownUid && blocksOf(message).length > 0;
}

interface Restoring<Block> {
  restoreBlock(block: Block): unknown;
  onBlockError(block: Block, error: unknown): void;
  onComplete(): void;
}

/** One after another, so that they keep their order; a block that fails doesn't cost the others. */
export async function restoreReeditableMessageBlocks<Block>(
  blocks: readonly Block[],
  { restoreBlock, onBlockError, onComplete }: Restoring<Block>,
): Promise<void> {
  try {
    for (const block of blocks) {
      try {
        await restoreBlock(block);
      } catch (error) {
        onBlockError(block, error);
      }
    }
  } finally {
    onComplete();
  }
}

/** The offsets of a rich text count over all its blocks; a block takes the entities that lie wholly inside it. */
export function rebaseMentionEntitiesForBlock(
  mention: Mention | undefined,
  blockStart: number,
  blockLength: number,
): Mention | undefined {
  if (!mention?.entities?.length) return mention;
  const blockEnd = blockStart + blockLength;
  const entities = mention.entities
    .filter(({ offset, length }) => offset >= blockStart && length > 0 && offset + length <= blockEnd)
    .map((entity) => ({ ...entity, offset: entity.offset - blockStart }));
  return { ...mention, uids: [], entities };
}
