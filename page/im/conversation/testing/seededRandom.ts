/** The seed of a random test: `ZUNO_SEED` repeats a run. */
export const SEED = Number(process.env.ZUNO_SEED) || Math.ceil(Math.random() * 1e9);

export type Random = ReturnType<typeof createRandom>;

export function createRandom(seed: number) {
  let state = seed;
  /** From 0 up to 1. */
  function next(): number {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  }
  const below = (limit: number) => Math.floor(next() * limit);
  const pick = <T>(choices: readonly T[]) => choices[below(choices.length)];

  return {
    below,
    pick,
    chance: (probability: number) => next() < probability,
    /** One of the choices, each as likely as its weight says. */
    weighted<T>(choices: readonly [weight: number, choice: T][]): T | undefined {
      let left = below(choices.reduce((sum, [weight]) => sum + weight, 0));
      return choices.find(([weight]) => {
        left -= weight;
        return left < 0;
      })?.[1];
    },
  };
}
