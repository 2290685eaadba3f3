import { ZERuv } from '@/framework/app/ZERuv';
import type { CacheReadOptions } from '@/framework/requests/asyncCache';
import type { SpaceMemberRecord } from './spaceRecords';
import { SpaceService } from './spaceService';

/** A slow list of friends holds up nobody longer than this. */
const REMARKS_PATIENCE_MS = 1000;

/** The members of a space, for a list that names them. `namesOf` knows the user's remarks by then, if they can be had. */
export async function loadColleagues(spaceId: string, options?: CacheReadOptions): Promise<SpaceMemberRecord[]> {
  const remarks = ZERuv.dataSource.commonDataSource.loadRemarks();
  const members = await SpaceService.shared.getRoster(spaceId, options);
  await Promise.race([remarks, new Promise((resolve) => setTimeout(resolve, REMARKS_PATIENCE_MS))]);
  return members;
}
