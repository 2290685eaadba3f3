import { useEffect, useState } from 'react';

const WHILE_MS = 200;

/**
 * Whether something has lasted for a while. A list that is read again stays in view until then, so that a quick answer
 * brings no flash.
 */
export function useLasting(isOn: boolean): boolean {
  const [lasts, setLasts] = useState(false);
  useEffect(() => {
    if (!isOn) return;
    const timer = setTimeout(() => setLasts(true), WHILE_MS);
    return () => {
      clearTimeout(timer);
      setLasts(false);
    };
  }, [isOn]);
  return isOn && lasts;
}
