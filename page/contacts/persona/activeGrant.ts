// Whether the user has a persona that is switched on. Only a check writes the answer; changing a grant doesn't.
import { ZERuv } from '@/framework/app/ZERuv';
import { listOboGrants } from './oboService';

const hasActiveGrantCacheByUid = new Map<string, boolean>();
const hasActiveGrantPromiseByUid = new Map<string, Promise<boolean>>();

/** Nothing before the first check. */
export function hasAnyActiveGrant(): boolean | undefined {
  return hasActiveGrantCacheByUid.get(ZERuv.loginInfo.uid);
}

/** Callers share the check that is under way. A failed one answers false. */
export function refreshActiveGrantCache(): Promise<boolean> {
  const { uid } = ZERuv.loginInfo;
  const check = hasActiveGrantPromiseByUid.get(uid) ?? checkFor(uid);
  hasActiveGrantPromiseByUid.set(uid, check);
  return check;
}

async function checkFor(uid: string): Promise<boolean> {
  const grants = await listOboGrants().catch(() => []);
  const hasOne = grants.some((grant) => grant.active);
  hasActiveGrantCacheByUid.set(uid, hasOne);
  hasActiveGrantPromiseByUid.delete(uid);
  return hasOne;
}
