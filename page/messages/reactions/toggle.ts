import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { type TextKey, t } from '@/framework/text/i18n';
import { MessageReactionService } from '@/im/reactions/messageReactionService';
import { canWriteMessageReaction } from '@/im/reactions/reactionCapability';
import { findReaction, mergeMessageReaction } from '@/im/reactions/reactionRecords';
import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_PERSON, CHANNEL_TYPE_THREAD, type ChannelRef } from '@/imClient/channelIds';
import { textOf } from '@/imClient/contents';
import type { Message, MessageReactionRecord } from '@/imClient/records';
import { recordOf } from '../payload';

export const MESSAGE_REACTION_UPDATED_EVENT = 'message-reaction-updated';

declare module '@/framework/app/bus' {
  interface BusEvents {
    /** Carries the message's id. */
    [MESSAGE_REACTION_UPDATED_EVENT]: string;
  }
}

type Reacted = Pick<Message, 'messageID' | 'zunoReactions'>;
type Reactions = MessageReactionRecord[];

interface Collaborators {
  toggle(request: Parameters<MessageReactionService['toggle']>[0]): Promise<{ isDeleted: 0 | 1; seq: number }>;
  currentUser(): { uid: string; name: string } | undefined;
  emitUpdated(messageId: string): void;
  canWrite(): boolean;
}

const ERROR_KEYS = new Map<string, TextKey>([
  ['err.server.message.channel_access_denied', 'base.reaction.noPermission'],
  ['err.server.message.reaction_unsupported_type', 'base.reaction.textOnly'],
  ['err.server.message.group_disbanded', 'base.reaction.unavailable'],
  ['err.server.message.not_found', 'base.reaction.unavailable'],
]);

export function isMessageReactionChannelSupported(channelType: number): boolean {
  return [CHANNEL_TYPE_PERSON, CHANNEL_TYPE_GROUP, CHANNEL_TYPE_THREAD].includes(channelType);
}

/** Changes the user's own reaction at once, then follows the service's answer or takes the change back. */
export function createMessageReactionController(using: Collaborators) {
  const pending = new Map<string, Promise<void>>();

  async function flip(message: Reacted, own: MessageReactionRecord, channel: ChannelRef): Promise<void> {
    // Each step starts from the list as it is then, since a sync may replace it while the request is under way.
    const change = (step: (list: Reactions) => Reactions) => {
      message.zunoReactions = step(message.zunoReactions ?? []);
      using.emitUpdated(message.messageID);
    };
    const previous = findReaction(message.zunoReactions, own);

    change((list) => applyOwnState(list, { ...own, isDeleted: previous?.isDeleted === 0 ? 1 : 0 }));
    const complain = beginDeed('base.reaction.failed', `${message.messageID} ${own.emoji}`);
    try {
      const { channelID: channelId, channelType } = channel;
      const request = { messageId: message.messageID, channelId, channelType, emoji: own.emoji };
      const { isDeleted, seq } = await using.toggle(request);
      change((list) => applyOwnState(list, { ...own, isDeleted, seq }));
    } catch (failure) {
      change((list) => rollbackOwnState(list, own, previous));
      complain(t(ERROR_KEYS.get(textOf(recordOf(failure).code)) ?? 'base.reaction.failed'));
    }
  }

  return {
    /** Never rejects. While a request is under way the same toggle only waits for it, so a double click counts once. */
    async toggle(message: Reacted, emoji: string, channel: ChannelRef): Promise<void> {
      const user = using.currentUser();
      if (!using.canWrite() || !user || !message.messageID || !emoji) return;
      const key = [channel.channelType, channel.channelID, message.messageID, emoji].join('\0');
      if (!pending.has(key)) {
        const own = { ...user, reactionType: 'emoji', reactionKey: emoji, emoji, isDeleted: 0 } as const;
        pending.set(
          key,
          flip(message, own, channel).finally(() => pending.delete(key)),
        );
      }
      await pending.get(key);
    },

    selectedKeys({ zunoReactions = [] }: Reacted): string[] {
      const ownUid = using.currentUser()?.uid;
      return zunoReactions.filter(({ uid, isDeleted }) => uid === ownUid && !isDeleted).map((own) => own.reactionKey);
    },
  };
}

function applyOwnState(list: Reactions, own: MessageReactionRecord): Reactions {
  return mergeMessageReaction(list, { ...findReaction(list, own), ...own });
}

/** What the service has said meanwhile carries a newer sequence number, and stays. */
function rollbackOwnState(list: Reactions, own: MessageReactionRecord, previous?: MessageReactionRecord): Reactions {
  if (previous) return mergeMessageReaction(list, previous);
  const current = findReaction(list, own);
  return current?.seq === undefined ? list.filter((record) => record !== current) : list;
}

export const messageReactionController = createMessageReactionController({
  toggle: (request) => MessageReactionService.shared.toggle(request),
  currentUser() {
    const { loginInfo } = ZERuv;
    const { uid } = loginInfo;
    return uid ? { uid, name: loginInfo.selfDisplayName() || loginInfo.name || uid } : undefined;
  },
  emitUpdated: (messageId) => ZERuv.mittBus.emit(MESSAGE_REACTION_UPDATED_EVENT, messageId),
  canWrite: () => canWriteMessageReaction(),
});
