import { type Contacts, ContactsStatus } from '@/framework/registry/contacts';
import { createAsyncCache } from '@/framework/requests/asyncCache';
import type { APIClient } from '@/framework/rest/apiClient';
import { apiPath } from '@/framework/rest/apiPath';
import { getImChannelInfo } from '@/imClient/cache/channelInfo';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { BuiltInContentType, type MessageContent, PlainTextContent, textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';
import { Channel, type ChannelInfo, type Message } from '@/imClient/records';
import { namesOf } from '../channels/channelName';
import { noteFriendRemarks } from '../channels/friendRemarks';
import { toldToOwnWindows } from '../services/unreadConversationSync';
import { sendUpload } from '../upload/sendUpload';
import { storedFileURL } from './fileAddresses';
import { listEntryToChannelInfo, listOf, type ServerListEntry } from './sourceRecords';
import { pageSourceScope, type SourceScope, userAvatarIn } from './sourceScope';

/**
 * Turns calls about the user's contacts, favourites, stickers and addresses into REST requests,
 * and shapes the replies for the client. The current space decides where people come from: its
 * member list, or the friend list when there is none. Friend replies pass through one private
 * method, which also hands their remarks on. Searching a space and loading remarks share a cached
 * list of all friends, the only data kept between calls. The space and the uid are read from the
 * scope at each call.
 */
const MAX_FAVORITES_PAGE_SIZE = 10_000;
/**
 * Only page one is requested, so members beyond this number are not fetched. The same holds for
 * the favourites and their limit.
 */
const MAX_SPACE_MEMBERS = 10_000;
/**
 * Within this time a search in a space can still go by an outdated friend list, unless
 * forgetFriends is called.
 */
const FRIENDS_TTL_MS = 30_000;

/** A friend, or a member of a space. */
interface ServerPerson extends ServerListEntry {
  uid: string;
  avatar?: string;
  /**
   * The position to pass to the next contactsSync. toContacts turns it into a string, and a
   * missing or zero version into undefined.
   */
  version?: number;
  status?: number;
  follow?: number;
  vercode?: string;
  /**
   * Only 1 means a robot; a missing field means a person.
   */
  robot?: number;
  category?: string;
  /**
   * Only 1 counts as deleted. searchFriends leaves such people out, and #searchSpace doesn't count
   * them as friends when it decides on a robot.
   */
  is_deleted?: number;
}

export interface Sticker {
  sticker_id: string;
  path: string;
  format: string;
  category?: string;
  placeholder?: string;
}

/** Without the three that the framework declares itself, because it calls them. */
type Operations = Omit<CommonDataSource, 'imConnectAddrs' | 'contactsSync' | 'getImageURL'>;

/**
 * Merges the methods into the framework's interface of the same name. Inside this block
 * CommonDataSource means that interface, so the class's own type has to be captured outside, as
 * Operations.
 */
declare module '@/framework/registry/slots' {
  interface CommonDataSource extends Operations {}
}

/** The service tells no other window of these. */
const told = <Answer>(request: Promise<Answer>) => toldToOwnWindows(request, { event: 'vz:outdated' });

/** The REST operations that concern the user rather than one channel. It never retries, and keeps nothing but the friends. */
export class CommonDataSource {
  readonly #scope: SourceScope;
  readonly #api: APIClient;
  /**
   * Keyed by the uid, so that another user never gets this one's friends.
   */
  readonly #allFriends = createAsyncCache<ServerPerson[]>({ ttlMs: FRIENDS_TTL_MS });

  constructor(scope = pageSourceScope) {
    this.#scope = scope;
    this.#api = scope.api;
  }

  // People

  async blacklistAdd(uid: string): Promise<unknown> {
    return told(this.#api.post(apiPath`user/blacklist/${uid}`));
  }

  async blacklistRemove(uid: string): Promise<unknown> {
    return told(this.#api.delete(apiPath`user/blacklist/${uid}`));
  }

  /** A space's member list says nothing of them, and mostly doesn't hold them. */
  async blacklisted(): Promise<Contacts[]> {
    // An empty version asks for the whole list and not for changes. The request goes past the
    // cache, so somebody blocked a moment ago is included.
    const people = await this.#friends({ version: '' });
    return people.filter(({ status }) => status === ContactsStatus.Blacklist).map((person) => this.toContacts(person));
  }

  /**
   * Async although it awaits nothing: when apiPath refuses a uid such as "..", the caller gets a
   * rejected promise instead of a synchronous throw.
   */
  async deleteFriend(uid: string): Promise<unknown> {
    return this.#api.delete(apiPath`friends/${uid}`);
  }

  userRemark(uid: string, remark: string): Promise<unknown> {
    return this.#api.put('friend/remark', { uid, remark });
  }

  /** Accepts the friend request that carried the token. */
  friendSure(token: string): Promise<unknown> {
    return this.#api.post('friend/sure', { token, ...this.#spaceField() });
  }

  friendApply({ uid, remark, vercode }: { uid: string; remark: string; vercode: string }): Promise<unknown> {
    return this.#api.post('friend/apply', { to_uid: uid, remark, vercode, ...this.#spaceField() });
  }

  /**
   * The vercode found here is what friendApply has to send. `data` can be missing, so check it
   * before applying.
   */
  searchUser(keyword: string): Promise<{ exist: number; data?: JsonObject & { uid: string; vercode: string } }> {
    return this.#api.get('user/search', { param: { keyword, ...this.#spaceField() } });
  }

  qrcodeMy(): Promise<{ data: string }> {
    return this.#api.get('user/qrcode');
  }

  /** In a space all its other members, otherwise the friends that changed since the version. */
  async contactsSync(version: string): Promise<Contacts[]> {
    // Noted before the wait, to be compared with the space that is current afterwards.
    const spaceId = this.#scope.currentSpaceId;
    if (!spaceId) return (await this.#friends({ version })).map((friend) => this.toContacts(friend));

    const members = await this.#spaceMembers(spaceId);
    // The user may have switched during the request. An empty list then stands in for the members
    // of the space they left.
    if (spaceId !== this.#scope.currentSpaceId) return [];
    // Fields not named in the pattern, such as remark or vercode, end up in orgData. So does the
    // status that the service sent, since the contact's own status is fixed at 1. There is no
    // version, because a space's list is always fetched whole.
    return members
      .filter(({ uid }) => uid !== this.#scope.uid)
      .map(({ uid, name, avatar, robot, ...orgData }) => ({
        uid,
        name,
        avatar: avatar ?? '',
        follow: 1,
        status: 1,
        robot: robot === 1,
        orgData,
      }));
  }

  /**
   * Accepts incomplete records and fills the gaps with empty strings, zeros or false. The avatar
   * address is worked out from the uid, and the record's own avatar field is ignored, unlike for
   * the members of a space.
   */
  toContacts(friend: Partial<ServerPerson>): Contacts {
    return {
      uid: friend.uid ?? '',
      name: friend.name ?? '',
      remark: friend.remark ?? '',
      version: friend.version ? String(friend.version) : undefined,
      avatar: userAvatarIn(this.#scope)(friend.uid ?? ''),
      status: friend.status ?? 0,
      follow: friend.follow ?? 0,
      vercode: friend.vercode ?? '',
      robot: friend.robot === 1,
      category: friend.category ?? '',
    };
  }

  /** For when somebody has become a friend, or is none any more. */
  forgetFriends(): void {
    this.#allFriends.invalidate();
  }

  /** Never rejects: without them people have the names that everybody reads. */
  async loadRemarks(): Promise<void> {
    // The list itself is dropped: what counts is that #friends passes the remarks on while it
    // fetches. A list that is still cached causes no request.
    await this.#everyFriend().catch(() => {});
  }

  /** The people that a picker may offer. */
  async searchFriends(keyword = ''): Promise<ChannelInfo[]> {
    const spaceId = this.#scope.currentSpaceId;
    // In a space the keyword is applied here to the fetched members; otherwise the service applies
    // it. Both ways can return deleted people or the user, hence the filter below.
    const people = await (spaceId ? this.#searchSpace(spaceId, keyword) : this.#friends({ keyword }));
    return people
      .filter((person) => person.is_deleted !== 1 && person.uid !== this.#scope.uid)
      .map((person) => listEntryToChannelInfo(person, new Channel(person.uid, CHANNEL_TYPE_PERSON)));
  }

  // Favourites and stickers

  getFavoritesAll(): Promise<JsonObject[]> {
    return this.#api.get('favorite/my', { param: { page_index: 1, page_size: MAX_FAVORITES_PAGE_SIZE } });
  }

  favorities({ contentType, content, messageID, fromUID }: Message): Promise<unknown> {
    // Uses what the client knows at this moment. An unknown author gives an empty name, and the
    // favourite is saved all the same.
    const author = getImChannelInfo(this.#scope.im, { channelID: fromUID, channelType: CHANNEL_TYPE_PERSON });
    return this.#api.post('favorites', {
      type: contentType,
      unique_key: messageID,
      author_name: author?.title ?? '',
      author_uid: fromUID,
      payload: { content: favouriteContentOf(content) },
    });
  }

  async favoritiesDelete(id: string | number): Promise<unknown> {
    return this.#api.delete(apiPath`favorites/${id}`);
  }

  /**
   * A reply without a list becomes an empty one, but a failed request rejects, so callers can tell
   * the two apart.
   */
  async userStickers(): Promise<{ list: Sticker[] }> {
    const reply = await this.#api.get<{ list?: Sticker[] } | undefined>('sticker/user');
    return { list: listOf(reply?.list) };
  }

  addSticker(sticker: Pick<Sticker, 'path' | 'format'>): Promise<Sticker> {
    return told(this.#api.post('sticker/user', sticker));
  }

  collectSticker(sticker: Pick<Sticker, 'path' | 'placeholder'>): Promise<Sticker> {
    return told(this.#api.post('sticker/user/collect', sticker));
  }

  async deleteSticker(id: string): Promise<unknown> {
    return told(this.#api.delete(apiPath`sticker/user/${id}`));
  }

  /**
   * Takes two requests: the service first names an upload address, then the file goes there. The
   * result fits addSticker, which has to be called separately to put the sticker into the user's
   * list.
   */
  async uploadSticker(file: File): Promise<Pick<Sticker, 'path' | 'format'>> {
    // The template escapes the file name, so "a&b.PNG" remains one parameter.
    const target = await this.#api.get<{ url?: string } | undefined>(
      apiPath`file/upload?type=sticker&filename=${file.name}`,
    );
    if (!target?.url) throw new Error('failed to obtain sticker upload url');

    const body = new FormData();
    body.append('file', file);
    type Stored = { path?: string; ext?: unknown } | undefined;
    // The address comes from the service and may be on another host, which must not receive the
    // headers of the login.
    const { data } = await sendUpload<Stored>(this.#api, { method: 'POST', url: target.url, body });
    // An upload can succeed and still return no path. Without one there is nothing to add or
    // display, so this counts as a failure.
    if (!data?.path) throw new Error('sticker upload returned no path');
    // Drops one leading dot and the capitals: ".PNG" becomes "png".
    return { path: data.path, format: textOf(data.ext).replace(/^\./, '').toLowerCase() };
  }

  // Addresses

  getImageURL(path: string | undefined): string {
    return this.getFileURL(path);
  }

  getFileURL(path: string | undefined): string {
    // Where there is no `location`, as in Node, the page address is passed as an empty string.
    return storedFileURL(path, this.#api.config.apiURL, globalThis.location?.href ?? '');
  }

  async imConnectAddr(): Promise<string> {
    type Reply = { wss_addr?: string; ws_addr?: string } | undefined;
    const reply = await this.#api.get<Reply>(apiPath`users/${this.#scope.uid}/im`);
    // `||` also skips an empty address, so the ws address is used when the wss one is missing or
    // blank. Without either the result is an empty string.
    return reply?.wss_addr || reply?.ws_addr || '';
  }

  async imConnectAddrs(): Promise<string[]> {
    return [await this.imConnectAddr()];
  }

  #spaceField(): { space_id?: string } {
    // Outside a space the field is undefined, and JSON leaves it out of a body altogether.
    return { space_id: this.#scope.currentSpaceId || undefined };
  }

  /**
   * Takes either a version, for changes, or a keyword, for a search. All friend requests go
   * through here, so that the remarks are noted before a caller builds names from the answer.
   */
  async #friends(query: { version: string } | { keyword: string }): Promise<ServerPerson[]> {
    const param = { ...query, api_version: 1 };
    const friends = listOf(await this.#api.get<ServerPerson[]>('friend/sync', { param }));
    noteFriendRemarks(this.#scope.im, friends);
    return friends;
  }

  /** One answer serves all lists for a moment, and each letter that is typed there. */
  #everyFriend(): Promise<ServerPerson[]> {
    // The empty keyword asks for all friends. Answers to a real keyword stay out of this cache, as
    // they would pass for the full list.
    return this.#allFriends.get(this.#scope.uid, () => this.#friends({ keyword: '' }));
  }

  async #spaceMembers(spaceId: string): Promise<ServerPerson[]> {
    const param = { page: 1, limit: MAX_SPACE_MEMBERS };
    return listOf(await this.#api.get<ServerPerson[]>(apiPath`space/${spaceId}/members`, { param }));
  }

  /** A space's robots count only once the user has made friends with them. */
  async #searchSpace(spaceId: string, keyword: string): Promise<ServerPerson[]> {
    // Both lists are needed, so the search rejects if either request fails.
    const [members, friends] = await Promise.all([this.#spaceMembers(spaceId), this.#everyFriend()]);
    const friendUids = new Set(friends.filter((friend) => friend.is_deleted !== 1).map(({ uid }) => uid));
    const wanted = keyword.toLowerCase();
    // An empty keyword fits everybody. Otherwise one matching name is enough: "BERG" becomes
    // "berg", which is found in "bo berg".
    const isFound = (member: ServerPerson) =>
      !wanted || namesOf({ ...member, orgData: member }).some((name) => name.toLowerCase().includes(wanted));
    // People need only match the keyword, while a robot must be a friend as well. The robot helper
    // is thus kept for ann and dropped for bo.
    return members.filter((member) => (member.robot !== 1 || friendUids.has(member.uid)) && isFound(member));
  }
}

function favouriteContentOf(content: MessageContent): string {
  // Prefers the unmasked text, and falls back to the displayed one when there is none.
  if (content instanceof PlainTextContent) return content.unmaskedText ?? content.text;
  // A picture is kept by its url; other contents, such as files, give an empty string.
  return content.contentType === BuiltInContentType.image ? textOf(content.encodeJSON().url) : '';
}
