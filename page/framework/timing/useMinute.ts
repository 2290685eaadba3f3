import { useEffect, useState } from 'react';

const CLOCK_STEP_MS = 60_000;

/** Counts the minutes, so that "Just now" and "Yesterday" move on in rows that nothing else redraws. */
export function useMinute(): number {
  const [minute, setMinute] = useState(0);
  useEffect(() => {
    const timer = setInterval(() => setMinute((passed) => passed + 1), CLOCK_STEP_MS);
    return () => clearInterval(timer);
  }, []);
  return minute;
}
