export type Cancel = () => void;

export interface Clock {
  /** Milliseconds since the epoch. */
  now(): number;
  after(ms: number, run: () => void): Cancel;
}

/** Whether it was less than that long ago. What lies far ahead was noted by a clock that has been set back since. */
export function isRecent(time: number, withinMs: number, now = Date.now()): boolean {
  return Math.abs(now - time) < withinMs;
}

export const systemClock: Clock = {
  now: () => Date.now(),
  after(ms, run) {
    const timer = setTimeout(run, ms);
    return () => clearTimeout(timer);
  },
};
