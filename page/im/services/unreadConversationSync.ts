import { bus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import type { ChannelRef } from '@/imClient/channelIds';
import { isJsonObject } from '@/imClient/frames';
import { Listeners, type Unsubscribe } from '@/imClient/listeners';
import { Channel, Message } from '@/imClient/records';
import { type ClearedChannel, forgetHistory } from '../conversation/clearChannelMessages';
import { deletionsIn } from '../conversation/deletions';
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

/** A change of the user's that the service announces to no other window. */
export type OwnChange =
  /** Their windows emit this event then. */
  | { event: 'conversations-outdated' | 'vz:outdated' | 'im-line-is-back' }
  | { cleared: ClearedChannel }
  | { deleted: DeletedMessage[] };

type DeletedMessage = Pick<Message, 'fromUID' | 'clientMsgNo' | 'messageID' | 'messageSeq'> & { channel: ChannelRef };

type WindowNews = UnreadConversationUpdate | (OwnChange & Pick<UnreadConversationUpdate, 'accountId' | 'spaceId'>);

/** How the windows of one origin tell each other of unread counts and other changes. A window never hears itself. */
export class UnreadConversationSync {
  readonly #listeners = new Listeners<[WindowNews]>();
  #channel: BroadcastChannel | undefined;

  constructor(channel?: BroadcastChannel) {
    this.#channel = channel;
    channel?.addEventListener('message', this.#receive);
  }

  publish(update: WindowNews): void {
    this.#channel?.postMessage(update);
  }

  subscribe(listener: (update: WindowNews) => void): Unsubscribe {
    return this.#listeners.add(listener);
  }

  close(): void {
    this.#channel?.removeEventListener('message', this.#receive);
    this.#channel?.close();
    this.#channel = undefined;
  }

  readonly #receive = ({ data }: MessageEvent<WindowNews>): void => {
    if (isJsonObject(data)) this.#listeners.emit(data);
  };
}

let pageSync: UnreadConversationSync | undefined;

export function getBrowserUnreadConversationSync(): UnreadConversationSync {
  pageSync ??= new UnreadConversationSync(openChannel());
  return pageSync;
}

/** Firefox refuses it where the site's data are blocked. */
function openChannel(): BroadcastChannel | undefined {
  try {
    return new BroadcastChannel(CHANNEL_NAME);
  } catch {
    return undefined;
  }
}

/** Answers the request, whose success the user's other windows hear of. */
export async function toldToOwnWindows<Answer>(request: Promise<Answer>, change: OwnChange): Promise<Answer> {
  const { uid: accountId, currentSpaceId: spaceId } = pageScope;
  const answer = await request;
  getBrowserUnreadConversationSync().publish({ accountId, spaceId, ...change });
  return answer;
}

/** Takes over what another window tells, when that shows the same account and space. A history is one for all spaces. */
export function applyUnreadConversationUpdate(update: WindowNews, scope = pageScope): void {
  const isForHere = 'cleared' in update || 'deleted' in update || update.spaceId === scope.currentSpaceId;
  if (update.accountId !== scope.uid || !isForHere) return;
  if ('event' in update) {
    bus.emit(update.event);
  } else if ('cleared' in update) {
    forgetHistory(update.cleared, scope);
  } else if ('deleted' in update) {
    const messages = update.deleted.map(({ channel: { channelID, channelType }, ...known }) =>
      Object.assign(new Message(new Channel(channelID, channelType)), known),
    );
    deletionsIn(scope.im).emit(messages, update);
    for (const message of messages) ZERuv.shared.notifyMessageDeleteListener(message);
  } else if (Number.isFinite(update.unread)) {
    const { channelId: channelID, channelType, upToSeq } = update;
    adoptUnread({ channelID, channelType }, { unread: Math.max(0, update.unread), upToSeq }, scope);
  }
}
