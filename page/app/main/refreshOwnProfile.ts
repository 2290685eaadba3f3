import { ZERuv } from '@/framework/app/ZERuv';
import { apiPath } from '@/framework/rest/apiPath';

/** The user waits for the Me panel meanwhile. */
const LONGEST_WAIT_MS = 3000;

interface OwnProfile {
  short_no?: string;
  name?: string;
  sex?: number;
}

/** Takes over what the user has changed on another device. When that fails, the stored values serve. */
export async function refreshOwnProfile(): Promise<void> {
  const { apiClient, loginInfo } = ZERuv;
  const { uid, sessionRevision } = loginInfo;
  const answer = apiClient.get<OwnProfile | null>(apiPath`users/${uid}`, { timeout: LONGEST_WAIT_MS });
  const profile = await answer.catch(() => null);
  if (!profile || sessionRevision !== loginInfo.sessionRevision) return;
  loginInfo.shortNo = profile.short_no ?? loginInfo.shortNo;
  loginInfo.name = profile.name ?? loginInfo.name;
  loginInfo.sex = profile.sex ?? loginInfo.sex;
  loginInfo.save();
}
