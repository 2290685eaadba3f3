/** A request whose answers the test gives by hand. Answering waits until the caller has dealt with it. */
export function heldRequests<Answer = void>() {
  const calls: unknown[][] = [];
  const settlers: ((outcome: Promise<Answer>) => void)[] = [];

  async function settle(index: number, outcome: () => Promise<Answer>): Promise<void> {
    await new Promise(setImmediate);
    const settler = settlers[index];
    if (!settler) throw new Error(`Request ${index} was never made`);
    settler(outcome());
    await new Promise(setImmediate);
  }

  return {
    calls,
    request: (...values: unknown[]) =>
      new Promise<Answer>((resolve) => {
        calls.push(values);
        settlers.push(resolve);
      }),
    answer: (index: number, answer: Answer) => settle(index, async () => answer),
    fail: (index: number, error: unknown) => settle(index, () => Promise.reject(error)),
  };
}
