import { ZERuv } from '@/framework/app/ZERuv';
import type { SpaceRecord } from '@/im/spaces/spaceRecords';

/** Of a space that the user has only just joined, the window knows no more than the id, and the name is empty. */
type AnnouncedSpace = Pick<SpaceRecord, 'space_id' | 'name'> & Partial<SpaceRecord>;

declare module '@/framework/app/bus' {
  interface BusEvents {
    'space-changed': AnnouncedSpace | undefined;
  }
}

/** The one way to switch the space of a running window. Answers whether it changed. */
export function applyImSpaceContext(space?: AnnouncedSpace): boolean {
  const spaceId = space?.space_id ?? '';
  if (spaceId === ZERuv.shared.currentSpaceId) return false;
  ZERuv.shared.currentSpaceId = spaceId;
  ZERuv.mittBus.emit('space-changed', space);
  return true;
}
