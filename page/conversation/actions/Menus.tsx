/*
 * Opens the context menu of a message or of a sender and remembers what it was opened for. Both
 * ways in build a list of entries and end in one private method, which stores the list, notifies
 * the outlet that renders ContextMenus, and then shows the menu through the shared ref. The open
 * message is kept here and on the view's vm, while closing clears it here and notifies the vm's
 * listeners.
 */
import { AtSign, User } from 'lucide-react';
import { createRef } from 'react';
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import {
  type ContextMenuItem,
  ContextMenus,
  type ContextMenusHandle,
} from '@/framework/controls/contextMenu/ContextMenus';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { useListener } from '@/framework/viewModel/useViewModel';
import { isIncomingWebhookSender } from '@/im/channels/incomingWebhook';
import { inferMsgType } from '@/im/message/messageKind';
import { isMessageAuthorAi } from '@/im/services/messageClasses';
import { stripSpacePrefix } from '@/imClient/channelIds';
import type { Message } from '@/imClient/records';
import { isSelectedWithOthers, selectedTextWithin } from '@/messages/clipboard/selection';
import type { MenuRequest } from '@/messages/contracts';
import { buildGroupedMessageContextMenus } from '@/messages/menu/groupedMenus';
import type { ConversationView } from '../ConversationView';
import { mention } from './reply';

/** The menu of a message or of a sender's picture. One of them is open at a time. */
export class Menus extends ProviderListener {
  readonly control = createRef<ContextMenusHandle>();
  items: ContextMenuItem[] = [];
  /** Whose menu is open. */
  message?: Message;
  /** What was selected inside the message when its menu opened. An entry runs after the menu has closed. */
  selectedText?: string;
  /** The message was one of several that were selected when its menu opened. */
  isAmongSelected = false;
  readonly #view: ConversationView;

  constructor(view: ConversationView) {
    super();
    this.#view = view;
  }

  showForMessage(message: Message, request: MenuRequest): void {
    const view = this.#view;
    const { currentTarget } = request;
    // A target that isn't an element and an empty selection both end up as undefined, so readers
    // have one case to check.
    this.selectedText = (currentTarget instanceof Element && selectedTextWithin(currentTarget)) || undefined;
    this.isAmongSelected = currentTarget instanceof Element && isSelectedWithOthers(currentTarget);
    this.#show(message, buildGroupedMessageContextMenus(ZERuv.endpoints.messageContextMenus(message, view)), request);
    Zoz.shared.track('message_context_menu_opened', {
      msg_type: inferMsgType(message),
      is_ai_msg: isMessageAuthorAi(message.fromUID),
      channel_id: stripSpacePrefix(view.channel().channelID),
    });
  }

  showForSender(uid: string, request: MenuRequest): void {
    // Returning here leaves a menu that is already open, and its message, untouched.
    if (!uid || isIncomingWebhookSender(uid)) return;
    const view = this.#view;
    const mentionEntry = {
      title: t('base.conversation.avatarMenu.mention'),
      icon: <AtSign />,
      onClick: () => mention(view.vm, view.composer, uid),
    };
    const profileEntry = {
      title: t('base.conversation.avatarMenu.viewUserInfo'),
      icon: <User />,
      onClick: () => view.showUser(uid),
    };
    const items = view.closure ? [profileEntry] : [mentionEntry, profileEntry];
    // A click made with the keyboard has a detail of 0 and no useful pointer position, so the menu
    // is placed by the element instead.
    this.#show(undefined, items, request.detail === 0 ? atCornerOf(request) : request);
  }

  readonly hide = (): void => this.control.current?.hide();

  /**
   * An arrow field, because the outlet passes it on as a bare function and it needs its own
   * "this". It leaves selectedText, isAmongSelected and vm.selectMessage as they are.
   */
  readonly onHidden = (): void => {
    this.message = undefined;
    this.#view.vm.notifyListener();
  };

  #show(message: Message | undefined, items: ContextMenuItem[], request: MenuRequest): void {
    this.items = items;
    this.notifyListener();
    this.control.current?.show(request);
    // Assigned after show: were onHide raised during that call for a menu still open, onHidden
    // would wipe a message set earlier. A sender's menu passes undefined, which clears the
    // previous message here and on the vm.
    this.message = message;
    this.#view.vm.selectMessage = message;
  }
}

/** The keyboard points at nothing. */
function atCornerOf(request: MenuRequest): MenuRequest {
  if (!(request.currentTarget instanceof Element)) return request;
  const { right, bottom } = request.currentTarget.getBoundingClientRect();
  // An element at left 10 and top 20 that is 32 wide and high gives the point 42, 52.
  // preventDefault is wrapped so that it still runs on the original request.
  return { clientX: right, clientY: bottom, focusFirstItem: true, preventDefault: () => request.preventDefault() };
}

export function MenusOutlet({ menus }: { menus: Menus }) {
  useListener(menus);
  return <ContextMenus ref={menus.control} menus={menus.items} onHide={menus.onHidden} />;
}
