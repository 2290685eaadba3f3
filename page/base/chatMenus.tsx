import { MessageSquarePlus } from 'lucide-react';
import { ZERuv } from '@/framework/app/ZERuv';
import { t } from '@/framework/text/i18n';

/** The entries of the add button above the list of chats. */
export function registerChatMenus(): void {
  ZERuv.shared.chatMenusRegister('chatmenus.startchat', () => {
    if (!ZERuv.endpoints.isFilled('organizationalLayer')) return undefined;
    return {
      key: 'start-group',
      title: t('base.module.chatMenus.startGroup'),
      icon: <MessageSquarePlus />,
      onClick: () => ZERuv.endpoints.organizationalLayer(undefined),
    };
  });
}
