import type { Unsubscribe } from '@/imClient/listeners';

export interface UnreadCountObserver {
  /** Counts afresh. */
  getSnapshot(): number;
  /** Calls the listener at once, and after every change of the sources, also when the count is the same. */
  subscribe(listener: (count: number) => void): Unsubscribe;
}

interface Sources {
  readCount(): number;
  subscribeChanges(onChange: () => void): Unsubscribe;
  onError(error: unknown): void;
}

/** Listens to its sources only while somebody listens to it. */
export function createUnreadCountObserver({ readCount, subscribeChanges, onError }: Sources): UnreadCountObserver {
  const entries = new Set<{ listener(count: number): void }>();
  let stopChanges: Unsubscribe | undefined;
  let changes = 0;

  function guarded(work: () => void): void {
    try {
      work();
    } catch (error) {
      onError(error);
    }
  }

  function deliverChange(): void {
    const change = ++changes;
    const count = readCount();
    for (const entry of [...entries]) {
      // A listener has caused a newer change, and that one has delivered the newer count.
      if (change !== changes) return;
      if (entries.has(entry)) guarded(() => entry.listener(count));
    }
  }

  return {
    getSnapshot: readCount,

    subscribe(listener) {
      const entry = { listener };
      const remove = () => {
        if (!entries.delete(entry) || entries.size > 0) return;
        const stop = stopChanges;
        stopChanges = undefined;
        stop?.();
      };

      entries.add(entry);
      try {
        stopChanges ??= subscribeChanges(() => stopChanges && guarded(deliverChange));
        const count = readCount();
        guarded(() => listener(count));
      } catch (error) {
        remove();
        throw error;
      }
      return remove;
    },
  };
}
