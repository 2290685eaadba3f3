/** Lets only the newest of overlapping requests count. */
export class LatestAnswer {
  #newest = 0;

  /** Starts a request and overtakes those before it. The answered function says whether it still is the newest. */
  begin(): () => boolean {
    const own = ++this.#newest;
    return () => own === this.#newest;
  }

  /** No answer that is on its way counts any more. */
  drop(): void {
    this.#newest++;
  }

  /** Calls one of the two handlers, or none when the request was overtaken. */
  async run<Answer>(
    request: () => Promise<Answer>,
    onAnswer: (answer: Answer) => void,
    onFailure: (error: unknown) => void,
  ): Promise<void> {
    const isNewest = this.begin();
    await request().then(
      (answer) => isNewest() && onAnswer(answer),
      (error: unknown) => isNewest() && onFailure(error),
    );
  }
}
