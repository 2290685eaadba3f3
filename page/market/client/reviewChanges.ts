// Tells open views that an operation may have changed a review, so that they show what the service really holds.
import { ListenerList } from '@/framework/registry/listenerList';

const listeners = new ListenerList((error) =>
  console.error('[skill-market] review invalidation listener failed', error),
);

/** Answers the removal. */
export function subscribeReviewsChanged(listener: () => void): () => void {
  return listeners.add(listener);
}

/** The same operation, which tells the listeners once it has settled: a failed one may have changed something, too. */
export function withReviewInvalidation<Arguments extends unknown[], Result>(
  operation: (...args: Arguments) => Promise<Result>,
): (...args: Arguments) => Promise<Result> {
  return (...args) => operation(...args).finally(() => listeners.call());
}
