import type { Delayed } from './debounce';

/** Runs at most once in `intervalMs`. The first call that comes too early runs at the interval's end; others drop. */
export function throttle<Values extends unknown[]>(
  run: (...values: Values) => void,
  intervalMs: number,
): Delayed<Values> {
  let lastRunAt = Number.NEGATIVE_INFINITY;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function cancel() {
    clearTimeout(timer);
    timer = undefined;
  }

  function runNow(values: Values) {
    cancel();
    lastRunAt = performance.now();
    run(...values);
  }

  function call(...values: Values) {
    const remainingMs = lastRunAt + intervalMs - performance.now();
    if (remainingMs <= 0) runNow(values);
    else timer ??= setTimeout(() => runNow(values), remainingMs);
  }
  return Object.assign(call, { cancel });
}
