import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { BuiltInContentType } from '@/imClient/contents';
import { Channel } from '@/imClient/records';
import type { MessageWrap } from '../../message/messageWrap';

/** A pause this long ends a run of bot messages. */
export const FOLD_GAP_SEC = 120;

/** What a bot delivers is never hidden among its talk: a folded row can't be opened or played. */
export function isUnfoldableDeliverable({ contentType }: MessageWrap): boolean {
  return contentType !== BuiltInContentType.text;
}

export function getFoldSessionId({ messageSeq, clientMsgNo }: MessageWrap): string {
  return `fold-session-${messageSeq > 0 ? messageSeq : clientMsgNo}`;
}

export function foldSessionMessageElementId({ clientMsgNo }: MessageWrap): string {
  return `fold-session-message-${clientMsgNo}`;
}

type FoldState = Pick<
  FoldSession,
  'isActive' | 'isExpanded' | 'shouldMergeFlash' | 'shouldAppear' | 'highlightSummary' | 'typing'
>;

/**
 * Two or more bot messages in a row, shown folded. Like a message it changes in place: its row compares `revision`,
 * and that of each message that it shows.
 */
export class FoldSession {
  readonly sessionId: string;
  readonly messages: MessageWrap[] = [];
  revision = 0;
  lastMessage: MessageWrap;
  /** The run is still going on. */
  isActive = false;
  isExpanded = false;
  shouldMergeFlash = false;
  shouldAppear = false;
  highlightSummary = false;
  /** A bot's typing row; only an active session has one. */
  typing?: MessageWrap;
  /** Each sender's first message. */
  readonly #speakers = new Map<string, MessageWrap>();

  constructor(first: MessageWrap) {
    this.sessionId = getFoldSessionId(first);
    this.lastMessage = first;
  }

  get anchorId(): string {
    return this.sessionId;
  }

  get count(): number {
    return this.messages.length;
  }

  get expandedMessages(): MessageWrap[] {
    return [...this.messages];
  }

  get showSummary(): boolean {
    return !this.isActive || this.highlightSummary;
  }

  get participants(): { uid: string; name: string; channel: Channel }[] {
    return [...this.#speakers].map(([uid, { from }]) => ({
      uid,
      name: from?.title || uid,
      channel: new Channel(uid, CHANNEL_TYPE_PERSON),
    }));
  }

  set(state: Partial<FoldState>): void {
    Object.assign(this, state);
    this.revision++;
  }

  push(message: MessageWrap): void {
    if (!this.#speakers.has(message.fromUID)) this.#speakers.set(message.fromUID, message);
    this.messages.push(message);
    this.lastMessage = message;
    this.revision++;
  }

  pop(): MessageWrap {
    const message = this.lastMessage;
    if (this.#speakers.get(message.fromUID) === message) this.#speakers.delete(message.fromUID);
    this.messages.pop();
    this.lastMessage = this.messages.at(-1) ?? message;
    this.revision++;
    return message;
  }
}

export function getFoldSessionSummaryState({ isActive, showSummary, typing, lastMessage }: FoldSession) {
  const isShown = isActive || showSummary;
  return {
    showSummary: isShown,
    summaryId: isShown && !typing ? lastMessage.clientMsgNo : undefined,
    summaryMessage: typing ?? lastMessage,
  };
}

export function isFoldedAway(session: FoldSession | undefined, messageSeq: number): boolean {
  return session !== undefined && !session.isExpanded && !isFoldSessionSummaryMessage(session, messageSeq);
}

export function isFoldSessionSummaryMessage(session: FoldSession, messageSeq: number): boolean {
  return getFoldSessionSummaryState(session).summaryId !== undefined && session.lastMessage.messageSeq === messageSeq;
}
