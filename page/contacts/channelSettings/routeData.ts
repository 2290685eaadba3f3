import type { ConversationContext } from '@/framework/registry/slots';
import type { RouteContext } from '@/framework/viewQueue/routeContext';
import type { Channel, ChannelInfo, Subscriber } from '@/imClient/records';

/** What a conversation's settings tell the sections that modules contribute. It is always up to date. */
export interface ChannelSettingRouteData {
  readonly channel: Channel;
  readonly channelInfo?: ChannelInfo;
  /** The members in good standing. A thread has those of its group, a direct chat the other person. */
  readonly subscribers: Subscriber[];
  readonly subscriberAll: Subscriber[];
  readonly subscriberOfMe?: Subscriber;
  readonly isManagerOrCreatorOfMe: boolean;
  readonly conversationContext?: ConversationContext;
  /** Draws the page again. */
  refresh(): void;
}

export type SettingsRoute = RouteContext<ChannelSettingRouteData>;

/** The service's count, since the cache holds only the first members of a very large group. */
export function memberCountOf(channelInfo: ChannelInfo | undefined, known: readonly Subscriber[]): number {
  return Number(channelInfo?.orgData.member_count) || known.length;
}
