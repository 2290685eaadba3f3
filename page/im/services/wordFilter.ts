interface TrieNode {
  next: Map<string, TrieNode>;
  endsWord: boolean;
}

/** The last character of a match in progress, linked to those before it. */
interface Trail {
  start: number;
  end: number;
  before?: Trail;
}

const NOISE = /[\s\p{P}\p{S}]/u;

const newNode = (): TrieNode => ({ next: new Map(), endsWord: false });

/**
 * Masks words in one pass over a text, whatever their letter case and whatever white space, punctuation or symbols
 * stand between their characters. A symbol that belongs to a word must be there: "c++" doesn't mask every "c".
 */
export class WordFilter {
  readonly #root = newNode();

  add(word: string): void {
    let node = this.#root;
    for (const character of word.replace(/\s/g, '')) {
      const key = character.toLowerCase();
      const child = node.next.get(key) ?? newNode();
      node.next.set(key, child);
      node = child;
    }
    node.endsWord = true;
  }

  /** The result has the length of the text in UTF-16 units, so that the offsets of mentions still fit. */
  filter(text: string): string {
    if (this.#root.next.size === 0) return text;
    let units: string[] | undefined;
    let open = new Map<TrieNode, Trail | undefined>();
    let start = 0;

    for (const character of text) {
      const key = character.toLowerCase();
      const end = start + character.length;
      const stillOpen = new Map(NOISE.test(character) ? open : undefined);
      for (const [node, before] of open.set(this.#root, undefined)) {
        const child = node.next.get(key);
        if (!child) continue;
        const trail = { start, end, before };
        stillOpen.set(child, trail);
        if (child.endsWord) units = mask(units ?? text.split(''), trail);
      }
      open = stillOpen;
      start = end;
    }
    return units?.join('') ?? text;
  }
}

function mask(units: string[], last: Trail): string[] {
  for (let trail: Trail | undefined = last; trail; trail = trail.before) units.fill('*', trail.start, trail.end);
  return units;
}
