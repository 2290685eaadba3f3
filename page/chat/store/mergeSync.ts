// The service may have read its answer at any moment of a sync. Sequence numbers tell what of the meantime it lacks.

import { type ImScope, pageScope } from '@/im/model/imScope';
import { isFromOtherSpace, lastStoredInSpace } from '@/im/model/spaceRules';
import { endWithUnsent, forgetMessages, lastStoredOf } from '@/imClient/lastMessages';
import {
  ConversationAction,
  type ImConversation,
  isSameStream,
  lastSeqOf,
  type Message,
  MessageStatus,
} from '@/imClient/records';

/** Records change in place, so a change shows only beside a copy. */
interface State {
  lastMessage?: Message;
  seq: number;
  unread: number;
  spaceUnread: number;
  draft: string;
  top: number;
}

/** What has happened to one conversation since the sync was asked for. */
interface Meantime {
  live: ImConversation;
  /** Its last message before the sync. */
  knownSeq: number;
  highestSeq: number;
  /** The service's last count knew of everything up to here. */
  countedUpTo: number;
  /** The messages that counted as unread. */
  counted: { seq: number; inSpace: boolean }[];
  changed: Set<'lastMessage' | 'unread' | 'draft' | 'top'>;
  removed: boolean;
}

const NOTHING: State = { seq: 0, unread: 0, spaceUnread: 0, draft: '', top: 0 };

const keyOf = ({ channel }: ImConversation) => channel.getChannelKey();

function stateOf(conversation: ImConversation): State {
  const { lastMessage, unread, extra, remoteExtra } = conversation;
  const [seq, { draft }] = [lastSeqOf(conversation), remoteExtra];
  return { lastMessage, seq, unread, spaceUnread: extra.spaceUnread ?? unread, draft, top: extra.top ?? 0 };
}

/** Notes the live changes during one sync, and applies to its answer those that are newer. */
export class SyncJournal {
  readonly #scope: ImScope;
  readonly #known: readonly ImConversation[];
  readonly #states: Map<string, State>;
  readonly #meantimes = new Map<string, Meantime>();

  constructor(known: readonly ImConversation[], scope = pageScope) {
    this.#scope = scope;
    this.#known = known;
    this.#states = new Map(known.map((conversation) => [keyOf(conversation), stateOf(conversation)]));
  }

