import type { ImClient } from '@/imClient/ImClient';
import { isOwnedConversationSingleton } from '../../services/readAttention';
import type { ConversationHost } from '../conversationHost';

const owners = new WeakMap<ImClient, OpenSlot>();

/**
 * One model's claim on the IM client's note of which conversation is being read. The last claim wins, and a view
 * that leaves late never clears the claim of a newer one.
 */
export class OpenSlot {
  readonly #host: ConversationHost;

  constructor(host: ConversationHost) {
    this.#host = host;
  }

  claim(): void {
    const { channel, env } = this.#host;
    env.im.conversationManager.openChannel = channel;
    owners.set(env.im, this);
  }

  /** Only while the main view still shows this channel and nobody else has claimed the slot. */
  reclaim(): void {
    const { channel, env } = this.#host;
    if (channel.isEqual(env.openChannel()) && !owners.has(env.im)) this.claim();
  }

  release(): void {
    const { channel, env } = this.#host;
    const { conversationManager: manager } = env.im;
    if (owners.get(env.im) !== this) return;
    if (isOwnedConversationSingleton(manager.openChannel, channel)) manager.openChannel = undefined;
    owners.delete(env.im);
  }
}
