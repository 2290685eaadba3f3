import { ZERuv } from '@/framework/app/ZERuv';
import type { CacheReadOptions } from './asyncCache';
import type { SpaceMemberRecord } from './spaceRecords';
import { SpaceService } from './spaceService';

/** The members of a space, for a list that names them. `namesOf` knows the user's remarks by then, if they can be had. */
export async function loadColleagues(spaceId: string, options?: CacheReadOptions): Promise<SpaceMemberRecord[]> {
  const remarks = ZERuv.dataSource.commonDataSource.loadRemarks();
  const members = await SpaceService.shared.getRoster(spaceId, options);
  await remarks;
  return members;
}
