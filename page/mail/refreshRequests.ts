interface Load<Answer> {
  /** Without a spinner: a failure changes nothing. */
  silent: boolean;
  request(signal: AbortSignal): Promise<Answer>;
  onAnswer(answer: Answer): void;
  onFailure?(error: unknown): void;
}

/** The loads of a screen, one of each kind: a newer one ends the one before. */
export class RefreshRequests<Kind extends string> {
  /** The last one that the user has to know of, until it is made good or the user waits for something new. */
  failure?: { of: Kind; error: unknown };

  readonly #running = new Map<Kind, { silent: boolean; end: AbortController }>();
  readonly #onSettled: () => void;

  constructor(onSettled: () => void) {
    this.#onSettled = onSettled;
  }

  /** The user waits for a load. A refresh that starts meanwhile isn't silent, or it could hide that load. */
  get loading(): boolean {
    return [...this.#running.values()].some(({ silent }) => !silent);
  }

  async run<Answer>(kind: Kind, { silent, request, onAnswer, onFailure }: Load<Answer>): Promise<void> {
    this.drop(kind);
    if (!silent) this.failure = undefined;
    const own = { silent, end: new AbortController() };
    this.#running.set(kind, own);
    const settle = (act: () => void) => {
      if (this.#running.get(kind) !== own) return;
      this.#running.delete(kind);
      act();
      this.#onSettled();
    };
    await request(own.end.signal).then(
      (answer) =>
        settle(() => {
          if (this.failure?.of === kind) this.failure = undefined;
          onAnswer(answer);
        }),
      (error: unknown) =>
        settle(() => {
          if (silent) return;
          this.failure = { of: kind, error };
          onFailure?.(error);
        }),
    );
  }

  /** No answer of this kind, or of any, counts any more. */
  drop(kind?: Kind): void {
    for (const [each, { end }] of this.#running) {
      if (kind && each !== kind) continue;
      this.#running.delete(each);
      end.abort();
    }
  }
}
