import { ZERuv } from '@/framework/app/ZERuv';
import { CHANNEL_TYPE_PERSON, type ChannelRef } from '@/imClient/channelIds';
import { finiteNumberOf, textOf } from '@/imClient/contents';
import { type CommandMessage, ConversationAction, lastSeqOf, setConversationUnread } from '@/imClient/records';
import { type ImScope, pageScope } from '../model/imScope';
import { isCommandOfOtherSpace } from '../model/spaceRules';

declare module '@/framework/app/bus' {
  interface BusEvents {
    /** Only the service can tell how the user's conversations stand now. */
    'conversations-outdated': undefined;
  }
}

/** The service's word that the user has read a conversation in one of their windows. */
interface UnreadClear extends ChannelRef {
  unread: number;
  /** The newest message that the count knows of. Not every service tells. */
  upToSeq?: number;
  /** It may have been more, or less: a history was cleared meanwhile. */
  isUncertain: boolean;
}

/** Nothing for any other command, and for a person's count in another space than the current one. */
export function readUnreadClear(
  { content: { cmd, param } }: Pick<CommandMessage, 'content'>,
  scope: Pick<ImScope, 'im' | 'currentSpaceId'>,
): UnreadClear | undefined {
  if (cmd !== 'unreadClear') return undefined;
  const channelType = Number(param.channel_type);
  if (channelType === CHANNEL_TYPE_PERSON && isCommandOfOtherSpace(param, scope)) return undefined;
  const { im } = scope;
  const channel = { channelID: textOf(param.channel_id), channelType };
  const unread = Math.max(Number(param.unread) || 0, 0);
  const firstSeq = (finiteNumberOf(param.cleared_seq) ?? Number.POSITIVE_INFINITY) + 1;
  // Some of what was unread then may have been cleared since, so the count can only lower the one here.
  const isFromBefore = im.conversationManager.isCleared({ channel, messageSeq: firstSeq });
  const { unread: all = 0, extra } = im.conversationManager.findConversation(channel) ?? {};
  const most = isFromBefore ? (extra?.spaceUnread ?? all) : unread;
  return {
    ...channel,
    unread: Math.min(unread, most),
    upToSeq: finiteNumberOf(param.message_seq),
    isUncertain: unread > most,
  };
}

export function applyUnreadClear(command: Pick<CommandMessage, 'content'>, scope = pageScope): void {
  const clear = readUnreadClear(command, scope);
  // Messages come after the command that was sent before them, so a later one is from a sync, which knew of this clear.
  if (clear) adoptUnread(clear, clear, scope);
  if (clear?.isUncertain) ZERuv.mittBus.emit('conversations-outdated');
}

/** Takes over a count from elsewhere, unless this window knows of a later message than the count does. */
export function adoptUnread(
  channel: ChannelRef,
  { unread, upToSeq = Number.POSITIVE_INFINITY }: Pick<UnreadClear, 'unread' | 'upToSeq'>,
  { im: { conversationManager } }: Pick<ImScope, 'im'>,
): void {
  const conversation = conversationManager.findConversation(channel);
  if (!conversation || lastSeqOf(conversation) > upToSeq) return;
  // All that was unread then may have been cleared since.
  const isGone = conversationManager.isCleared({ channel, messageSeq: upToSeq });
  if (!setConversationUnread(conversation, isGone ? 0 : unread)) return;
  conversationManager.notifyConversationListeners(conversation, ConversationAction.update);
}
