import { isGroupDisbanded } from '@/imClient/cache/groupDisband';
import {
  CHANNEL_TYPE_GROUP,
  CHANNEL_TYPE_PERSON,
  type ChannelRef,
  channelKeyOf,
  owningGroupOf,
  stripSpacePrefix,
} from '@/imClient/channelIds';
import { isRecent } from '@/imClient/clock';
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

/** After an outage, how old an address may be: a browser keeps its picture no longer, either. */
const HOLDS_MS = 5 * 60 * 1000;

/** Whose picture it is: a thread shows its group's, and the id of a direct chat may name a space. */
function ownerOf(channel: ChannelRef): ChannelRef {
  const { channelID, channelType } = channel;
  if (channelType === CHANNEL_TYPE_PERSON) return { channelID: stripSpacePrefix(channelID), channelType };
  return owningGroupOf(channel) ?? channel;
}

export const showSamePicture = (one: ChannelRef, other: ChannelRef) =>
  channelKeyOf(ownerOf(one)) === channelKeyOf(ownerOf(other));

function tagKey(channel?: ChannelRef): string {
  const owner = channel && ownerOf(channel);
  return owner ? `channelAvatarTag:${owner.channelType}${owner.channelID}` : 'channelAvatarTag';
}

/** The addresses of avatar pictures. Each carries its channel's tag, so that a new picture gets past every cache. */
export class AvatarAddresses {
  readonly #with: Collaborators;
  /** Spares every row a storage read, and keeps the addresses steady where storage is blocked. */
  readonly #tags = new Map<string, string>();

  constructor(collaborators: Collaborators) {
    this.#with = collaborators;
    // Nobody repeats which pictures were changed meanwhile.
    collaborators.bus.on('vz:outdated', () => this.#forgetOldTags());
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

  #forgetOldTags(): void {
    for (const [key, tag] of this.#tags) {
      if (isRecent(Number(tag), HOLDS_MS)) continue;
      this.#tags.delete(key);
      safeSessionStorage.removeItem(key);
    }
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
