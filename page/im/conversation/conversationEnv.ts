/*
 * Gathers the services that an open conversation uses, so that the view can be given a set of its
 * own or take the page's. The page's set is laid over an object that inherits from the shared
 * source scope, and together they form the one environment that a conversation reads from. Some
 * entries are fixed when the environment is made, while others go back to `ZERuv` at the moment
 * they are called.
 */
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import type { ChannelRef } from '@/imClient/channelIds';
import type { Message } from '@/imClient/records';
import { canReadMessageReaction } from '../reactions/reactionCapability';
import { ProhibitwordsService } from '../services/prohibitwordsService';
import type { ReadAttentionGate } from '../services/readAttention';
import { TypingManager } from '../services/typingManager';
import { getBrowserUnreadConversationSync, type UnreadConversationSync } from '../services/unreadConversationSync';
import type { ChannelDataSource } from '../sources/channelDataSource';
import { ConversationProvider } from '../sources/conversationProvider';
import { pageSourceScope, type SourceScope } from '../sources/sourceScope';

/** What an open conversation needs beyond the window's scope. */
export interface ConversationServices {
  readonly conversationProvider: Pick<
    ConversationProvider,
    'syncMessages' | 'markConversationUnread' | 'revokeMessage' | 'deleteMessages' | 'editMessage'
  >;
  readonly channelDataSource: Pick<ChannelDataSource, 'subscribers' | 'subscriber'>;
  readonly typing: TypingManager;
  readonly prohibitwords: Pick<ProhibitwordsService, 'maskContent' | 'revision'>;
  readonly unreadSync: Pick<UnreadConversationSync, 'publish'>;
  readonly tracker: Pick<typeof Zoz.shared, 'track'>;
  /**
   * The page's environment leaves this out, so code that reads it must cope with undefined.
   */
  readonly readGate?: ReadAttentionGate;
  readonly pageSize: number;
  loginToken(): string | undefined;
  /** The conversation that the main view shows. */
  openChannel(): ChannelRef | undefined;
  canReadReactions(): boolean;
  onMessageDeleted(message: Message, lastRemaining?: Message): void;
}

export type ConversationEnv = SourceScope & ConversationServices;

export function createPageConversationEnv(): ConversationEnv {
  // Inheriting from the scope, instead of spreading it, keeps later changes of its members visible
  // here; a spread would freeze their values at this moment.
  return Object.assign(Object.create(pageSourceScope), {
    conversationProvider: ZERuv.conversationProvider ?? new ConversationProvider(),
    channelDataSource: {
      // The data source is looked up at the call, so one that is set or replaced after this
      // environment was made is still the one that answers.
      subscribers: (...request) => ZERuv.dataSource.channelDataSource.subscribers(...request),
      subscriber: (...request) => ZERuv.dataSource.channelDataSource.subscriber(...request),
    },
    typing: TypingManager.shared,
    prohibitwords: ProhibitwordsService.shared,
    unreadSync: { publish: (update) => getBrowserUnreadConversationSync().publish(update) },
    tracker: Zoz.shared,
    pageSize: ZERuv.config.pageSizeOfMessage,
    // Read at the call, so a later sign-in is noticed. `pageSize` just above is copied once and
    // keeps its value.
    loginToken: () => ZERuv.loginInfo.token,
    openChannel: () => ZERuv.shared.openChannel,
    canReadReactions: () => canReadMessageReaction(),
    onMessageDeleted: (message, lastRemaining) => ZERuv.shared.notifyMessageDeleteListener(message, lastRemaining),
  } satisfies ConversationServices);
}
