import { useEffect, useEffectEvent, useSyncExternalStore } from 'react';
import { getCurrentImUnreadObserver } from '@/base/unread/unreadObserver';
import { spaceUnreadStore } from '@/chat/store/spaceUnreadStore';
import { ZERuv } from '@/framework/app/ZERuv';

/** The unread counts of all spaces. It keeps the current space's total up to date, for when the user leaves it. */
export function useSpaceUnreads(currentSpaceId: string) {
  const storeTotal = useEffectEvent((count: number) => {
    // Between a switch and the next render the count is already the new space's, and would wipe the old one's.
    if (currentSpaceId && currentSpaceId === ZERuv.shared.currentSpaceId)
      spaceUnreadStore.setTotal(currentSpaceId, count);
  });
  useEffect(() => getCurrentImUnreadObserver().subscribe((count) => storeTotal(count)), []);

  return useSyncExternalStore(spaceUnreadStore.subscribe, spaceUnreadStore.getSnapshot);
}
