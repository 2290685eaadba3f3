import { useOutcome } from '@/framework/requests/useOutcome';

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
  const { value, loading, reload } = useOutcome(fetch || undefined);
  const items = value?.items.slice(0, TOP_RESULTS) ?? [];
  return { items, loading, failed: fetch !== false && !loading && !value, retry: reload };
}
