import { isGroupDisbanded } from '@/imClient/cache/groupDisband';
import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_PERSON, type ChannelRef, owningGroupOf } from '@/imClient/channelIds';
import type { ChannelInfo } from '@/imClient/records';
import type { Bus } from '../app/bus';
import { apiPath, isPathSegment } from '../rest/apiPath';
import { safeSessionStorage } from '../session/safeStorage';

export const DISBANDED_GROUP_AVATAR = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="80" height="80" viewBox="0 0 80 80">' +
    '<rect width="80" height="80" fill="#e5e6eb"/>' +
    '<g fill="#a9aeb8"><circle cx="40" cy="30" r="13"/><path d="M16 68a24 20 0 0 1 48 0z"/></g></svg>',
)}`;

interface Collaborators {
  bus: Bus;
  apiURL(): string;
  currentSpaceId(): string;
  channelInfo(channel: ChannelRef): ChannelInfo | undefined;
  imageURL(path: string): string;
}

const tagKey = (channel?: ChannelRef) =>
  channel ? `channelAvatarTag:${channel.channelType}${channel.channelID}` : 'channelAvatarTag';

/** The addresses of avatar pictures. Each carries its channel's tag, so that a new picture gets past every cache. */
export class AvatarAddresses {
  readonly #with: Collaborators;
  /** Spares every row a storage read, and keeps the addresses steady where storage is blocked. */
  readonly #tags = new Map<string, string>();

  constructor(collaborators: Collaborators) {
    this.#with = collaborators;
  }

  /** Empty when the channel has no picture. */
  ofChannel(channel: ChannelRef | null | undefined): string {
    if (!channel) return '';
    const version = `v=${this.tag(channel)}`;
    const info = this.#with.channelInfo(channel);
    if (channel.channelType === CHANNEL_TYPE_GROUP && isGroupDisbanded(info)) return DISBANDED_GROUP_AVATAR;

    const logo = info?.logo;
    if (logo?.startsWith('data:')) return logo;
    if (logo) return this.#with.imageURL(`${logo}${logo.includes('?') ? '&' : '?'}${version}`);

    const path = this.#servicePath(channel);
    return path && `${this.#with.apiURL()}${path}?${version}`;
  }

  ofOrganization(id: string): string {
    return isPathSegment(id) ? this.#with.apiURL() + apiPath`organizations/${id}/logo` : '';
  }

  tag(channel?: ChannelRef): string {
    const key = tagKey(channel);
    return this.#tags.get(key) ?? this.#keepTag(key, safeSessionStorage.getItem(key) || String(Date.now()));
  }

  renewTag(channel?: ChannelRef): void {
    // Also a change within the same millisecond must give another address.
    this.#keepTag(tagKey(channel), String(Math.max(Date.now(), (Number(this.tag(channel)) || 0) + 1)));
    if (!channel) return;
    this.#with.bus.emit('channel-avatar-changed', { channelID: channel.channelID, channelType: channel.channelType });
  }

  #keepTag(key: string, tag: string): string {
    this.#tags.set(key, tag);
    safeSessionStorage.setItem(key, tag);
    return tag;
  }

  #servicePath(channel: ChannelRef): string {
    if (channel.channelType !== CHANNEL_TYPE_PERSON) {
      const groupNo = owningGroupOf(channel)?.channelID ?? '';
      return isPathSegment(groupNo) ? apiPath`groups/${groupNo}/avatar` : '';
    }
    const spaceId = this.#with.currentSpaceId();
    const prefix = `s${spaceId}_`;
    const uid =
      spaceId && channel.channelID.startsWith(prefix) ? channel.channelID.slice(prefix.length) : channel.channelID;
    return isPathSegment(uid) ? apiPath`users/${uid}/avatar` : '';
  }
}
