import { isConversationDisbanded } from '@/imClient/cache/groupDisband';
import { channelKeyOf } from '@/imClient/channelIds';
import type { MessageContent } from '@/imClient/contents';
import { MessageReasonCode } from '@/imClient/frames';
import type { Channel, Message, SendAck, Subscriber } from '@/imClient/records';
import { applyMsgLevelExternalFieldsWithFallback } from '../../convert/senderSpace';
import { wrapSendContentForInjection } from '../../convert/sendInjection';
import { readMentionFlags } from '../../message/mentions';
import { MessageWrap } from '../../message/messageWrap';
import { buildSetting } from '../../services/forwardService';
import { SendAnalytics } from '../../services/sendAnalytics';
import type { ConversationHost } from '../conversationHost';
import { messageKeyOf } from '../list/messageOrder';
import type { Timeline } from '../list/timeline';
import { spaceNamedTo } from './namedSpace';
import { buildSendIntent } from './sendIntent';
import { sendQueueOf } from './sendQueue';

/** Hands messages to the IM client and follows each in the list until it is stored or has failed. */
export class Dispatcher {
  readonly #host: ConversationHost;
  readonly #timeline: Timeline;
  /** Here from the start, since it has to hear of an acknowledgement first. */
  readonly #queue: ReturnType<typeof sendQueueOf>;
  /** The user may have gone to another one before an upload ends, and then only its view of the other person is known. */
  readonly #spaceId: string;
  #namedSpace?: string;

  constructor(host: ConversationHost, timeline: Timeline) {
    this.#host = host;
    this.#timeline = timeline;
    this.#queue = sendQueueOf(host.env.im);
    this.#spaceId = host.env.currentSpaceId;
    this.#spaceNamedTo(host.channel);
  }

  /** The message enters the list like any other, through the IM client's listeners. */
  async send(content: MessageContent, channel: Channel, members: readonly Subscriber[]): Promise<Message> {
    const { env } = this.#host;
    const { im } = env;
    if (isConversationDisbanded(im, channel)) throw new Error('group disbanded');
    const flags = readMentionFlags(content);
    const injected = wrapSendContentForInjection(content, {
      spaceId: this.#spaceNamedTo(channel),
      mentionHumans: flags?.humans,
      mentionAis: flags?.ais,
    });
    const intent = buildSendIntent(content, channel, members, env);

    const message = await im.chatManager.send(injected, channel, buildSetting(channel, im));
    applyMsgLevelExternalFieldsWithFallback(message, undefined, im);
    SendAnalytics.of(im).rememberSendIntent(message.clientSeq, intent);
    this.enqueue(message);
    return message;
  }

  #spaceNamedTo(channel: Channel): string | undefined {
    const { channel: own, env } = this.#host;
    const named = spaceNamedTo(channel, this.#spaceId, env.im);
    if (!own.isEqual(channel)) return named;
    if (env.currentSpaceId === this.#spaceId) this.#namedSpace = named;
    return this.#namedSpace;
  }

  enqueue(message: Message): void {
    const { channel, env } = this.#host;
    const queued = new MessageWrap(message, env);
    if (channel.isEqual(message.channel)) this.#timeline.fillOrder(queued);
    this.#queue.add(queued);
  }

  /**
   * Answers the held message when it is stored now. It is found by its client message number: a client sequence
   * counts for one window only, and other people's messages carry the same ones.
   */
  acknowledge({ clientMsgNo, reasonCode }: SendAck): MessageWrap | undefined {
    const key = messageKeyOf({ fromUID: this.#host.env.im.config.uid, clientMsgNo });
    const message = this.#timeline.find((store) => store.byKey.get(key));
    const isStored = reasonCode === MessageReasonCode.reasonSuccess;
    // A page has brought the stored message already; only its acknowledgement was lost.
    if (!message || (!isStored && message.messageSeq > 0)) return undefined;
    message.reasonCode = reasonCode;
    this.#timeline.settle(message);
    // Those behind it may have moved as well.
    for (const queued of this.#queue.get(channelKeyOf(message.channel)) ?? []) {
      queued.order = this.#timeline.find((store) => store.byKey.get(messageKeyOf(queued)))?.order ?? queued.order;
    }
    return isStored ? message : undefined;
  }

  /**
   * A deleted message that is still on its way, or waits for its upload, must not go out after all. Of a stored one only
   * the acknowledgement may be missing.
   */
  withdraw(message: Message): void {
    const { im } = this.#host.env;
    if (!message.send) return;
    this.#queue.remove(message.clientMsgNo);
    im.chatManager.discard(message);
  }

  /** The list changes when the server's command about it arrives. */
  async revoke(message: Message): Promise<void> {
    const { conversationProvider, tracker } = this.#host.env;
    await conversationProvider.revokeMessage(message);
    tracker.track('message_revoked', {
      channel_type: message.channel.channelType,
      object_id: message.clientSeq ? String(message.clientSeq) : undefined,
    });
  }
}
