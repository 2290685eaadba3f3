import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import type { AnnouncedSpace } from './spaceRecords';

/**
 * Calls back when the window has gone to another space. The event alone doesn't say so: a space that was just joined is
 * announced again once its record is known. Answers how to stop listening.
 */
export function subscribeSpaceEntered(onEnter: (space: AnnouncedSpace | undefined) => void): () => void {
  let revision = ZERuv.shared.spaceRevision;
  const stops = [
    // A start takes up the last space without announcing it.
    subscribeBus('space-ready', () => {
      revision = ZERuv.shared.spaceRevision;
    }),
    subscribeBus('space-changed', (space) => {
      if (revision === ZERuv.shared.spaceRevision) return;
      revision = ZERuv.shared.spaceRevision;
      onEnter(space);
    }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}
