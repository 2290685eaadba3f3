// Friend requests no longer have a red dot, but the service may still hold one from an older client.
import { useEffect } from 'react';
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { untilNothingIsHeld } from '@/framework/late/lateCode';
import { safeSessionStorage } from '@/framework/session/safeStorage';

declare module '@/framework/app/bus' {
  interface BusEvents {
    'friend-applys-unread-count': number;
  }
}

const clearedUids = new Set<string>();

/** Tries once for each user and page, whatever comes of it. Answers whether this call was that try. */
export async function clearDeprecatedFriendApplyReddotOnce(cleared = clearedUids): Promise<boolean> {
  const { apiClient, loginInfo, menus, mittBus } = ZERuv;
  const { uid } = loginInfo;
  if (!loginInfo.isLogined() || !uid || cleared.has(uid)) return false;
  cleared.add(uid);
  try {
    await apiClient.delete('/user/reddot/friendApply');
    mittBus.emit('friend-applys-unread-count', 0);
    safeSessionStorage.setItem(`${uid}-friend-applys-unread-count`, '0');
    menus.refresh();
  } catch (error) {
    console.warn('Failed to clear friend apply count:', error);
  }
  return true;
}

export function useDeprecatedFriendApplyReddotCleanup(): void {
  useEffect(() => {
    const clear = () => void untilNothingIsHeld().then(() => clearDeprecatedFriendApplyReddotOnce());
    clear();
    return subscribeBus('vz:auth-state-changed', clear);
  }, []);
}
