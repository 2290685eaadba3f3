import { type ChannelRef, channelKeyOf } from '@/imClient/channelIds';
import { MessageReasonCode } from '@/imClient/frames';
import type { ImClient } from '@/imClient/ImClient';
import { Listeners, type Unsubscribe } from '@/imClient/listeners';
import { type Message, MessageStatus, type SendAck } from '@/imClient/records';
import { MessageWrap } from '../../message/messageWrap';
import type { ImScope } from '../../model/imScope';

type Queued = Pick<MessageWrap, 'messageSeq' | 'status' | 'clientSeq'>;

/** Unsettled: failed, or waiting while the IM client still sends it. */
export function shouldKeepSendingMessage({ messageSeq, status, clientSeq }: Queued, sending?: ReadonlySet<number>) {
  if (messageSeq > 0 || status === MessageStatus.normal) return false;
  return status === MessageStatus.failed || clientSeq <= 0 || !sending || sending.has(clientSeq);
}

/**
 * The user's messages that the server has not stored, by channel key. No page would bring them back, so they are
 * kept here, beyond the life of a view; the queue follows their acknowledgements while none is open.
 */
class SendQueue extends Map<string, MessageWrap[]> {
  readonly #im: ImClient;
  readonly #byClientMsgNo = new Map<string, MessageWrap>();
  readonly #removals = new Listeners<[clientMsgNo: string]>();

  constructor(im: ImClient) {
    super();
    this.#im = im;
    im.chatManager.addMessageStatusListener((ack) => this.#follow(ack));
  }

  find(clientMsgNo: string): MessageWrap | undefined {
    return this.#byClientMsgNo.get(clientMsgNo);
  }

  /** One that is queued or stored already is left out. */
  add(message: MessageWrap): void {
    if (message.messageSeq > 0 || this.find(message.clientMsgNo)) return;
    const key = channelKeyOf(message.channel);
    const queued = this.get(key) ?? [];
    queued.push(message);
    this.set(key, queued);
    this.#byClientMsgNo.set(message.clientMsgNo, message);
  }

  remove(clientMsgNo: string): void {
    const message = this.find(clientMsgNo);
    if (!message) return;
    this.#byClientMsgNo.delete(clientMsgNo);
    const key = channelKeyOf(message.channel);
    const queued = this.get(key) ?? [];
    queued.splice(queued.indexOf(message), 1);
    if (queued.length === 0) this.delete(key);
    this.#removals.emit(clientMsgNo);
  }

  onRemoved(listener: (clientMsgNo: string) => void): Unsubscribe {
    return this.#removals.add(listener);
  }

  /** A message may be stored although its acknowledgement never came. Offering to resend it would double it. */
  forgetStored(channel: ChannelRef, stored: readonly Message[]): void {
    if (!this.has(channelKeyOf(channel))) return;
    for (const { send, clientMsgNo } of stored) if (send) this.remove(clientMsgNo);
  }

  /** Drops what has settled and answers the rest, in wrappers of their own: a wrapper has its place in one list. */
  unsentCopies(channel: ChannelRef, scope: ImScope): MessageWrap[] {
    const queued = () => this.get(channelKeyOf(channel)) ?? [];
    const { sendingClientSeqs } = this.#im.chatManager;
    for (const message of [...queued()]) {
      const isKept = message.fromUID === scope.uid && shouldKeepSendingMessage(message, sendingClientSeqs);
      if (!isKept) this.remove(message.clientMsgNo);
    }
    return queued().map(({ message, order, reasonCode }) =>
      Object.assign(new MessageWrap(message, scope), { order, reasonCode }),
    );
  }

  #follow({ clientMsgNo, reasonCode }: SendAck): void {
    const message = this.find(clientMsgNo);
    if (reasonCode === MessageReasonCode.reasonSuccess) this.remove(clientMsgNo);
    // Unless a conversation is open and gives it a place, it comes last in the next one.
    else if (message) Object.assign(message, { reasonCode, order: 0 });
  }
}

const queues = new WeakMap<ImClient, SendQueue>();

export function sendQueueOf(im: ImClient): SendQueue {
  const queue = queues.get(im) ?? new SendQueue(im);
  queues.set(im, queue);
  return queue;
}
