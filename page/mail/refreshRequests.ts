interface Load<Answer> {
  /** Without a spinner: a failure changes nothing. */
  silent: boolean;
  request(): Promise<Answer>;
  onAnswer(answer: Answer): void;
  onFailure(error: unknown): void;
}

/** The loads of a screen, one of each kind: a newer one overtakes the one before. */
export class RefreshRequests<Kind extends string> {
  readonly #newest = new Map<Kind, { silent: boolean }>();

  /** The user waits for a load. A refresh that starts meanwhile isn't silent, or it could hide that load. */
  get loading(): boolean {
    return [...this.#newest.values()].some(({ silent }) => !silent);
  }

  async run<Answer>(kind: Kind, load: Load<Answer>): Promise<void> {
    this.#newest.set(kind, load);
    const settle = (act: () => void) => {
      if (this.#newest.get(kind) !== load) return;
      this.#newest.delete(kind);
      act();
    };
    await load.request().then(
      (answer) => settle(() => load.onAnswer(answer)),
      (error: unknown) => settle(() => load.silent || load.onFailure(error)),
    );
  }

  /** No answer of this kind, or of any, counts any more. */
  drop(kind?: Kind): void {
    if (kind) this.#newest.delete(kind);
    else this.#newest.clear();
  }
}
