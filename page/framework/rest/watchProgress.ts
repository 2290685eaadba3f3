/** Gives a request up once it has made no progress for so many milliseconds; never without a limit. */
export function watchProgress(limit = 0, signal?: AbortSignal) {
  const stall = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const onProgress = () => {
    clearTimeout(timer);
    if (limit > 0) timer = setTimeout(() => stall.abort(), limit);
  };
  onProgress();
  return {
    signal: signal ? AbortSignal.any([signal, stall.signal]) : stall.signal,
    isStalled: () => stall.signal.aborted,
    onProgress,
    stop: () => clearTimeout(timer),
  };
}
