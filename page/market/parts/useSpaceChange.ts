import { useEffect, useEffectEvent } from 'react';
import { subscribeBus } from '@/framework/app/bus';

/** Runs when the user has gone to another space: what is open belongs to the one before. */
export function useSpaceChange(run: () => void): void {
  const latest = useEffectEvent(run);
  useEffect(() => subscribeBus('space-changed', () => latest()), []);
}
