// The service may have read its answer at any moment of a sync. Sequence numbers tell what of the meantime it lacks.

import { type ImScope, pageScope } from '@/im/model/imScope';
import { isFromOtherSpace } from '@/im/model/spaceRules';
import { ConversationAction, type ImConversation, isSameStream, type Message } from '@/imClient/records';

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
  highestSeq: number;
  /** The messages that counted as unread. */
  counted: { seq: number; inSpace: boolean }[];
  changed: Set<'lastMessage' | 'unread' | 'draft' | 'top'>;
  removed: boolean;
}

const NOTHING: State = { seq: 0, unread: 0, spaceUnread: 0, draft: '', top: 0 };

const keyOf = ({ channel }: ImConversation) => channel.getChannelKey();

function stateOf({ lastMessage, unread, extra, remoteExtra: { draft } }: ImConversation): State {
  const seq = lastMessage?.messageSeq ?? 0;
  return { lastMessage, seq, unread, spaceUnread: extra.spaceUnread ?? unread, draft, top: extra.top ?? 0 };
}

/** Notes the live changes during one sync, and applies to its answer those that are newer. */
export class SyncJournal {
  readonly #scope: ImScope;
  readonly #states: Map<string, State>;
  readonly #meantimes = new Map<string, Meantime>();

  constructor(known: readonly ImConversation[], scope = pageScope) {
    this.#scope = scope;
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
    if (removed || now.unread < before.unread || now.spaceUnread < before.spaceUnread) {
      changed.add('unread');
    } else if (now.unread > before.unread) {
      counted.push({ seq: now.seq, inSpace: !isFromOtherSpace(live.channel, now.lastMessage, this.#scope) });
    }
    if (now.draft !== before.draft) changed.add('draft');
    if (now.top !== before.top) changed.add('top');

    this.#states.set(key, removed ? NOTHING : now);
    this.#meantimes.set(key, { live, highestSeq, counted, changed, removed });
  };

  /** Changes the synced records. Conversations that began in the meantime come first. */
  merge(synced: readonly ImConversation[]): ImConversation[] {
    const unanswered = new Map(this.#meantimes);
    const kept = synced.filter((conversation) => {
      const meantime = unanswered.get(keyOf(conversation));
      if (!meantime) return true;
      unanswered.delete(keyOf(conversation));
      if (meantime.removed) return stateOf(conversation).seq > meantime.highestSeq;
      catchUp(conversation, meantime);
      return true;
    });
    const begun = [...unanswered.values()].filter(({ removed, changed }) => !removed && changed.has('lastMessage'));
    return [...begun.map(({ live }) => live), ...kept];
  }
}

function catchUp(synced: ImConversation, { live, highestSeq, counted, changed }: Meantime): void {
  const { extra } = synced;
  const answered = stateOf(synced);
  // An answer with a message that has not arrived here yet was read after all that has.
  const isBehind = answered.seq <= highestSeq;

  if (isBehind && changed.has('unread')) {
    synced.unread = live.unread;
    if (extra.spaceUnread !== undefined) extra.spaceUnread = stateOf(live).spaceUnread;
  } else {
    const later = counted.filter(({ seq }) => seq > answered.seq);
    const here = later.filter(({ inSpace }) => inSpace).length;
    synced.unread += later.length;
    if (extra.spaceUnread !== undefined || here < later.length) extra.spaceUnread = answered.spaceUnread + here;
  }

  // A page that starts while a bot writes hears a chunk from the middle; the answer has the text from its beginning.
  const isChunkOfAnswer = live.lastMessage && isSameStream(live.lastMessage, synced.lastMessage);
  if (isBehind && ((changed.has('lastMessage') && !isChunkOfAnswer) || live.lastMessage?.remoteExtra.revoke)) {
    // A person's chat shows its last message of this space, which may be the one that is replaced here.
    const shown = extra.spaceLastMessage ?? synced.lastMessage;
    const endsElsewhere = counted.at(-1)?.inSpace === false;
    extra.spaceLastMessage = live.extra.spaceLastMessage ?? (endsElsewhere ? shown : undefined);
    synced.lastMessage = live.lastMessage;
    synced.timestamp = live.timestamp;
  }
  if (changed.has('draft') || live.remoteExtra.version > synced.remoteExtra.version) {
    synced.remoteExtra = live.remoteExtra;
  }
  if (changed.has('top')) extra.top = live.extra.top;
  synced.reloadIsMentionMe();
}
