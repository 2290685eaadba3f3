import { useEffect, useEffectEvent } from 'react';
import { subscribeSpaceEntered } from '@/im/spaces/subscribeSpaceEntered';

/** Runs when the user has gone to another space: what is open belongs to the one before. */
export function useSpaceChange(run: () => void): void {
  const latest = useEffectEvent(run);
  useEffect(() => subscribeSpaceEntered(() => latest()), []);
}
