import type { MessageWrap } from '../../message/messageWrap';
import { FOLD_GAP_SEC, FoldSession, getFoldSessionId, isUnfoldableDeliverable } from './foldSession';
import { messageKeyOf } from './messageOrder';

export type RenderItem = { type: 'message'; message: MessageWrap } | { type: 'foldSession'; session: FoldSession };

/** The rows of the display list with runs of bot messages folded. A stack, like the display list that feeds it. */
export class RenderItems {
  items: RenderItem[] = [];
  readonly #isBotMessage: (row: MessageWrap) => boolean;
  readonly #sessions = new Map<string, FoldSession>();
  readonly #sessionOfMessage = new Map<MessageWrap, FoldSession>();
  /** Taken apart in the running update. One that forms again is the same object, so it stays as the user left it. */
  readonly #dissolved = new Map<string, FoldSession>();
  readonly #newlyFormed = new Set<FoldSession>();
  /** Rows of those that were expanded. With another page their session may begin elsewhere, but it stays open. */
  readonly #unfolded = new Set<string>();

  constructor(isBotMessage: (row: MessageWrap) => boolean) {
    this.#isBotMessage = isBotMessage;
  }

  get lastSession(): FoldSession | undefined {
    const last = this.items.at(-1);
    return last?.type === 'foldSession' ? last.session : undefined;
  }

  sessionWithId(sessionId: string): FoldSession | undefined {
    return this.#sessions.get(sessionId);
  }

  sessionOf(row: MessageWrap | undefined): FoldSession | undefined {
    return row && this.#sessionOfMessage.get(row);
  }

  push(row: MessageWrap): void {
    const last = this.items.at(-1);
    const previous = last?.type === 'foldSession' ? last.session.lastMessage : last?.message;
    if (!previous || !this.#continuesRun(previous, row)) this.items.push({ type: 'message', message: row });
    else this.#fold(row, this.lastSession ?? this.#beginSession(previous));
  }

  /** Takes off the last row. */
  pop(): void {
    const session = this.lastSession;
    if (!session) {
      this.items.pop();
      return;
    }
    this.#takeOff(session);
    if (session.count > 1) return;
    this.items.splice(-1, 1, { type: 'message', message: session.lastMessage });
    this.#dissolve(session);
  }

  /** Puts rows in the place of the first item, a day marker. The item after it may continue their last run. */
  replaceHead(rows: readonly MessageWrap[]): void {
    const { items } = this;
    const [, first] = items;
    const firstRows = first?.type === 'foldSession' ? this.#dissolve(first.session) : first ? [first.message] : [];
    this.items = [];
    for (const row of [...rows, ...firstRows]) this.push(row);
    this.items = this.items.concat(items.slice(2));
  }

  clear(): void {
    for (const session of this.#sessions.values()) this.#dissolve(session);
    this.items = [];
  }

  /** Ends an update and answers the sessions that didn't exist before it. */
  commit(): ReadonlySet<FoldSession> {
    const formed = new Set(this.#newlyFormed);
    this.#newlyFormed.clear();
    this.#dissolved.clear();
    this.#unfolded.clear();
    return formed;
  }

  #continuesRun(previous: MessageWrap, row: MessageWrap): boolean {
    const isFoldable = (message: MessageWrap) => !isUnfoldableDeliverable(message) && this.#isBotMessage(message);
    return isFoldable(row) && isFoldable(previous) && row.timestamp - previous.timestamp < FOLD_GAP_SEC;
  }

  /** Turns the last item, a single message, into a session. */
  #beginSession(first: MessageWrap): FoldSession {
    const earlier = this.#dissolved.get(getFoldSessionId(first));
    const session = earlier ?? new FoldSession(first);
    if (!earlier) this.#newlyFormed.add(session);
    this.#sessions.set(session.sessionId, session);
    this.items.splice(-1, 1, { type: 'foldSession', session });
    this.#fold(first, session);
    return session;
  }

  #fold(row: MessageWrap, session: FoldSession): void {
    session.push(row);
    this.#sessionOfMessage.set(row, session);
    if (this.#unfolded.has(messageKeyOf(row))) session.isExpanded = true;
  }

  #takeOff(session: FoldSession): void {
    const row = session.pop();
    this.#sessionOfMessage.delete(row);
    if (session.isExpanded) this.#unfolded.add(messageKeyOf(row));
  }

  /** Empties a session and answers the rows that it had. */
  #dissolve(session: FoldSession): MessageWrap[] {
    const rows = session.expandedMessages;
    while (session.count > 0) this.#takeOff(session);
    this.#sessions.delete(session.sessionId);
    this.#dissolved.set(session.sessionId, session);
    return rows;
  }
}
