import { useEffect, useReducer, useState } from 'react';
import { ConnectStatus } from '@/imClient/connectManager';
import { currentImRuntime } from './currentImRuntime';

/**
 * The address of a picture or the like that couldn't be loaded, and how to note it. One that failed while the service
 * was away gets another try when it is back. An element that keeps its address loads anew only under another `key`:
 * the number of the try.
 */
export function useBrokenAddress() {
  const [broken, setBroken] = useState<string>();
  const [tries, countTry] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    if (!broken) return;
    return currentImRuntime().connectManager.addConnectStatusListener((status) => {
      if (status !== ConnectStatus.connected) return;
      setBroken(undefined);
      countTry();
    });
  }, [broken]);
  return [broken, setBroken, tries] as const;
}
