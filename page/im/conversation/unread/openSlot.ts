import type { ImClient } from '@/imClient/ImClient';
import type { ImConversation } from '@/imClient/records';
import { isOwnedConversationSingleton } from '../../services/readAttention';
import type { ConversationHost } from '../conversationHost';

const owners = new WeakMap<ImClient, OpenSlot>();

/**
 * One model's claim on the IM client's note of which conversation is being read. The last claim wins, and a view
 * that leaves late never clears the claim of a newer one.
 */
export class OpenSlot {
  readonly #host: ConversationHost;
  #claimed?: ImConversation;

  constructor(host: ConversationHost) {
    this.#host = host;
  }

  claim(): void {
    const { im } = this.#host.env;
    this.#claimed = this.#host.conversation();
    if (!this.#claimed) return;
    im.conversationManager.openConversation = this.#claimed;
    owners.set(im, this);
  }

  /** Only while the main view still shows this channel and nobody else has claimed the slot. */
  reclaim(): void {
    const { channel, env } = this.#host;
    if (channel.isEqual(env.openChannel()) && !owners.has(env.im)) this.claim();
  }

  release(): void {
    const { im } = this.#host.env;
    const { conversationManager: manager } = im;
    if (owners.get(im) === this) {
      if (isOwnedConversationSingleton(manager.openConversation, this.#claimed)) manager.openConversation = undefined;
      owners.delete(im);
    }
    this.#claimed = undefined;
  }
}
