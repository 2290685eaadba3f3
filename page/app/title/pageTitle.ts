import { effectiveUnreadCounts } from '@/base/unread/unreadObserver';
import { MuteLookup } from '@/chat/sidebar/badges';
import { getCurrentImConversationStore } from '@/chat/store/conversationStore';
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { i18n } from '@/framework/text/i18n';
import { titleContextStore } from '@/framework/title/titleContextStore';
import { DocumentTitleController } from './DocumentTitleController';
import { subscribeUnreadChanges } from './unreadChanges';

/** Shared summaries and documents have addresses of their own, whatever menu is current. */
export function resolveTitleMenuId(path: string, currentMenuId: string | undefined): string | undefined {
  if (/^\/s\/(share\/)?[^/]+\/?$/.test(path)) return 'summary';
  return /^\/d\/[^/]+\/?$/.test(path) ? 'docs' : currentMenuId;
}

const titleMenuId = () => resolveTitleMenuId(ZERuv.route.addressPath(), ZERuv.currentMenuId);

export function createZunoDocumentTitleController(): DocumentTitleController {
  return new DocumentTitleController({
    target: document,
    contexts: titleContextStore,
    getActiveMenu() {
      const id = titleMenuId();
      return id ? (ZERuv.menus.menusList().find((menu) => menu.id === id) ?? { id, title: '' }) : undefined;
    },
    getUnreadConversationCount: () => effectiveUnreadCounts().length,
    getIsLoggedIn: () => ZERuv.loginInfo.isLogined(),
    subscribeActiveMenu: (onChange) => subscribeBus('vz:active-menu-changed', onChange),
    subscribeAuthChanges: (onChange) => subscribeBus('vz:auth-state-changed', onChange),
    subscribeLocaleChanges: i18n.subscribe,
    subscribeUnreadChanges(onChange) {
      const stops = [subscribeUnreadChanges(onChange), subscribeBus('conversation-list-refreshed', askForMutes)];
      return () => {
        for (const stop of stops) stop();
      };
    },
    restoreUnreadState,
  });
}

function showsChat(): boolean {
  const menuId = titleMenuId();
  return menuId ? menuId === 'chat' : ZERuv.route.addressPath() === '/';
}

/** The chat page loads the conversations itself. Under any other page somebody has to, or the count stays 0. */
async function restoreUnreadState(): Promise<void> {
  if (ZERuv.loginInfo.isLogined() && !showsChat()) await getCurrentImConversationStore().ensureSnapshot();
}

/** That page also asks which threads are muted, since the list of conversations doesn't say so. */
function askForMutes(): void {
  if (!showsChat()) new MuteLookup().requestFor(getCurrentImConversationStore().conversations);
}
