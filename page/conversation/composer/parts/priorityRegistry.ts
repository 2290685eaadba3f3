/** Extensions of one kind. Those of higher priority are asked first, equal ones in the order of registration. */
export class PriorityRegistry<Entry extends { id: string; priority?: number }> {
  #entries: Entry[] = [];

  constructor(builtIn: readonly Entry[] = []) {
    for (const entry of builtIn) this.register(entry);
  }

  /** Answers the removal. */
  register(entry: Entry): () => void {
    if (this.find(({ id }) => id === entry.id)) throw new Error(`already registered: ${entry.id}`);
    this.#entries = [...this.#entries, entry].sort((a, b) => (b.priority ?? 0) - (a.priority ?? 0));
    return () => {
      this.#entries = this.#entries.filter((other) => other !== entry);
    };
  }

  find(accepts: (entry: Entry) => boolean): Entry | undefined {
    return this.#entries.find(accepts);
  }
}
