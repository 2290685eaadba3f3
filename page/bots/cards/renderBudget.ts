/** In letters of JSON. A report of thirty pages has as many. */
const MAX_LENGTH = 100_000;
const LINE_BREAK = /\\n/g;
/** Laying out a line takes as long as so many letters. */
const LINE_COST = 30;
/** A date and a time for each node. */
const MAX_DATES = 400;
const DATE = /\{\{(?:DATE|TIME)\(/g;

/** Whether the texts of a card would hold up the page. The renderer writes out every date in them, which is slow. */
export function hasTooMuchText(cardJson: string): boolean {
  const count = (pattern: RegExp) => cardJson.match(pattern)?.length ?? 0;
  return cardJson.length + count(LINE_BREAK) * LINE_COST > MAX_LENGTH || count(DATE) > MAX_DATES;
}

/** Bounds the work that one card can cause, in checking it and in drawing it. */
export class RenderBudget {
  readonly #maxNodes: number;
  readonly #maxDepth: number;
  #nodes = 0;
  #depth = 0;

  constructor(maxNodes = 200, maxDepth = 16) {
    this.#maxNodes = maxNodes;
    this.#maxDepth = maxDepth;
  }

  /** Counts one node, and answers whether it still fits. */
  consume(): boolean {
    return ++this.#nodes <= this.#maxNodes;
  }

  /** Goes one level down, and answers whether it still fits. */
  enter(): boolean {
    return ++this.#depth <= this.#maxDepth;
  }

  leave(): void {
    this.#depth = Math.max(0, this.#depth - 1);
  }
}
