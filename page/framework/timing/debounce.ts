/** A function whose work may be waiting. Its owner cancels it when it goes. */
export interface Delayed<Values extends unknown[]> {
  (...values: Values): void;
  cancel(): void;
}

/** Runs once, with the last arguments, when the calls have paused for `waitMs`. */
export function debounce<Values extends unknown[]>(run: (...values: Values) => void, waitMs: number): Delayed<Values> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const cancel = () => clearTimeout(timer);

  function call(...values: Values) {
    cancel();
    timer = setTimeout(() => run(...values), waitMs);
  }
  return Object.assign(call, { cancel });
}
