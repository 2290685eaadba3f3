/*
 * Builds the context menus of conversation rows as plain item arrays, one for the recent list and
 * one for the followed list. Each menu is put together from small builders, and those whose entry
 * may not apply answer an empty array, so that spreading them leaves no gap. Titles, icons and
 * click handlers are fixed from the state at the moment of building, so a menu has to be built
 * anew for each opening. Clicks go to the row actions, to the follow view model or to the caller's
 * hide function.
 */
import { Bell, BellOff, CheckCheck, EyeOff, FolderInput, FolderPlus, Pin, PinOff, Star, StarOff } from 'lucide-react';
import type { ContextMenuItem } from '@/framework/controls/contextMenu/ContextMenus';
import { t } from '@/framework/text/i18n';
import type { ConversationWrap } from '@/im/model/conversationWrap';
import { isChannelMuted, parentGroupOf } from '@/im/model/quietChannels';
import { isConversationPinned } from '@/im/sidebar/pins';
import { shownCategories } from '@/im/sidebar/shownCategories';
import { CHANNEL_TYPE_THREAD } from '@/imClient/channelIds';
import type { Channel } from '@/imClient/records';
import type { FollowVM } from '../followed/FollowVM';
import { markAsRead, setMuted, setPinned } from './rowActions';

const SEPARATOR: ContextMenuItem = { separator: true };

export function recentRowMenu(
  conversation: ConversationWrap,
  follow: FollowVM,
  hide: (conversation: ConversationWrap) => unknown,
): ContextMenuItem[] {
  return [
    ...pinItem(conversation),
    ...readItem(conversation),
    followItem(conversation.channel, follow),
    ...muteItem(conversation),
    SEPARATOR,
    { title: t('base.conversationList.context.hideChat'), icon: <EyeOff />, onClick: () => hide(conversation) },
  ];
}

/**
 * The followed list has neither pinning nor hiding. Instead a channel that isn't a thread can be
 * moved to another category, and its present one, categoryId, is left out of the choices.
 */
export function followedRowMenu(conversation: ConversationWrap, follow: FollowVM, categoryId: string) {
  const { channel } = conversation;
  const items = [...readItem(conversation), unfollowItem(channel, follow), ...muteItem(conversation)];
  // A thread goes where its group goes.
  if (channel.channelType === CHANNEL_TYPE_THREAD) return items;
  const children = categoryChoices(follow, (id) => follow.moveTo(channel, id), categoryId);
  return [
    ...items,
    SEPARATOR,
    { title: t('base.chatSidebar.context.moveToCategory'), icon: <FolderInput />, children },
  ];
}

function pinItem(conversation: ConversationWrap): ContextMenuItem[] {
  const { channel, channelInfo } = conversation;
  // A channel without loaded info gets no pin entry, except a thread, which can be pinned without
  // it.
  if (!channelInfo && channel.channelType !== CHANNEL_TYPE_THREAD) return [];
  const pinned = isConversationPinned(conversation);
  const title = t(`base.conversationList.context.${pinned ? 'unpin' : 'pin'}`);
  // The click sets the opposite of what the title was built from and doesn't look at the pin
  // again, so title and effect always agree.
  return [{ title, icon: pinned ? <PinOff /> : <Pin />, onClick: () => setPinned(channel, !pinned) }];
}

function readItem(conversation: ConversationWrap): ContextMenuItem[] {
  // A mention that went by unseen stays open in a chat that was read to its end.
  if (conversation.unread <= 0 && !conversation.isMentionMe) return [];
  const title = t('base.conversationList.context.markAsRead');
  return [{ title, icon: <CheckCheck />, onClick: () => markAsRead(conversation) }];
}

/** While a group is muted so are its threads, whatever they say themselves. */
function muteItem({ channel, channelInfo }: ConversationWrap): ContextMenuItem[] {
  const parent = parentGroupOf(channel);
  // A thread under a muted group gets no entry, since switching its own setting would change
  // nothing that can be noticed.
  if (!channelInfo || (parent && isChannelMuted(parent))) return [];
  const muted = isChannelMuted(channel);
  const title = t(`base.conversationList.context.${muted ? 'unmute' : 'mute'}`);
  return [{ title, icon: muted ? <Bell /> : <BellOff />, onClick: () => setMuted(channel, !muted) }];
}

function followItem(channel: Channel, follow: FollowVM): ContextMenuItem {
  if (follow.isListed(channel)) return unfollowItem(channel, follow);
  const item = { title: t('base.chatSidebar.context.addToFollow'), icon: <Star /> };
  const parent = parentGroupOf(channel);
  // A thread whose group is already followed is followed with one click and no category. Anything
  // else has to be filed, so its entry opens the category choices instead of acting itself.
  return parent && follow.isListed(parent)
    ? { ...item, onClick: () => follow.followThread(channel) }
    : { ...item, children: categoryChoices(follow, (id) => follow.followInto(channel, id)) };
}

function unfollowItem(channel: Channel, follow: FollowVM): ContextMenuItem {
  return { title: t('base.chatSidebar.context.unfollow'), icon: <StarOff />, onClick: () => follow.unfollow(channel) };
}

/**
 * The callback file decides what a choice does: following into the category or moving there. The
 * entry for a new category hands the same callback to askForCategory.
 */
function categoryChoices(follow: FollowVM, file: (id: string) => Promise<unknown>, except?: string) {
  const choices: ContextMenuItem[] = shownCategories(follow.categories.data)
    .filter(({ category_id }) => category_id !== except)
    .map(({ category_id, name }) => ({ title: name, onClick: () => file(category_id) }));
  const title = t('base.chatSidebar.context.createCategory');
  const create = { title, icon: <FolderPlus />, onClick: () => follow.askForCategory(file) };
  // The separator appears only between existing choices and the create entry. With the sole
  // category excluded, the create entry stands alone.
  return choices.length > 0 ? [...choices, SEPARATOR, create] : [create];
}
