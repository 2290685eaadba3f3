import { useCallback, useEffect, useState } from 'react';
import type { Absence } from '../pictures/awayHost';
import { whenBack } from './whenBack';

/**
 * The address that couldn't be loaded, how to note it, and the number of the try. What is away gets another try until
 * it has arrived, what is unclear one more, and all else one after each outage.
 */
export function useBrokenAddress() {
  const [broken, setBroken] = useState<{ address: string; why: Absence }>();
  const [{ tries, before }, setLast] = useState<{ tries: number; before?: Absence }>({ tries: 0 });
  useEffect(() => {
    if (!broken) return;
    const { why } = broken;
    const retry = () => {
      setBroken(undefined);
      setLast({ tries: tries + 1, before: why });
    };
    // A host that comes back between the failure and the question why makes it unclear, too.
    const isHopeful = why === 'away' || (why === 'unclear' && before !== 'unclear');
    return whenBack(retry, isHopeful ? tries : undefined);
  }, [broken, tries, before]);
  const noteBroken = useCallback((address: string, why: Absence) => setBroken({ address, why }), []);
  return [broken?.address, noteBroken, tries] as const;
}
