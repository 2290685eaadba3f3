import { useEffect, useState } from 'react';

const STAY_MS = 150;

/** True once a page has stayed a moment, or `atOnce`. One that only flies past isn't worth drawing. */
export function useStay(atOnce: boolean): boolean {
  const [stays, setStays] = useState(atOnce);
  useEffect(() => {
    const timer = setTimeout(() => setStays(true), STAY_MS);
    return () => clearTimeout(timer);
  }, []);
  return stays;
}
