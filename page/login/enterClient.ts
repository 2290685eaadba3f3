import { ZERuv } from '@/framework/app/ZERuv';
import { loadMySpaces } from '@/im/spaces/mySpaces';
import { getKeptInvite } from '@/spaces/keptInvite';
import { getPendingInviteCode } from './pendingInvite';

/** In session storage: the link that a visitor came for. The root gate leads back to it after the sign-in. */
export const STANDALONE_RETURN_KEY = 'zuno.docs.standaloneReturn';

/**
 * Hands a fresh session to the root gate, and answers whether it took over. Without a space or an invitation to one,
 * the user joins a space first.
 */
export async function checkSpaceAndLogin(): Promise<boolean> {
  const hasInvite = getPendingInviteCode() || getKeptInvite();
  return callListeners(hasInvite || (await belongsToSpace()) ? 'callOnLogin' : 'onNeedJoinSpace');
}

/** The session is stored by now, so a listener's failure is no failure of the sign-in. False when one threw. */
export function callListeners(event: 'callOnLogin' | 'onNeedJoinSpace'): boolean {
  try {
    ZERuv.endpoints[event]();
    return true;
  } catch (error) {
    console.warn(`${event} error suppressed:`, error);
    return false;
  }
}

async function belongsToSpace(): Promise<boolean> {
  try {
    return (await loadMySpaces()).length > 0;
  } catch {
    console.warn('space/my check failed, falling back to normal login');
    return true;
  }
}
