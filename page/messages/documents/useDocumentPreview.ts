import { useEffect, useReducer, useState } from 'react';
import { whenBack } from '@/framework/im/whenBack';
import { type DocumentPreviewResult, type DocumentRef, documentPreviews } from './previewCache';

/**
 * Nothing until the first answer. It asks again whenever the user comes back, who may have been given access, and after
 * an outage.
 */
export function useDocumentPreview({ kind, docId, spaceId }: DocumentRef): DocumentPreviewResult | undefined {
  const [result, setResult] = useState(() => documentPreviews.peek({ kind, docId, spaceId }));
  const [outages, askAgain] = useReducer((count: number) => count + 1, 0);
  useEffect(() => (result?.status === 'error' ? whenBack(askAgain) : undefined), [result]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: after an outage it begins anew
  useEffect(() => {
    const mounted = new AbortController();
    async function load(force: boolean) {
      const answer = await documentPreviews.fetch({ kind, docId, spaceId }, { force });
      if (!mounted.signal.aborted) setResult(answer);
    }
    void load(false);
    window.addEventListener('focus', () => load(true), { signal: mounted.signal });
    document.addEventListener('visibilitychange', () => document.visibilityState === 'visible' && load(true), {
      signal: mounted.signal,
    });
    return () => mounted.abort();
  }, [kind, docId, spaceId, outages]);

  return result;
}