  readonly note = (live: ImConversation, action: ConversationAction): void => {
    const key = keyOf(live);
    const before = this.#states.get(key) ?? NOTHING;
    const now = stateOf(live);
    const meantime = this.#meantimes.get(key);
    const { counted, changed }: Pick<Meantime, 'counted' | 'changed'> = meantime ?? { counted: [], changed: new Set() };
    const highestSeq = Math.max(meantime?.highestSeq ?? before.seq, now.seq);
    const removed = action === ConversationAction.remove;

    if (action === ConversationAction.add || now.lastMessage !== before.lastMessage || now.seq !== before.seq) {
      changed.add('lastMessage');
    }
    const isRecount = now.seq <= before.seq && (now.unread !== before.unread || now.spaceUnread !== before.spaceUnread);
    if (removed || isRecount || now.unread < before.unread || now.spaceUnread < before.spaceUnread) {
      changed.add('unread');
    } else if (now.unread > before.unread) {
      counted.push({ seq: now.seq, inSpace: !isFromOtherSpace(live.channel, lastStoredOf(live), this.#scope) });
    }
    if (now.draft !== before.draft) changed.add('draft');
    if (now.top !== before.top) changed.add('top');

    this.#states.set(key, removed ? NOTHING : now);
    const { knownSeq = before.seq, countedUpTo = 0 } = meantime ?? {};
    this.#meantimes.set(key, { live, knownSeq, highestSeq, countedUpTo, counted, changed, removed });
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

  /** Changes the synced records. Conversations that began in the meantime come first. */
  merge(synced: readonly ImConversation[]): ImConversation[] {
    const unanswered = new Map(this.#meantimes);
    const kept = synced.filter((conversation) => {
      const meantime = unanswered.get(keyOf(conversation));
      if (!meantime) return true;
      unanswered.delete(keyOf(conversation));
      if (meantime.removed) return stateOf(conversation).seq > meantime.highestSeq;
      catchUp(conversation, meantime, this.#scope);
      return true;
    });
    const begun = [...unanswered.values()].flatMap((meantime) => {
      if (meantime.removed || !meantime.changed.has('lastMessage')) return [];
      const conversation = beginAnew(meantime);
      // Perhaps a message changed that had been hidden with the rest, and no new one came.
      return conversation.lastMessage || meantime.knownSeq === 0 ? conversation : [];
    });
    const merged = [...begun, ...kept];
    return [...this.#putUnsentLast(merged), ...merged];
  }

  /** What the user is still sending comes after all that is stored. Answers the conversations that were missing. */
  #putUnsentLast(merged: readonly ImConversation[]): ImConversation[] {
    const byKey = new Map(merged.map((conversation) => [keyOf(conversation), conversation]));
    const lives = new Map(this.#known.map((conversation) => [keyOf(conversation), conversation]));
    for (const [key, { live, removed }] of this.#meantimes) {
      if (removed) lives.delete(key);
      else lives.set(key, live);
    }
    return [...lives].flatMap(([key, live]) => {
      const { lastMessage: unsent } = live;
      if (!unsent || unsent.messageSeq > 0 || unsent.status === MessageStatus.normal) return [];
      const conversation = byKey.get(key);
      if (!conversation) return beginAnew({ live, knownSeq: lastSeqOf(live), counted: [], changed: new Set() });
      const isAnswered = conversation.lastMessage?.clientMsgNo === unsent.clientMsgNo;
      const { messageSeq = 0 } = lastStoredInSpace(conversation, this.#scope) ?? {};
      const isPassed = unsent.status === MessageStatus.failed && messageSeq > lastSeqOf(live);
      if (conversation === live || isAnswered || isPassed) return [];
      endWithUnsent(conversation, unsent);
      return [];
    });
  }
}

/** The answer lacks a conversation that was hidden in another window, and only what has come since brings it back. */
function beginAnew({
  live,
  knownSeq,
  counted,
  changed,
}: Pick<Meantime, 'live' | 'knownSeq' | 'counted' | 'changed'>): ImConversation {
  forgetMessages(live, ({ messageSeq }) => messageSeq > 0 && messageSeq <= knownSeq);
  if (changed.has('unread')) return live;
  live.unread = counted.length;
  if (live.extra.spaceUnread !== undefined) live.extra.spaceUnread = counted.filter(({ inSpace }) => inSpace).length;
  return live;
}

function catchUp(synced: ImConversation, meantime: Meantime, scope: ImScope): void {
  const { live, highestSeq, countedUpTo, counted, changed } = meantime;
  const { extra } = synced;
  const answered = stateOf(synced);
  // An answer with a message that has not arrived here yet was read after all that has.
  const isBehind = answered.seq <= highestSeq;

  if (changed.has('unread') && (isBehind || answered.seq <= countedUpTo)) {
    synced.unread = live.unread;
    if (extra.spaceUnread !== undefined) extra.spaceUnread = stateOf(live).spaceUnread;
  } else {
    const later = counted.filter(({ seq }) => seq > answered.seq);
    const here = later.filter(({ inSpace }) => inSpace).length;
    synced.unread += later.length;
    if (extra.spaceUnread !== undefined || here < later.length) extra.spaceUnread = answered.spaceUnread + here;
  }

  const last = live.lastMessage?.messageSeq === 0 ? (live.lastStored ?? synced.lastMessage) : live.lastMessage;
  // A page that starts while a bot writes hears a chunk from the middle; the answer has the text from its beginning.
  const isChunkOfAnswer = last && isSameStream(last, synced.lastMessage);
  // The user's own may have been revoked in another window before its acknowledgement came here.
  const isRevokedInAnswer = synced.lastMessage?.remoteExtra.revoke && last?.messageID === synced.lastMessage.messageID;
  const knowsMore = changed.has('lastMessage') && !isChunkOfAnswer && !isRevokedInAnswer;
  if (isBehind && (knowsMore || last?.remoteExtra.revoke)) {
    // The answer may know a later message of this space than the one held here, and may be replaced by one of another.
    const [shown, { spaceLastMessage: held }] = [lastStoredInSpace(synced, scope), live.extra];
    const later = (shown?.messageSeq ?? 0) > (held?.messageSeq ?? 0) ? shown : held;
    extra.spaceLastMessage = isFromOtherSpace(live.channel, last, scope) ? later : undefined;
    synced.lastMessage = last;
    synced.timestamp = last?.timestamp ?? live.timestamp;
  }
  if (changed.has('draft') || live.remoteExtra.version > synced.remoteExtra.version) {
    synced.remoteExtra = live.remoteExtra;
  }
  if (changed.has('top')) extra.top = live.extra.top;
  synced.reloadIsMentionMe();
}
