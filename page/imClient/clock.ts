export type Cancel = () => void;

export interface Clock {
  /** Milliseconds since the epoch. */
  now(): number;
  after(ms: number, run: () => void): Cancel;
  /**
   * About that long. What has ended for thousands at the same moment, as with a restart of the service, must not begin
   * anew for all at once. Only the system's clock has it: everywhere else a pause is exact.
   */
  spread?(ms: number): number;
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
  spread(ms) {
    // The random exchange repeats these numbers with its seed.
    const [part = 0] = crypto.getRandomValues(new Uint32Array(1));
    return ms * (0.5 + part / 2 ** 32);
  },
};

/**
 * For the connection. What one timer sets in another, a browser lets run only once a minute in a hidden page. So each of
 * these ends in a message event, where a chain of timers begins anew.
 */
export const promptClock: Clock = {
  ...systemClock,
  after(ms, run) {
    let isCancelled = false;
    const cancelTimer = systemClock.after(ms, () => {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => {
        port2.close();
        if (!isCancelled) run();
      };
      port2.postMessage(undefined);
    });
    return () => {
      isCancelled = true;
      cancelTimer();
    };
  },
};
