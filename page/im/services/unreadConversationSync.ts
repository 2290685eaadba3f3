import { isJsonObject } from '@/imClient/frames';
import { Listeners, type Unsubscribe } from '@/imClient/listeners';
import { ConversationAction, lastSeqOf, setConversationUnread } from '@/imClient/records';
import { pageScope } from '../model/imScope';

const CHANNEL_NAME = 'zuno-unread-conversations';

export interface UnreadConversationUpdate {
  accountId: string;
  /** Empty when no space is current. */
  spaceId: string;
  channelId: string;
  channelType: number;
  unread: number;
  /** The newest message that the window knew of. */
  upToSeq?: number;
}

/** How the windows of one origin tell each other that an unread count changed. A window never hears itself. */
export class UnreadConversationSync {
  readonly #listeners = new Listeners<[UnreadConversationUpdate]>();
  #channel: BroadcastChannel | undefined;

  constructor(channel?: BroadcastChannel) {
    this.#channel = channel;
    channel?.addEventListener('message', this.#receive);
  }

  publish(update: UnreadConversationUpdate): void {
    this.#channel?.postMessage(update);
  }

  subscribe(listener: (update: UnreadConversationUpdate) => void): Unsubscribe {
    return this.#listeners.add(listener);
  }

  close(): void {
    this.#channel?.removeEventListener('message', this.#receive);
    this.#channel?.close();
    this.#channel = undefined;
  }

  readonly #receive = ({ data }: MessageEvent<UnreadConversationUpdate>): void => {
    if (isJsonObject(data) && Number.isFinite(data.unread)) this.#listeners.emit(data);
  };
}

let pageSync: UnreadConversationSync | undefined;

export function getBrowserUnreadConversationSync(): UnreadConversationSync {
  const canBroadcast = typeof BroadcastChannel !== 'undefined';
  pageSync ??= new UnreadConversationSync(canBroadcast ? new BroadcastChannel(CHANNEL_NAME) : undefined);
  return pageSync;
}

/** Takes over another window's count, when that window shows the same account and space. */
export function applyUnreadConversationUpdate(update: UnreadConversationUpdate, scope = pageScope): void {
  if (update.accountId !== scope.uid || update.spaceId !== scope.currentSpaceId) return;
  const { conversationManager } = scope.im;
  const channel = { channelID: update.channelId, channelType: update.channelType };
  const conversation = conversationManager.findConversation(channel);
  // A window that is behind can't count what it hasn't heard of.
  if (!conversation || lastSeqOf(conversation) > (update.upToSeq ?? Number.POSITIVE_INFINITY)) return;
  if (!setConversationUnread(conversation, Math.max(0, update.unread))) return;
  conversationManager.notifyConversationListeners(conversation, ConversationAction.update);
}
