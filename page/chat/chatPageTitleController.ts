import { getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { titleContextStore } from '@/framework/title/titleContextStore';
import { getImChannelDisplayName } from '@/im/channels/channelName';
import { parentGroupOf } from '@/im/model/quietChannels';
import type { ChannelRef } from '@/imClient/channelIds';
import type { Channel, ChannelInfo } from '@/imClient/records';

/** Puts the names of the open conversation into the window title. */
class ChatPageTitleController {
  #open?: { channel: Channel; page: object };

  activate(channel: Channel, page: object): void {
    this.#open = { channel, page };
    this.#sync();
  }

  /** A page that leaves after its successor has come changes nothing. */
  deactivate(page: object): void {
    if (this.#open?.page === page) this.clear();
  }

  clear(): void {
    this.#open = undefined;
    this.#sync();
  }

  handleChannelInfoChanged({ channel }: ChannelInfo): void {
    const open = this.#open?.channel;
    if (open && (channel.isEqual(open) || channel.isEqual(parentGroupOf(open)))) this.#sync();
  }

  /** The list of chats has brought names for which nobody was told of each. */
  readonly renew = (): void => this.#sync();

  #sync(): void {
    const channel = this.#open?.channel;
    const primaryTitle = titleOf(channel);
    const parentTitle = titleOf(channel && parentGroupOf(channel));
    if (primaryTitle) titleContextStore.set('chat', { primaryTitle, parentTitle }, this);
    else titleContextStore.clear('chat', this);
  }
}

function titleOf(channel: ChannelRef | undefined): string | undefined {
  return channel && getImChannelDisplayName(getCurrentImChannelInfo(channel));
}

export const chatPageTitleController = new ChatPageTitleController();
