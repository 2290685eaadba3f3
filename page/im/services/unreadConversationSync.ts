import { isJsonObject } from '@/imClient/frames';
import { Listeners, type Unsubscribe } from '@/imClient/listeners';
import { pageScope } from '../model/imScope';
import { adoptUnread } from './unreadClear';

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
  const { channelId: channelID, channelType, upToSeq } = update;
  adoptUnread({ channelID, channelType }, { unread: Math.max(0, update.unread), upToSeq }, scope);
}
