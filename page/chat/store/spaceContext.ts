import { ZERuv } from '@/framework/app/ZERuv';
import type { AnnouncedSpace } from '@/im/spaces/spaceRecords';

/** The one way to switch the space of a running window. Answers whether it changed. */
export function applyImSpaceContext(space?: AnnouncedSpace): boolean {
  const spaceId = space?.space_id ?? '';
  if (spaceId === ZERuv.shared.currentSpaceId) return false;
  ZERuv.shared.currentSpaceId = spaceId;
  ZERuv.mittBus.emit('space-changed', space);
  return true;
}
