import { ConnectStatus } from '@/imClient/connectManager';
import { currentImRuntime } from './currentImRuntime';

const LONGEST_PAUSE = 32;

/**
 * Calls once when the service may be back: at the next IM connection, or after an outage that the connection outlives.
 * What lies on a host that may be away alone also gives the number of its tries: each pause is twice the one before, up
 * to half a minute. Answers how to stop waiting.
 */
export function whenBack(retry: () => void, tries?: number): () => void {
  const waiting = new AbortController();
  const { signal } = waiting;
  const end = () => {
    waiting.abort();
    retry();
  };
  const timer = tries === undefined ? undefined : setTimeout(end, 1000 * Math.min(2 ** tries, LONGEST_PAUSE));
  globalThis.window?.addEventListener('online', end, { signal });
  const stopListening = currentImRuntime().connectManager.addConnectStatusListener(
    (status) => status === ConnectStatus.connected && end(),
  );
  signal.addEventListener('abort', () => {
    clearTimeout(timer);
    stopListening();
  });
  return () => waiting.abort();
}
