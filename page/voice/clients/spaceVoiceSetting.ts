import { ZERuv } from '@/framework/app/ZERuv';

/** What the service keeps for one user in one space. */
export interface SpaceVoiceSetting {
  voice_input_enabled: 0 | 1;
  voice_feedback_on: 0 | 1;
  voice_feedback_notice_acked: 0 | 1;
}

const PATH = 'user/space/setting';

/** The request names its space, whichever is current by the time it leaves. */
const inSpace = (spaceId: string) => ({ param: { space_id: spaceId }, headers: { 'X-Space-Id': spaceId } });

export function getSpaceSetting(spaceId: string): Promise<SpaceVoiceSetting> {
  return ZERuv.apiClient.get(PATH, inSpace(spaceId));
}

export function updateSpaceSetting(spaceId: string, setting: SpaceVoiceSetting): Promise<unknown> {
  return ZERuv.apiClient.put(PATH, setting, inSpace(spaceId));
}
