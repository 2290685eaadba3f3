import { ConversationWrap } from '@/im/model/conversationWrap';
import { CHANNEL_TYPE_THREAD, type ChannelRef, owningGroupOf } from '@/imClient/channelIds';
import type { Unsubscribe } from '@/imClient/listeners';
import type { ImConversation } from '@/imClient/records';
import { ChangeQueue } from './changeQueue';
import { sortConversations } from './conversationRules';

/** "space": the list is empty, and a new space or session begins. */
type ConversationListChange = 'data' | 'space';

interface ListState {
  /** Always in a new wrapper: records change in place, so the wrapper's identity is what tells a row to redraw. */
  readonly conversations: readonly ConversationWrap[];
  /** "stale": the list is known to be behind. "unavailable": the last refresh failed and there is no list. */
  readonly freshness: 'loading' | 'ready' | 'stale' | 'unavailable';
}

const NO_LIST: ListState = { conversations: [], freshness: 'loading' };

/** The rows of the list of chats, and how far they can be trusted. */
export class ConversationList {
  readonly #changes = new ChangeQueue<ConversationListChange>();
  #state = NO_LIST;

  /** The same object until something changed. */
  readonly getSnapshot = (): ListState => this.#state;

  readonly subscribe = (listener: (change: ConversationListChange) => void): Unsubscribe =>
    this.#changes.subscribe(listener);

  get conversations(): ListState['conversations'] {
    return this.#state.conversations;
  }

  get freshness(): ListState['freshness'] {
    return this.#state.freshness;
  }

  get loading(): boolean {
    return this.freshness === 'loading';
  }

  publish(change: ConversationListChange): void {
    this.#changes.push(change);
  }

  findConversation(channel: ChannelRef): ConversationWrap | undefined {
    return this.conversations.find((wrap) => wrap.channel.isEqual(channel));
  }

  /** A conversation that began or has changed. */
  showConversation(conversation: ImConversation): void {
    const wrap = new ConversationWrap(conversation);
    const index = this.conversations.findIndex((listed) => listed.isEqual(wrap));
    this.#show(index < 0 ? [wrap, ...this.conversations] : this.conversations.with(index, wrap));
  }

  removeConversation(channel: ChannelRef): void {
    this.#remove((wrap) => wrap.channel.isEqual(channel));
  }

  removeThreadsOfParent(groupNo: string): void {
    this.#remove(
      ({ channel }) => channel.channelType === CHANNEL_TYPE_THREAD && owningGroupOf(channel)?.channelID === groupNo,
    );
  }

  protected replaceAll(conversations: readonly ImConversation[]): void {
    const wraps = conversations.map((conversation) => new ConversationWrap(conversation));
    this.#show(wraps, 'ready');
  }

  /** Something is missing in the list, if there is one. */
  protected fallBehind(withoutList = this.freshness): void {
    const hasList = this.freshness === 'ready' || this.freshness === 'stale';
    this.#state = { ...this.#state, freshness: hasList ? 'stale' : withoutList };
    this.publish('data');
  }

  protected forgetAll(): void {
    this.#state = NO_LIST;
    this.publish('space');
  }

  #remove(isGone: (wrap: ConversationWrap) => boolean): void {
    if (this.conversations.some(isGone)) this.#show(this.conversations.filter((wrap) => !isGone(wrap)));
  }

  #show(conversations: readonly ConversationWrap[], freshness = this.freshness): void {
    this.#state = { conversations: sortConversations(conversations), freshness };
    this.publish('data');
  }
}
