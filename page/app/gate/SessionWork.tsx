import { useEffect } from 'react';
import { getCurrentImConversationStore } from '@/chat/store/conversationStore';
import { useDesktopUnreadCount, useZunoDocumentTitle } from '../title/useUnreadDisplays';
import { startBrowserConversationRuntime } from './conversationRuntime';
import { useDeprecatedFriendApplyReddotCleanup } from './friendApplyReddot';

/** What runs behind every screen of a signed-in user. It draws nothing. */
export function SessionWork() {
  useEffect(() => startBrowserConversationRuntime(getCurrentImConversationStore), []);
  useZunoDocumentTitle();
  useDesktopUnreadCount();
  useDeprecatedFriendApplyReddotCleanup();
  return null;
}
