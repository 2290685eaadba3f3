import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { captureCurrentImConversationSyncContext } from '@/im/model/syncContext';
import { insist } from '@/im/services/insist';
import { systemClock } from '@/imClient/clock';
import type { SpaceMembership } from '@/imClient/config';
import type { ImClient } from '@/imClient/ImClient';
import type { ImConversation } from '@/imClient/records';

export interface ConversationSyncResult {
  conversations: ImConversation[];
  spaceUnreads?: Record<string, number>;
  spaceMemberships?: SpaceMembership[];
  isCurrent(): boolean;
  /** Makes the list the IM client's: at most once, and only while the sync is current. Answers whether it did. */
  commit(list?: ImConversation[]): boolean;
}

interface SyncOptions {
  canCommit?: () => boolean;
  deferCommit?: boolean;
}

const latestSyncs = new WeakMap<ImClient, symbol>();

/** Resolves to nothing when a newer sync, another context or `canCommit` has overtaken this one. */
export async function syncCurrentImConversations({
  canCommit,
  deferCommit,
}: SyncOptions = {}): Promise<ConversationSyncResult | undefined> {
  const im = currentImRuntime();
  const callback = im.config.provider.syncConversationsCallback;
  if (!callback) throw new Error('No conversation sync callback is installed');

  const contextIsCurrent = captureCurrentImConversationSyncContext();
  const thisSync = Symbol();
  latestSyncs.set(im, thisSync);
  const isCurrent = () =>
    contextIsCurrent() &&
    (canCommit?.() ?? true) &&
    currentImRuntime() === im &&
    im.config.provider.syncConversationsCallback === callback &&
    latestSyncs.get(im) === thisSync;

  const conversations = await callback({ canCommit: isCurrent }).catch((error) => {
    if (!isCurrent()) return undefined;
    latestSyncs.delete(im);
    throw error;
  });
  if (!conversations || !isCurrent()) return undefined;

  let committed = false;
  const commit = (list: ImConversation[] = conversations) => {
    if (committed || !isCurrent()) return false;
    committed = true;
    const manager = im.conversationManager;
    manager.conversations = list;
    for (const { remoteExtra } of [...conversations, ...list]) {
      manager.maxExtraVersion = Math.max(manager.maxExtraVersion, remoteExtra.version);
    }
    const syncReminders = async () => {
      // The next sync asks as well.
      if (contextIsCurrent() && latestSyncs.get(im) === thisSync) await im.reminderManager.sync();
    };
    insist(systemClock, syncReminders).catch((error) =>
      console.error('[im-conversation-sync] reminder sync failed', error),
    );
    return true;
  };

  if (!deferCommit) commit();
  const { spaceUnreads, spaceMemberships } = conversations;
  return { conversations, spaceUnreads, spaceMemberships, isCurrent, commit };
}
