import { Zoz } from '@/framework/analytics/zoz';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import {
  CHANNEL_TYPE_CUSTOMER_SERVICE,
  CHANNEL_TYPE_GROUP,
  CHANNEL_TYPE_PERSON,
  CHANNEL_TYPE_THREAD,
} from '@/imClient/channelIds';
import { MessageReasonCode } from '@/imClient/frames';
import type { ImClient } from '@/imClient/ImClient';

const MAX_HELD_INTENTS = 500;

const CHAT_TYPES: Record<number, string> = {
  [CHANNEL_TYPE_PERSON]: 'personal',
  [CHANNEL_TYPE_GROUP]: 'group',
  [CHANNEL_TYPE_THREAD]: 'thread',
  [CHANNEL_TYPE_CUSTOMER_SERVICE]: 'customer_service',
};

/** What a message was, noted at sending and reported once the server has stored it. */
export interface SendIntent {
  channelId: string;
  channelType: number;
  userId?: string;
  hasAttachment?: boolean;
  isReply?: boolean;
  /** Of the message replied to. */
  messageId?: string;
  isReplyToAi?: boolean;
  mentionAis?: boolean;
  mentionedBots?: { id: string; type: 'system' | 'custom' }[];
  botCreateEntry?: string;
  botCommandEvent?: string;
}

type Tracker = Pick<typeof Zoz.shared, 'isEnabled' | 'track' | 'onDisabled'>;

function chatTypeOf(channelType: number): string {
  return CHAT_TYPES[channelType] ?? 'unknown';
}

/** Reports sent messages. It belongs to the IM client, not to a view: an acknowledgement can outlast the view. */
export class SendAnalytics {
  static readonly #byClient = new WeakMap<ImClient, SendAnalytics>();

  static of(im = currentImRuntime()): SendAnalytics {
    const analytics = SendAnalytics.#byClient.get(im) ?? new SendAnalytics(im);
    SendAnalytics.#byClient.set(im, analytics);
    return analytics;
  }

  readonly #im: ImClient;
  readonly #tracker: Tracker;
  /** By client sequence, oldest first. */
  readonly #intents = new Map<number, SendIntent>();
  #listening = false;

  constructor(im: ImClient, tracker: Tracker = Zoz.shared) {
    this.#im = im;
    this.#tracker = tracker;
  }

  rememberSendIntent(clientSeq: number, intent: SendIntent): void {
    if (!clientSeq || !this.#tracker.isEnabled()) return;
    this.#ensureGlobalAckListener();
    this.#intents.set(clientSeq, intent);
    const [oldest = clientSeq] = this.#intents.keys();
    if (this.#intents.size > MAX_HELD_INTENTS) this.#intents.delete(oldest);
  }

  /** Reports a message at most once. */
  trackMessageSent(clientSeq: number, messageId?: string): void {
    const intent = this.#intents.get(clientSeq);
    if (!intent || !this.#tracker.isEnabled()) return;
    this.#intents.delete(clientSeq);
    for (const [name, props] of eventsOf(intent, String(clientSeq), messageId)) this.#tracker.track(name, props);
  }

  #ensureGlobalAckListener(): void {
    if (this.#listening) return;
    this.#listening = true;
    this.#im.chatManager.addMessageStatusListener(({ reasonCode, clientSeq, messageID }) => {
      if (reasonCode === MessageReasonCode.reasonSuccess) this.trackMessageSent(clientSeq, messageID || undefined);
    });
    this.#tracker.onDisabled(() => this.#intents.clear());
  }
}

function* eventsOf(
  intent: SendIntent,
  object_id: string,
  message_id?: string,
): Generator<Parameters<Tracker['track']>> {
  const about = { channel_id: intent.channelId, object_id };
  const chat_type = chatTypeOf(intent.channelType);
  yield [
    'message_sent',
    {
      ...about,
      channel_type: intent.channelType,
      chat_type,
      ...(message_id && { message_id }),
      is_thread_reply: intent.isReply ?? false,
      has_attachment: intent.hasAttachment ?? false,
      sender_type: 'user',
    },
  ];

  if (intent.isReply) {
    const is_ai_msg = intent.isReplyToAi ?? false;
    yield ['message_replied', { ...about, message_id: intent.messageId, actor_type: 'user', is_ai_msg }];
  }

  const bots = intent.mentionedBots ?? [];
  const mention = { ...about, chat_type, actor_type: 'user', user_id: intent.userId ?? null };
  for (const bot of bots) yield ['ai_mentioned', { ...mention, bot_id: bot.id, bot_type: bot.type }];
  if (bots.length === 0 && intent.mentionAis) yield ['ai_mentioned', mention];

  if (intent.botCreateEntry) yield ['bot_create_started', { entry: intent.botCreateEntry, object_id }];
  if (intent.botCommandEvent) yield [intent.botCommandEvent];
}
