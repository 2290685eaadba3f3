import { useEffect } from 'react';
import { getCurrentImUnreadObserver } from '@/base/unread/unreadObserver';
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
    if (isDesktopPowered()) return getCurrentImUnreadObserver().subscribe(sendDesktopConversationUnreadCount);
  }, []);
}
