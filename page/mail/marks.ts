import { FLAGGED, hasKeyword, SEEN } from './format';
import type { MailMessage } from './gateway/records';

export type Mark = 'read' | 'unread' | 'starred' | 'unstarred';

export function withMark(message: MailMessage, mark: Mark): MailMessage {
  const without = (...removed: string[]) => message.keywords.filter((keyword) => !hasKeyword(removed, keyword));
  switch (mark) {
    case 'read':
      return { ...message, unread: false, keywords: [...without(SEEN), SEEN] };
    case 'unread':
      return { ...message, unread: true, keywords: without(SEEN) };
    case 'starred':
      return { ...message, keywords: [...without(FLAGGED), FLAGGED] };
    case 'unstarred':
      return { ...message, keywords: without(FLAGGED, '$flagged') };
  }
}

interface FreshMark {
  messageId: string;
  mark: Mark;
  /** The page that had been asked for last when the gateway confirmed the mark. */
  confirmedAt?: number;
}

/** The user's latest marks. A page that was asked for before the gateway knew of them would undo them. */
export class FreshMarks {
  readonly #marks = new Set<FreshMark>();

  add(messageId: string, mark: Mark): FreshMark {
    const fresh: FreshMark = { messageId, mark };
    this.#marks.add(fresh);
    return fresh;
  }

  drop(fresh: FreshMark): void {
    this.#marks.delete(fresh);
  }

  clear(): void {
    this.#marks.clear();
  }

  /** Puts the marks onto the page with this number, and forgets those that it must know. */
  putOnto(messages: MailMessage[], pageNumber: number): MailMessage[] {
    for (const fresh of this.#marks) if (pageNumber > (fresh.confirmedAt ?? pageNumber)) this.#marks.delete(fresh);
    if (this.#marks.size === 0) return messages;
    return messages.map((message) =>
      [...this.#marks]
        .filter(({ messageId }) => messageId === message.id)
        .reduce((marked, { mark }) => withMark(marked, mark), message),
    );
  }
}
