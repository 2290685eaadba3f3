import { fetchCurrentImChannelInfo, getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import type { ConversationWrap } from '@/im/model/conversationWrap';
import { isChannelMuted, parentGroupOf } from '@/im/model/quietChannels';
import { type ChannelRef, channelKeyOf } from '@/imClient/channelIds';
import { Channel } from '@/imClient/records';

/** The channels whose information has to arrive before anybody can tell whether this one is muted. */
function unknownMuteSources(channel: ChannelRef): ChannelRef[] {
  const parent = parentGroupOf(channel);
  return (parent ? [channel, parent] : [channel]).filter((source) => !getCurrentImChannelInfo(source));
}

/** What a conversation adds to a sum. Nothing while it may be muted, so that a badge never rises and falls again. */
function unreadContribution({ channel, unread }: ConversationWrap): number {
  return unread > 0 && unknownMuteSources(channel).length === 0 && !isChannelMuted(channel) ? unread : 0;
}

export function unreadSum(conversations: readonly ConversationWrap[]): number {
  return conversations.reduce((sum, conversation) => sum + unreadContribution(conversation), 0);
}

/** Asks for what the sums lack: each channel once, for as long as it stays missing. */
export class MuteLookup {
  #asked = new Set<string>();

  requestFor(conversations: readonly ConversationWrap[]): void {
    const missing = conversations
      .filter(({ unread }) => unread > 0)
      .flatMap(({ channel }) => unknownMuteSources(channel));
    for (const source of missing) {
      if (!this.#asked.has(channelKeyOf(source)))
        fetchCurrentImChannelInfo(new Channel(source.channelID, source.channelType), true).catch(() => undefined);
    }
    this.#asked = new Set(missing.map(channelKeyOf));
  }

  /** The service answers again. */
  startOver(): void {
    this.#asked.clear();
  }
}
