import { useSyncExternalStore } from 'react';

/** Whether the system has a network at all. It says nothing of the service. */
export function useIsOnline(): boolean {
  return useSyncExternalStore(subscribeOnline, () => navigator.onLine);
}

function subscribeOnline(onChange: () => void): () => void {
  const listening = new AbortController();
  for (const event of ['online', 'offline']) window.addEventListener(event, onChange, { signal: listening.signal });
  return () => listening.abort();
}
