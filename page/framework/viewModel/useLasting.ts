import { useEffect, useState } from 'react';

/**
 * Whether something has lasted for a while. A list that is read again stays in view until then, so that a quick answer
 * brings no flash.
 */
export function useLasting(isOn: boolean, whileMs = 1000): boolean {
  const [lasts, setLasts] = useState(false);
  useEffect(() => {
    if (!isOn) return;
    let hasLasted = false;
    const timer = setTimeout(() => {
      hasLasted = true;
      setLasts(true);
    }, whileMs);
    return () => {
      clearTimeout(timer);
      // Told what it knows, React may draw the view once more and drop that drawing's effects, and with them the timer.
      if (hasLasted) setLasts(false);
    };
  }, [isOn, whileMs]);
  return isOn && lasts;
}
