import { useCallback, useEffect, useReducer, useState } from 'react';
import type { Absence } from '../pictures/awayHost';
import { whenBack } from './whenBack';

/**
 * The address that couldn't be loaded, how to note it, and the number of the try. What is away gets another try until
 * it has arrived, what is unclear one more, and all else one after each outage.
 */
export function useBrokenAddress() {
  const [broken, setBroken] = useState<{ address: string; why: Absence }>();
  const [tries, countTry] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    if (!broken) return;
    const retry = () => {
      setBroken(undefined);
      countTry();
    };
    const isHopeful = broken.why === 'away' || (broken.why === 'unclear' && tries === 0);
    return whenBack(retry, isHopeful ? tries : undefined);
  }, [broken, tries]);
  const noteBroken = useCallback((address: string, why: Absence) => setBroken({ address, why }), []);
  return [broken?.address, noteBroken, tries] as const;
}
