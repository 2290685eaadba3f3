import { escapeRegExp } from '@/framework/format/escapeRegExp';

export interface MentionItem {
  /** As it stands in the text, with its "@". */
  name: string;
  uid: string;
}

export interface EmojiTable {
  /** With one capturing group around the whole match. */
  pattern: RegExp;
  getImage(key: string): string;
}

export type Segment =
  { type: 'text'; content: string } | ({ type: 'mention' } & MentionItem) | { type: 'emoji'; key: string; url: string };

/** Each becomes an element of the page, and one message has room for a million emoji. */
const MAX_PLACED = 2000;

/** Finds the mentions and emoji of one message. Hand it the message's texts once each, in their order. */
export class Segmenter {
  readonly #uids = new Map<string, string[]>();
  readonly #names?: RegExp;
  readonly #emojis?: EmojiTable;
  #placed = 0;

  constructor(mentions: readonly MentionItem[], emojis?: EmojiTable) {
    for (const { name, uid } of mentions) {
      const namesakes = this.#uids.get(name) ?? [];
      namesakes.push(uid);
      if (name) this.#uids.set(name, namesakes);
    }
    const longestFirst = [...this.#uids.keys()].sort((a, b) => b.length - a.length);
    this.#names = longestFirst.length > 0 ? new RegExp(`(${longestFirst.map(escapeRegExp).join('|')})`) : undefined;
    this.#emojis = emojis;
  }

  get placedAny(): boolean {
    return this.#placed > 0;
  }

  segmentText(text: string): Segment[] {
    return this.#split(text, this.#names, (name) => this.#mention(name)).flatMap((segment) =>
      segment.type === 'text' ? this.segmentEmojis(segment.content) : segment,
    );
  }

  segmentEmojis(text: string): Segment[] {
    return this.#split(text, this.#emojis?.pattern, (key) => {
      const url = this.#emojis?.getImage(key);
      return url ? { type: 'emoji', key, url } : undefined;
    });
  }

  /** Namesakes are told apart by their order. The last one stands for whatever occurrences remain. */
  #mention(name: string): Segment {
    const namesakes = this.#uids.get(name) ?? [];
    return { type: 'mention', name, uid: (namesakes.length > 1 ? namesakes.shift() : namesakes[0]) ?? '' };
  }

  #split(text: string, pattern: RegExp | undefined, read: (match: string) => Segment | undefined): Segment[] {
    const segments: Segment[] = [];
    let plain = '';
    // The capturing group puts the matches at the odd places.
    for (const [place, piece] of (pattern ? text.split(pattern) : [text]).entries()) {
      const found = place % 2 === 1 && this.#placed < MAX_PLACED ? read(piece) : undefined;
      if (!found) {
        plain += piece;
        continue;
      }
      if (plain) segments.push({ type: 'text', content: plain });
      segments.push(found);
      plain = '';
      this.#placed++;
    }
    return plain ? [...segments, { type: 'text', content: plain }] : segments;
  }
}
