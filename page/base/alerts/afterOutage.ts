import { getCurrentImConversationStore } from '@/chat/store/conversationStore';
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { isChannelMuted } from '@/im/model/quietChannels';
import { lastStoredInSpace } from '@/im/model/spaceRules';
import { captureCurrentImConversationSyncContext } from '@/im/model/syncContext';
import { toldToOwnWindows } from '@/im/services/unreadConversationSync';
import { ConnectStatus } from '@/imClient/connectManager';
import { isImConnected } from '@/imClient/connectStatusListener';
import { lastSeqOf, type Message } from '@/imClient/records';
import { inBackground } from '../listeners/backgroundWork';
import { loadOriginInfo } from '../listeners/originInfo';
import { quickMuteStore } from '../quickMute/quickMuteStore';
import { scheduleMessageAttention } from './attention';
import { captureAttentionSession, isAttentionContextCurrent } from './attentionSession';
import { isSilentMessage } from './decision';
import { isChatWatched } from './inView';

declare module '@/framework/app/bus' {
  interface BusEvents {
    /** Another window of the user's has reached the IM server. */
    'im-line-is-back': undefined;
  }
}

const MOST_CHATS = 3;

/**
 * The line never brings what was written while it was away. The list of chats that follows an outage does, and the chats
 * with the newest of it alert for their last message.
 */
export function alertAfterOutages(): void {
  const im = currentImRuntime();
  const store = getCurrentImConversationStore();
  /** Whether there was a list before the outage, and it is still that one. */
  let isSameList = store.freshness === 'ready' ? captureCurrentImConversationSyncContext() : () => false;
  /** How far each chat had come when the line went. */
  let known: Map<string, number> | undefined;
  const readKnown = () =>
    new Map(im.conversationManager.conversations.map((each) => [each.channel.getChannelKey(), lastSeqOf(each)]));

  im.connectManager.addConnectStatusListener((status) => {
    if (status !== ConnectStatus.connected) known = readKnown();
    else if (isSameList()) void toldToOwnWindows(Promise.resolve(), { event: 'im-line-is-back' });
  });
  // A chat that the user looks at in this window would else alert in the one that was faster.
  subscribeBus('im-line-is-back', () => {
    const isWaiting = im.connectManager.status === ConnectStatus.disconnected;
    if (isWaiting && ZERuv.loginInfo.isLogined()) im.connect();
  });

  subscribeBus('conversation-list-refreshed', () => {
    const before = isSameList() && known;
    isSameList = captureCurrentImConversationSyncContext();
    known = isImConnected(im) ? undefined : readKnown();
    if (!before) return;
    const missed = store.conversations.flatMap(({ conversation, channel, unread }) => {
      const last = unread > 0 && lastStoredInSpace(conversation);
      const isNews = last && last.messageSeq > (before.get(channel.getChannelKey()) ?? 0);
      return isNews && !isSilentMessage(last) && !last.remoteExtra.revoke ? last : [];
    });
    inBackground('alerts after an outage', alertNewest(missed));
  });
}

async function alertNewest(missed: Message[]): Promise<void> {
  const session = captureAttentionSession();
  // A pause may have begun meanwhile, too.
  if (missed.length > 0 && !quickMuteStore.isFresh) await quickMuteStore.refresh();
  let left = MOST_CHATS;
  for (const message of missed.sort((a, b) => b.timestamp - a.timestamp)) {
    // The list doesn't tell whether a thread is muted.
    await loadOriginInfo(message.channel);
    if (!isAttentionContextCurrent(session)) return;
    if (isChannelMuted(message.channel)) continue;
    scheduleMessageAttention(message, session, isChatWatched);
    if (--left === 0) return;
  }
}
