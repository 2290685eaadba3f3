/*
 * Gives a component the current space's id and renders it again when the bus reports that a space
 * has changed or is ready.
 */
import { useSyncExternalStore } from 'react';
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';

/** Empty while the window shows no space. */
export function useCurrentSummarySpaceId(): string {
  return useSyncExternalStore(subscribe, () => ZERuv.shared.currentSpaceId);
}

function subscribe(onChange: () => void): () => void {
  const stops = [subscribeBus('space-changed', onChange), subscribeBus('space-ready', onChange)];
  return () => {
    for (const stop of stops) stop();
  };
}
