import { getCurrentImConversationStore } from '@/chat/store/conversationStore';
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { isCounted } from '@/im/conversation/unread/countUnread';
import { pageScope } from '@/im/model/imScope';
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

interface Missed {
  last: Message;
  /** The last one that was here before. */
  knownSeq: number;
  unread: number;
}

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
      const knownSeq = before.get(channel.getChannelKey()) ?? 0;
      return last && last.messageSeq > knownSeq ? { last, knownSeq, unread } : [];
    });
    inBackground('alerts after an outage', alertNewest(missed));
  });
}

async function alertNewest(missed: Missed[]): Promise<void> {
  const session = captureAttentionSession();
  // A pause may have begun meanwhile, too.
  if (missed.length > 0 && !quickMuteStore.isFresh) await quickMuteStore.refresh();
  let left = MOST_CHATS;
  for (const chat of missed.sort((a, b) => b.last.timestamp - a.last.timestamp)) {
    const { channel } = chat.last;
    // The list doesn't tell whether a thread is muted.
    await loadOriginInfo(channel);
    const message = isChannelMuted(channel) ? undefined : await lastToTell(chat);
    if (!isAttentionContextCurrent(session)) return;
    if (!message) continue;
    scheduleMessageAttention(message, session, isChatWatched);
    // That one only tells the other windows that it is told.
    if (!(await isChatWatched(message))) left--;
    if (left === 0) return;
  }
}

/** A notice or a recalled message may have followed what the user has to hear of. */
async function lastToTell({ last, knownSeq, unread }: Missed): Promise<Message | undefined> {
  const isToBeTold = (message: Message) => !isSilentMessage(message) && !message.remoteExtra.revoke;
  if (isToBeTold(asWhole(last))) return asWhole(last);
  const page = await ZERuv.conversationProvider?.syncMessages(last.channel).catch(() => []);
  const counted = (page ?? []).filter((message) => isCounted(last.channel, message, pageScope)).slice(-unread);
  return counted
    .filter(({ messageSeq }) => messageSeq > knownSeq)
    .map(asWhole)
    .findLast(isToBeTold);
}

/** The service tells of a streamed message by its last part, which by itself alerts nobody. */
function asWhole(message: Message): Message {
  return Object.assign(Object.create(message), { streamSeq: 0 });
}
