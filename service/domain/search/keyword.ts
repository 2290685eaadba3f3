const SNIPPET_LENGTH = 120;
/** How much of a snippet stands before its first match: little, since a row may show only its first line. */
const SNIPPET_LEAD = 30;

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&#34;', "'": '&#39;' };

interface Markup {
  tag?: 'mark' | 'em';
  /** Whether the text around and between the marks is escaped for HTML. */
  escaped?: boolean;
}

/** What is searched for: a literal text, in any letter case. An empty one is found everywhere and marks nothing. */
export class Keyword {
  readonly isEmpty: boolean;
  readonly #pattern: RegExp;

  constructor(text = '') {
    this.isEmpty = text.trim() === '';
    this.#pattern = new RegExp(`(${text.trim().replace(/[.*+?^${}()|[\]\\]/g, '\\$&')})`, 'iu');
  }

  isIn(text: string): boolean {
    return this.#pattern.test(text);
  }

  /** The text with every match between two tags. */
  mark(text: string, { tag = 'mark', escaped = false }: Markup = {}): string {
    return (this.isEmpty ? [text] : text.split(this.#pattern))
      .map((part) => (escaped ? part.replace(/[&<>"']/g, (sign) => ENTITIES[sign] ?? sign) : part))
      .map((part, index) => (index % 2 ? `<${tag}>${part}</${tag}>` : part))
      .join('');
  }

  /** The stretch around the first match, marked. */
  snippet(text: string, markup?: Markup): string {
    const match = this.#pattern.exec(text);
    const index = match?.index ?? 0;
    const from = Math.max(0, Math.min(index - SNIPPET_LEAD, text.length - SNIPPET_LENGTH));
    const start = characterStart(text, from);
    const end = characterStart(text, Math.max(from + SNIPPET_LENGTH, index + (match?.[0].length ?? 0)));
    return `${start > 0 ? '…' : ''}${this.mark(text.slice(start, end), markup)}${end < text.length ? '…' : ''}`;
  }
}

/** Steps back from the middle of a surrogate pair. */
function characterStart(text: string, offset: number): number {
  return (text.codePointAt(offset - 1) ?? 0) > 0xffff ? offset - 1 : offset;
}
