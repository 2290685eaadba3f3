import { useEffect, useEffectEvent, useState } from 'react';
import { beginDeed } from '@/framework/controls/deed';
import { failureText } from '../client/marketFailure';

/** Loads once what a dialog can't open without. A failure is told, and the request for the dialog dropped. */
export function useBeforeDialog<Value>(
  load: (signal: AbortSignal) => Promise<Value>,
  onClose: () => void,
): Value | undefined {
  const [value, setValue] = useState<Value>();
  const start = useEffectEvent(load);
  const close = useEffectEvent(onClose);
  useEffect(() => {
    const loading = new AbortController();
    const { signal } = loading;
    const complain = beginDeed('skillMarket.common.loadFailed');
    start(signal).then(
      (loaded) => signal.aborted || setValue(() => loaded),
      (failure: unknown) => {
        if (signal.aborted) return;
        complain(failureText(failure, ''));
        close();
      },
    );
    return () => loading.abort();
  }, []);
  return value;
}
