// The service may have read its answer at any moment of a sync. Sequence numbers tell what of the meantime it lacks.

import { getMessageSortOrder } from '@/im/conversation/list/messageOrder';
import { sendQueueOf } from '@/im/conversation/sending/sendQueue';
import { type ImScope, pageScope } from '@/im/model/imScope';
import { OrderFactor } from '@/im/model/messagePaging';
import { isFromOtherSpace, lastStoredInSpace } from '@/im/model/spaceRules';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { BATCH_SEC } from '@/imClient/chatManager';
import { endWithStored, endWithUnsent, forgetMessages, lastMessagesOf, lastStoredOf } from '@/imClient/lastMessages';
import {
  ConversationAction,
  countAsUnread,
  ImConversation,
  isSameStream,
  lastSeqOf,
  type Message,
  type MessageExtra,
  MessageStatus,
  setConversationUnread,
} from '@/imClient/records';
import { addStreamChunks } from '@/imClient/streams';

/** One conversation since the sync was asked for. */
interface Meantime {
  live: ImConversation;
  /** "begun": since then. */
  state: 'known' | 'begun' | 'removed';
  /** Records change in place, so a change shows only beside a copy. */
  copy: typeof NOTHING;
  /** Its newest message at first, and the newest that has ever been here. */
  knownSeq: number;
  newestSeq: number;
  /** The messages since that counted as unread. */
  counted: { seq: number; isHere: boolean }[];
  /** What was set here, and holds against an answer from before. */
  changed: Set<'unread' | 'draft' | 'top'>;
  /** Whoever has set the unread count knew of everything up to here. */
  countedUpTo: number;
}

const NOTHING = { unread: 0, spaceUnread: 0, draft: '', top: 0 };

const keyOf = ({ channel }: ImConversation) => channel.getChannelKey();

function copyOf({ unread, extra, remoteExtra }: ImConversation): typeof NOTHING {
  return { unread, spaceUnread: extra.spaceUnread ?? unread, draft: remoteExtra.draft, top: extra.top ?? 0 };
}

function begin(live: ImConversation, state: Meantime['state'], copy = NOTHING, seq = 0): Meantime {
  return { live, state, copy, knownSeq: seq, newestSeq: seq, counted: [], changed: new Set(), countedUpTo: 0 };
}

/** Notes the live changes during one sync, and applies to its answer those that are newer. */
export class SyncJournal {
  readonly #scope: ImScope;
  readonly #meantimes: Map<string, Meantime>;

  constructor(known: readonly ImConversation[], scope = pageScope) {
    this.#scope = scope;
    this.#meantimes = new Map(known.map((live) => [keyOf(live), begin(live, 'known', copyOf(live), lastSeqOf(live))]));
  }

