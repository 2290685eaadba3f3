// The actions that the open conversation carries out itself.
import { Forward, ListChecks, MessageSquareMore } from 'lucide-react';
import { HandlerType } from '@/conversation/contracts';
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { t } from '@/framework/text/i18n';
import { isMessageSelectable } from '@/im/conversation/list/displayRules';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import { isConversationClosed } from '@/imClient/cache/groupDisband';
import type { Message } from '@/imClient/records';
import type { MenuEntry } from './menuEntry';

/**
 * Decides for forwarding and for multiple selection alike, so a content type barred here loses
 * both items. The list in ZERuv.shared is read for each menu, so types added to it later count as
 * well.
 */
function canForward({ contentType }: Message): boolean {
  return contentType !== MessageContentTypeConst.threadCreated && !ZERuv.shared.notSupportForward.includes(contentType);
}

/**
 * Replying would write into the conversation, so a closed one gets no such item. That is judged
 * when the menu is built, not at the click.
 */
export const replyEntry: MenuEntry = (message, context) => {
  if (isConversationClosed(currentImRuntime(), message.channel)) return undefined;
  return {
    actionKey: 'reply',
    group: 'processing',
    title: t('base.module.contextMenus.reply'),
    icon: <MessageSquareMore />,
    onClick: () => context.reply(message, HandlerType.reply),
  };
};

export const forwardEntry: MenuEntry = (message, context) => {
  if (!canForward(message)) return undefined;
  return {
    actionKey: 'forward',
    group: 'processing',
    title: t('base.module.contextMenus.forward'),
    icon: <Forward />,
    testid: 'ctx-message-forward',
    onClick: () => context.fowardMessageUI(message),
  };
};

/**
 * Both conditions must hold: a message that the list can select but that can't be forwarded gets
 * no item either.
 */
export const multiSelectEntry: MenuEntry = (message, context) => {
  if (!isMessageSelectable(message) || !canForward(message)) return undefined;
  return {
    actionKey: 'multiSelect',
    group: 'processing',
    title: t('base.module.contextMenus.multiSelect'),
    icon: <ListChecks />,
    testid: 'ctx-message-multiselect',
    // Only switches the conversation into its selecting mode; the message itself isn't passed on.
    onClick: () => context.setEditOn(true),
  };
};
