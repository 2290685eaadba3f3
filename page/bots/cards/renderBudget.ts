/** A date and a time for each node. */
const MAX_DATES = 400;
const DATE = /\{\{(?:DATE|TIME)\(/g;

/** The renderer writes out every date in a card's texts, and a few thousand take it seconds. */
export function hasTooManyDates(cardJson: string): boolean {
  return (cardJson.match(DATE)?.length ?? 0) > MAX_DATES;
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