  readonly note = (live: ImConversation, action: ConversationAction): void => {
    const key = keyOf(live);
    if (action === ConversationAction.add) {
      const before = this.#meantimes.get(key) ?? begin(live, 'begun');
      this.#meantimes.set(key, { ...before, live, state: 'begun' });
    }
    const meantime = this.#meantimes.get(key);
    // Somebody may still change a record that has been removed.
    if (!meantime || meantime.state === 'removed') return;
    if (action === ConversationAction.remove) {
      meantime.changed.add('unread');
      Object.assign(meantime, { state: 'removed', copy: NOTHING });
    } else {
      noteChange(meantime, this.#scope);
    }
  };

  /**
   * The service has counted anew, up to that message. This holds against an answer from before, also where it changes
   * nothing here.
   */
  noteRecount(live: ImConversation, upToSeq = 0): void {
    this.note(live, ConversationAction.update);
    const meantime = this.#meantimes.get(keyOf(live));
    meantime?.changed.add('unread');
    if (meantime) meantime.countedUpTo = upToSeq;
  }

  /** Changes the synced records. Conversations that the answer lacks come first. */
  merge(synced: readonly ImConversation[]): ImConversation[] {
    const unanswered = new Map(this.#meantimes);
    const answered = synced.filter((conversation) => {
      const meantime = unanswered.get(keyOf(conversation));
      unanswered.delete(keyOf(conversation));
      if (meantime) return catchUp(conversation, meantime, this.#scope);
      endWithQueued(conversation, this.#scope);
      return true;
    });
    // What was hidden in another window comes back with what has come since, and with that alone.
    const begun = [...unanswered.values()].flatMap((meantime) => {
      const conversation = emptied(meantime.live, this.#scope);
      const isListed = catchUp(conversation, meantime, this.#scope);
      return isListed && (conversation.lastMessage || meantime.state === 'begun') ? conversation : [];
    });
    return [...this.#unheardOf(synced), ...begun, ...answered];
  }

  /**
   * Chats with people of which the service knows nothing, since all that was written there hasn't got out. Of a group only
   * the service can tell whether the user is still in it.
   */
  #unheardOf(synced: readonly ImConversation[]): ImConversation[] {
    const { im } = this.#scope;
    const known = new Set([...this.#meantimes.keys(), ...synced.map(keyOf)]);
    const channels = [...sendQueueOf(im).values()].flatMap(([first]) => first?.channel ?? []);
    return channels.flatMap((channel) => {
      if (channel.channelType !== CHANNEL_TYPE_PERSON || known.has(channel.getChannelKey())) return [];
      const conversation = new ImConversation(im, channel);
      endWithQueued(conversation, this.#scope);
      const { lastMessage } = conversation;
      return lastMessage && !im.conversationManager.isRemoved(lastMessage) ? conversation : [];
    });
  }
}

function noteChange(meantime: Meantime, scope: ImScope): void {
  const { live, copy, newestSeq, counted, changed } = meantime;
  const [now, seq] = [copyOf(live), lastSeqOf(live)];
  if (seq > newestSeq && now.unread > copy.unread) {
    counted.push({ seq, isHere: !isFromOtherSpace(live.channel, lastStoredOf(live), scope) });
  } else if (now.unread !== copy.unread || now.spaceUnread !== copy.spaceUnread) {
    changed.add('unread');
  }
  if (now.draft !== copy.draft) changed.add('draft');
  if (now.top !== copy.top) changed.add('top');
  Object.assign(meantime, { copy: now, newestSeq: Math.max(seq, newestSeq) });
}

function emptied({ channel, timestamp, extra, remoteExtra }: ImConversation, { im }: ImScope): ImConversation {
  const place = { ...extra, spaceUnread: undefined, spaceLastMessage: undefined };
  return Object.assign(new ImConversation(im, channel), { timestamp, extra: place, remoteExtra });
}

/** Answers whether the conversation is still listed. */
function catchUp(synced: ImConversation, meantime: Meantime, scope: ImScope): boolean {
  const { live, state, newestSeq, counted, changed, countedUpTo } = meantime;
  const answeredSeq = lastSeqOf(synced);
  // An answer with a message that has not arrived here yet was read after all that has.
  if (state === 'removed') return answeredSeq > newestSeq;

  if (changed.has('unread') && answeredSeq <= Math.max(newestSeq, countedUpTo)) {
    setConversationUnread(synced, live.unread);
    synced.extra.spaceUnread = live.extra.spaceUnread ?? synced.extra.spaceUnread;
  } else {
    for (const { seq, isHere } of counted) if (seq > answeredSeq) countAsUnread(synced, isHere);
  }
  if (changed.has('draft') || live.remoteExtra.version > synced.remoteExtra.version) {
    synced.remoteExtra = live.remoteExtra;
  }
  if (changed.has('top')) synced.extra.top = live.extra.top;
  catchUpEnd(synced, meantime, scope);
  synced.reloadIsMentionMe();
  return true;
}

function catchUpEnd(synced: ImConversation, { live, knownSeq, newestSeq }: Meantime, scope: ImScope): void {
  const isHere = (message: Message) => !isFromOtherSpace(live.channel, message, scope);
  const isDeleted = ({ messageSeq }: Message) => messageSeq > lastSeqOf(live) && messageSeq <= newestSeq;
  // Once the last one is deleted, one that was known before is the last again.
  const sinceSeq = lastMessagesOf(synced).some(isDeleted) ? 0 : knownSeq;
  forgetMessages(synced, isDeleted);
  for (const message of lastMessagesOf(live)) {
    const answered = lastMessagesOf(synced).find(({ messageSeq }) => messageSeq === message.messageSeq);
    if (answered && isSameStream(message, answered)) addStreamChunks(answered, message);
    if (answered && isNewer(message.remoteExtra, answered.remoteExtra)) answered.remoteExtra = message.remoteExtra;
    if (!answered && message.messageSeq > sinceSeq) endWithStored(synced, message, isHere);
  }

  const { lastMessage: unsent } = live;
  if (!unsent || unsent.messageSeq > 0 || unsent.status === MessageStatus.normal) return;
  const isStored = synced.lastMessage?.clientMsgNo === unsent.clientMsgNo;
  const { messageSeq = 0 } = lastStoredInSpace(synced, scope) ?? {};
  const isPassed = unsent.status === MessageStatus.failed && messageSeq > lastSeqOf(live);
  if (!isStored && !isPassed) endWithUnsent(synced, unsent);
}

/** For a list that this page hasn't had, or had left for another space's. */
function endWithQueued(synced: ImConversation, scope: ImScope): void {
  const unsent = sendQueueOf(scope.im).unsentCopies(synced.channel, scope).at(-1);
  if (!unsent || isFromOtherSpace(synced.channel, unsent.message, scope)) return;
  const { messageSeq = 0, timestamp = 0 } = lastStoredInSpace(synced, scope) ?? {};
  // An old one would take the row down with it, and hide what has come since.
  const isOld = unsent.status === MessageStatus.failed && timestamp - unsent.timestamp > BATCH_SEC;
  if (!isOld && getMessageSortOrder(unsent) > messageSeq * OrderFactor) endWithUnsent(synced, unsent.message);
}

function isNewer(here: MessageExtra, answered: MessageExtra): boolean {
  return !answered.revoke && (here.revoke || here.extraVersion > answered.extraVersion);
}
