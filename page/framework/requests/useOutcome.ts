import { useCallback, useEffect, useState } from 'react';
import { subscribeBus } from '../app/bus';

/** Work that ends early when its signal is aborted. */
export type Task<Value> = (signal: AbortSignal) => Promise<Value>;

export interface Outcome<Value> {
  value?: Value;
  failure?: unknown;
  loading: boolean;
  reload(): void;
}

/**
 * Runs a memoised task. An outcome belongs to its task alone: another task, or none, aborts the work and shows nothing of
 * the one before, not even for one drawing. What has failed is tried again when the service is back.
 */
export function useOutcome<Value>(task: Task<Value> | undefined): Outcome<Value> {
  const [attempt, setAttempt] = useState(0);
  const [ended, setEnded] = useState<{ task: Task<Value>; attempt: number; value?: Value; failure?: unknown }>();

  useEffect(() => {
    if (!task) return;
    const running = new AbortController();
    const end = (result: object) => running.signal.aborted || setEnded({ task, attempt, ...result });
    task(running.signal).then(
      (value) => end({ value }),
      (failure: unknown) => end({ failure }),
    );
    return () => {
      running.abort();
      setEnded(undefined);
    };
  }, [task, attempt]);

  const own = ended?.task === task && ended?.attempt === attempt ? ended : undefined;
  const hasFailed = own !== undefined && 'failure' in own;
  const reload = useCallback(() => setAttempt((last) => last + 1), []);
  useEffect(() => (hasFailed ? subscribeBus('vz:outdated', reload) : undefined), [hasFailed, reload]);

  return { value: own?.value, failure: own?.failure, loading: !!task && !own, reload };
}
