import { useEffect, useState } from 'react';

export const TOP_RESULTS = 3;

export interface TopResults<Item> {
  items: readonly Item[];
  loading?: boolean;
  failed?: boolean;
  retry?(): void;
}

type Fetch<Item> = (signal: AbortSignal) => Promise<{ items: Item[] }>;

/** The first few hits of one kind. Every new `fetch` asks at once, so memoise it; without one nothing is asked. */
export function useTopResults<Item>(fetch: Fetch<Item> | false): TopResults<Item> {
  // It names its request, so that no answer is ever drawn under another keyword.
  const [answer, setAnswer] = useState<{ to: Fetch<Item>; items?: Item[] }>();
  const loading = fetch !== false && answer?.to !== fetch;

  useEffect(() => {
    if (!fetch || !loading) return;
    const request = new AbortController();
    const show = (items?: Item[]) => request.signal.aborted || setAnswer({ to: fetch, items });
    fetch(request.signal).then(
      ({ items }) => show(items.slice(0, TOP_RESULTS)),
      () => show(),
    );
    return () => request.abort();
  }, [fetch, loading]);

  if (!fetch || loading) return { items: [], loading };
  return { items: answer?.items ?? [], failed: !answer?.items, retry: () => setAnswer(undefined) };
}
