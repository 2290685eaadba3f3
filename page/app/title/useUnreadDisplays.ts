import { useEffect } from 'react';
import { getCurrentImUnreadObserver } from '@/base/unread/unreadObserver';
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { isDesktopPowered, sendDesktopConversationUnreadCount } from '@/framework/desktop/desktopBridge';
import { createZunoDocumentTitleController } from './pageTitle';

/** The window title, which counts unread conversations. */
export function useZunoDocumentTitle(): void {
  useEffect(() => {
    const controller = createZunoDocumentTitleController();
    controller.start();
    return () => controller.stop();
  }, []);
}

/** The shell's tray icon and badge, which count unread messages. */
export function useDesktopUnreadCount(): void {
  useEffect(() => {
    if (!isDesktopPowered()) return;
    // The page that follows a logout has no session, and would leave the last user's count standing.
    const send = (count: number) => sendDesktopConversationUnreadCount(ZERuv.shared.isLogined() ? count : 0);
    const stopCounting = getCurrentImUnreadObserver().subscribe(send);
    const stopFollowing = subscribeBus('vz:auth-state-changed', () => send(getCurrentImUnreadObserver().getSnapshot()));
    return () => {
      stopCounting();
      stopFollowing();
    };
  }, []);
}
