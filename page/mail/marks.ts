import { FLAGGED, hasKeyword, SEEN } from './format';
import type { MailMessage } from './gateway/records';

export type Mark = 'read' | 'starred' | 'unstarred';

/** What the gateway is told: the keywords to add, and those to remove. */
export const KEYWORD_CHANGES: Record<Mark, [add: string[], remove: string[]]> = {
  read: [[SEEN], []],
  starred: [[FLAGGED], []],
  unstarred: [[], [FLAGGED]],
};

export function withMark(message: MailMessage, mark: Mark): MailMessage {
  const without = (...removed: string[]) => message.keywords.filter((keyword) => !hasKeyword(removed, keyword));
  switch (mark) {
    case 'read':
      return { ...message, unread: false, keywords: [...without(SEEN), SEEN] };
    case 'starred':
      return { ...message, keywords: [...without(FLAGGED), FLAGGED] };
    case 'unstarred':
      return { ...message, keywords: without(FLAGGED, '$flagged') };
  }
}

interface FreshMark {
  messageId: string;
  mark: Mark;
  /** The list that had been asked for last when the gateway confirmed the mark. */
  confirmedAt?: number;
}

/** What the user has just changed. It lies over the gateway's list for as long as that may not know of it. */
export class FreshChanges {
  readonly #marks = new Set<FreshMark>();
  readonly #removed = new Set<string>();
  #lastList = 0;

  putOnto(listed: readonly MailMessage[]): MailMessage[] {
    return listed
      .filter(({ id }) => !this.#removed.has(id))
      .map((message) =>
        [...this.#marks]
          .filter(({ messageId }) => messageId === message.id)
          .reduce((marked, { mark }) => withMark(marked, mark), message),
      );
  }

  /** The mark shows until the gateway refuses it. */
  async mark(messageId: string, mark: Mark, saving: Promise<unknown>): Promise<void> {
    const fresh: FreshMark = { messageId, mark };
    this.#marks.add(fresh);
    try {
      await saving;
      fresh.confirmedAt = this.#lastList;
    } catch (error) {
      this.#marks.delete(fresh);
      throw error;
    }
  }

  remove(messageId: string): void {
    this.#removed.add(messageId);
  }

  /** For each list that is asked for. Its answer takes what has come, and forgets the changes that this must know. */
  expectList(): (listed: readonly MailMessage[]) => void {
    const number = ++this.#lastList;
    return (listed) => {
      for (const fresh of this.#marks) if (number > (fresh.confirmedAt ?? number)) this.#marks.delete(fresh);
      // A mail that has gone may be listed for a while.
      for (const id of this.#removed) if (!listed.some((message) => message.id === id)) this.#removed.delete(id);
    };
  }
}
