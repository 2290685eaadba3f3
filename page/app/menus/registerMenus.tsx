import { ChatPage } from '@/chat/ChatPage';
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { lateView } from '@/framework/late/lateView';
import { Menus } from '@/framework/navigation/menus';
import { EndpointCategory } from '@/framework/registry/endpointKeys';
import { t } from '@/framework/text/i18n';
import { throttle } from '@/framework/timing/throttle';
import { ChatIcon, ContactsIcon, SkeinIcon } from './icons';

const BADGE_PAUSE_MS = 100;

const ContactsList = lateView(() => import('@/contacts/directory/ContactsList').then((code) => code.ContactsList));

let registeredWith: ZERuv | undefined;

/** Registers the two menus that belong to no module. It runs during a render, so only its first call counts. */
export function registerMenus(): void {
  if (registeredWith === ZERuv.shared) return;
  registeredWith = ZERuv.shared;
  const { endpointManager, menus, route } = ZERuv;

  // A menu's badge may count conversations or friend requests.
  const refresh = () => menus.refresh();
  currentImRuntime().conversationManager.addConversationListener(throttle(refreshForNewBadges(), BADGE_PAUSE_MS));
  endpointManager.setMethod('menus.friendapply.change', refresh, { category: EndpointCategory.friendApplyDataChange });

  menus.register('chat', () => new Menus('chat', '/', t('app.nav.chat'), <ChatIcon />, <ChatIcon />), 1000);
  menus.register(
    'contacts',
    () => new Menus('contacts', '/contacts', t('app.nav.contacts'), <ContactsIcon />, <ContactsIcon />),
    4000,
  );
  for (const id of ['skein', 'pmskein']) menus.registerIconOverride(id, <SkeinIcon />);

  route.register('/', () => <ChatPage />);
  route.register('/contacts', () => <ContactsList />);
}

/** Every message changes a conversation, and hardly any changes a menu. A refresh draws the whole main window. */
function refreshForNewBadges(): () => void {
  let shown: string | undefined;
  return () => {
    const badges = ZERuv.menus
      .menusList()
      .map(({ badge }) => badge)
      .join();
    if (badges !== shown) ZERuv.menus.refresh();
    shown = badges;
  };
}
