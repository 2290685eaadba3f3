const ALONE_AFTER_MS = 120_000;
const ALONE_INTERVAL_MS = 60_000;

const SIGNS_OF_USE = ['pointermove', 'pointerdown', 'keydown', 'wheel', 'focus'];

/**
 * Repeats what only keeps something on the screen up to date. In a window that nobody has used for two minutes it is
 * done once a minute, and again as soon as somebody comes back. Answers the end of that.
 */
export function keepFresh(intervalMs: number, refresh: () => void): () => void {
  const life = new AbortController();
  let usedAt = Date.now();
  let timer: ReturnType<typeof setTimeout>;
  const isAlone = () => Date.now() - usedAt >= ALONE_AFTER_MS;

  function wait(): void {
    clearTimeout(timer);
    timer = setTimeout(step, isAlone() ? Math.max(intervalMs, ALONE_INTERVAL_MS) : intervalMs);
  }
  function step(): void {
    wait();
    refresh();
  }
  function noteUse(): void {
    const wasAlone = isAlone();
    usedAt = Date.now();
    if (wasAlone) step();
  }

  for (const sign of SIGNS_OF_USE) {
    window.addEventListener(sign, noteUse, { capture: true, passive: true, signal: life.signal });
  }
  wait();
  return () => {
    life.abort();
    clearTimeout(timer);
  };
}
