import type { ImClient } from '@/imClient/ImClient';
import type { Channel } from '@/imClient/records';
import type { OpenConversation } from './openConversation';

const MOST = 5;

/** Those that the user has left last. Each goes on following its messages, and shows them at once when it opens again. */
class LeftConversations {
  /** The one that was left first comes first. */
  readonly #byKey = new Map<string, OpenConversation>();

  find(channel: Channel): OpenConversation | undefined {
    return this.#byKey.get(channel.getChannelKey());
  }

  /**
   * For one that is open again, or that has been opened in the place of the one that was left. Only now do the first ones
   * end: it may have been the very first, and the view before it has just gone.
   */
  open(conversation: OpenConversation): void {
    this.#replace(conversation);
    for (const first of [...this.#byKey.values()].slice(0, -MOST)) first.end();
  }

  add(conversation: OpenConversation): void {
    this.#replace(conversation);
    this.#byKey.set(conversation.channel.getChannelKey(), conversation);
  }

  remove(conversation: OpenConversation): void {
    if (this.find(conversation.channel) === conversation) this.#byKey.delete(conversation.channel.getChannelKey());
  }

  #replace(conversation: OpenConversation): void {
    const earlier = this.find(conversation.channel);
    if (earlier === conversation) this.remove(conversation);
    else earlier?.end();
  }
}

const left = new WeakMap<ImClient, LeftConversations>();

export function leftConversationsOf(im: ImClient): LeftConversations {
  const known = left.get(im) ?? new LeftConversations();
  left.set(im, known);
  return known;
}
