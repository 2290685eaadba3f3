import { ZERuv } from '@/framework/app/ZERuv';
import type { ImConversation } from '@/imClient/records';
import { type PinnedChannel, PinnedService } from '../sidebar/pins';
import { prepareCurrentImConversationSnapshot } from './conversationRules';
import { syncCurrentImConversations, withConversationSyncTimeout } from './conversationSync';
import { spaceUnreadStore } from './spaceUnreadStore';

interface Attempt {
  canCommit(): boolean;
  filterTextPreview: boolean;
  /** Runs in the same turn as the commit, so that no live event can come between the two lists. */
  onCommit(list: ImConversation[]): void;
}

/** One try to replace the IM client's conversations by the service's. False when it was overtaken. */
export async function attemptSync({ canCommit, filterTextPreview, onCommit }: Attempt): Promise<boolean> {
  const authorityRevision = spaceUnreadStore.getAuthorityRevision();
  const pinnedRequest = ZERuv.shared.currentSpaceId ? loadPinned() : undefined;
  const result = await withConversationSyncTimeout(syncCurrentImConversations({ canCommit, deferCommit: true }));
  if (!result?.isCurrent()) return false;
  const pinned = await pinnedRequest;
  if (!result.isCurrent()) return false;

  const list = prepareCurrentImConversationSnapshot(result.conversations, pinned, { filterTextPreview });
  if (!result.commit(list)) return false;
  if (result.spaceMemberships) spaceUnreadStore.replaceMemberships(result.spaceMemberships);
  if (result.spaceUnreads) spaceUnreadStore.replaceTotals(result.spaceUnreads, authorityRevision);
  onCommit(list);
  return true;
}

async function loadPinned(): Promise<PinnedChannel[] | undefined> {
  try {
    return await PinnedService.list();
  } catch (error) {
    console.warn('[im-conversations] failed to load pinned channels', error);
    return undefined;
  }
}
