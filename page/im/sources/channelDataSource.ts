/*
 * Translates calls about groups, members, threads, files and webhooks into requests to the REST
 * service, and its replies into the client's records. Paths are built from channel ids by a few
 * helpers, and replies pass through shared converters. Most operations end there. Adding or
 * removing members also syncs the cached member list, and creating or deleting a thread updates
 * the caches and announces it on the bus, in each case after the service has accepted the change.
 */
import { ChannelQrcodeResp } from '@/framework/registry/contacts';
import type { APIClient, PostOptions } from '@/framework/rest/apiClient';
import { apiPath } from '@/framework/rest/apiPath';
import type { Query } from '@/framework/rest/http';
import { deleteImChannelInfo, setImChannelInfoCache } from '@/imClient/cache/channelInfo';
import { syncImChannelSubscribers } from '@/imClient/cache/subscribers';
import {
  buildThreadChannelId,
  CHANNEL_TYPE_GROUP,
  CHANNEL_TYPE_PERSON,
  CHANNEL_TYPE_THREAD,
  type ChannelRef,
  parseThreadChannelId,
  stripSpacePrefix,
} from '@/imClient/channelIds';
import type { JsonObject } from '@/imClient/frames';
import { Channel, type ChannelInfo, type ConversationExtra, type Subscriber } from '@/imClient/records';
import { threadToChannelInfo } from './callbacks/channelInfoRecords';
import { IncomingWebhookService, type WebhookUpsertReq } from './incomingWebhookService';
import {
  channelFields,
  listEntryToChannelInfo,
  listOf,
  type ServerListEntry,
  type ServerMember,
  type ServerThread,
  type ThreadRecord,
  toSubscriber,
  toThread,
  toThreadMember,
} from './sourceRecords';
import { pageSourceScope, type SourceScope, userAvatarIn } from './sourceScope';

/**
 * High enough to ask for the saved groups in one request, as `groupSaveList` does not page.
 */
const MAX_GROUP_LIST_LIMIT = 100_000;
const AVATAR_UPLOAD_TIMEOUT_MS = 60_000;

interface NewGroupOptions {
  categoryId?: string;
  name?: string;
  avatarText?: string;
  avatarColor?: number;
}

/**
 * A field left undefined is not part of the change.
 */
interface CustomAvatarChange {
  avatarText?: string;
  avatarColor?: number | '';
  clearUploadedAvatar?: boolean;
}

/** The Markdown note of a group or a thread. */
interface Note {
  content: string;
  version: number;
}

interface FileQuery {
  category?: string;
  keyword?: string;
  page?: number;
  limit?: number;
}

interface FilePage {
  total: number;
  page: number;
  limit: number;
  has_more: boolean;
  files: JsonObject[];
}

interface ThreadEvent {
  groupNo: string;
  shortId: string;
  threadChannelId: string;
}

/**
 * `Pick` over `keyof` leaves only the public members. A class with `#` fields can't be matched by
 * a look-alike object, but this type can, and it is what the slot registry gets.
 */
type Operations = Pick<ChannelDataSource, keyof ChannelDataSource>;

declare module '@/framework/registry/slots' {
  interface ChannelDataSource extends Operations {}
}

declare module '@/framework/app/bus' {
  interface BusEvents {
    'vz:thread-created': ThreadEvent & { thread: ThreadRecord };
    'vz:thread-deleted': ThreadEvent;
  }
}

const isPerson = (channel: ChannelRef) => channel.channelType === CHANNEL_TYPE_PERSON;
const groupPath = (group: ChannelRef) => apiPath`groups/${group.channelID}`;
const memberPath = (group: ChannelRef, uid: string) => apiPath`groups/${group.channelID}/members/${uid}`;
/**
 * Needs the group number as well as the short id; joining, leaving and listing thread members use
 * the short id alone.
 */
const threadPath = (groupNo: string, shortId: string) => apiPath`groups/${groupNo}/threads/${shortId}`;

/** An id has 64 bits, which a number here would round. Where its digits can't be written as they are, it stays a text. */
function asJsonNumber(id: string): unknown {
  const { rawJSON } = JSON as { rawJSON?(text: string): unknown };
  // As a number, 9007199254740993 would turn into 9007199254740992. `rawJSON` writes the digits
  // unchanged. The pattern admits only digits without a leading zero, so "007" stays a text.
  return rawJSON && /^[1-9]\d*$/.test(id) ? rawJSON(id) : id;
}

/** Where a channel's own settings are stored; not every kind of channel has any. */
function settingsOwnerPath(channel: ChannelRef): string | undefined {
  if (channel.channelType === CHANNEL_TYPE_GROUP) return groupPath(channel);
  // A person's id may carry a space prefix, which is no part of the user's id on the service.
  if (isPerson(channel)) return apiPath`users/${stripSpacePrefix(channel.channelID)}`;
  const thread = channel.channelType === CHANNEL_TYPE_THREAD ? parseThreadChannelId(channel.channelID) : undefined;
  // Stays undefined for a thread id that can't be parsed and for other kinds of channel;
  // `updateSetting` then sends nothing.
  return thread && threadPath(thread.groupNo, thread.shortId);
}

/**
 * The REST operations on groups, their members and their threads. It keeps no state and never retries.
 * The operations are `async` so that an id which can't stand in a path rejects like any other failure.
 */
export class ChannelDataSource {
  /**
   * Offers the converter to those who hold the data source and have a raw thread record at hand.
   */
  readonly toThread = toThread;

  readonly #scope: SourceScope;
  readonly #api: APIClient;
  readonly #webhooks: IncomingWebhookService;

  /**
   * The scope supplies the API client, the current space, the client's caches and the bus. Another
   * one can be passed in, so that the operations work on a separate client.
   */
  constructor(scope = pageSourceScope) {
    this.#scope = scope;
    this.#api = scope.api;
    this.#webhooks = new IncomingWebhookService(scope.api);
  }

  // Groups

  async createChannel(uids: string[], options: NewGroupOptions = {}): Promise<{ group_no: string }> {
    const { categoryId, name, avatarText, avatarColor } = options;
    // Empty texts become undefined, which JSON leaves out. The colour is tested as a number
    // because 0 is valid: 0 is sent, -1 is dropped.
    return this.#api.post('group/create', {
      members: uids,
      space_id: this.#scope.currentSpaceId || undefined,
      category_id: categoryId || undefined,
      name: name || undefined,
      avatar_text: avatarText || undefined,
      avatar_color: typeof avatarColor === 'number' && avatarColor >= 0 ? avatarColor : undefined,
    });
  }

  async groupSaveList(): Promise<ChannelInfo[]> {
    // The space is read at the time of the call; outside a space the parameter is undefined.
    const param = { limit: MAX_GROUP_LIST_LIMIT, space_id: this.#scope.currentSpaceId || undefined };
    const groups = await this.#api.get<(ServerListEntry & { group_no: string })[]>('group/my', { param });
    return listOf(groups).map((group) =>
      listEntryToChannelInfo(group, new Channel(group.group_no, CHANNEL_TYPE_GROUP)),
    );
  }

  async exitChannel(channel: ChannelRef): Promise<unknown> {
    // A chat with one person can't be left. The call resolves to undefined without a request, and
    // so do disbanding and transferring such a chat.
    return isPerson(channel) ? undefined : this.#api.post(`${groupPath(channel)}/exit`);
  }

  async groupDisband(channel: ChannelRef): Promise<unknown> {
    return isPerson(channel) ? undefined : this.#api.delete(`${groupPath(channel)}/disband`);
  }

  async channelTransferOwner(channel: ChannelRef, uid: string): Promise<unknown> {
    return isPerson(channel) ? undefined : this.#api.post(apiPath`groups/${channel.channelID}/transfer/${uid}`);
  }

  async updateField(group: ChannelRef, field: string, value: unknown): Promise<unknown> {
    // Sends the one named field and nothing else: "notice" and "Boots on" become a body with just
    // `notice`.
    return this.#api.put(groupPath(group), { [field]: value });
  }

  /** An empty `avatarColor` leaves the colour to the service. */
  async updateChannelAvatarCustom(channel: ChannelRef, change: CustomAvatarChange): Promise<unknown> {
    if (isPerson(channel)) return undefined;
    // Colour and flag travel as texts: 0 becomes "0", and an undefined colour stays undefined. The
    // flag is "1" or absent, so false is the same as not asking.
    return this.#api.put(groupPath(channel), {
      avatar_text: change.avatarText,
      avatar_color: change.avatarColor?.toString(),
      clear_uploaded_avatar: change.clearUploadedAvatar ? '1' : undefined,
    });
  }

  async uploadGroupAvatar(group: ChannelRef, file: File): Promise<unknown> {
    const form = new FormData();
    form.append('file', file);
    // A picture can take long to send, so this request brings a time limit of its own, one minute.
    return this.#api.post(`${groupPath(group)}/avatar`, form, { timeout: AVATAR_UPLOAD_TIMEOUT_MS });
  }

  async qrcode(group: ChannelRef): Promise<ChannelQrcodeResp> {
    return this.#api.get(`${groupPath(group)}/qrcode`, { resp: () => new ChannelQrcodeResp() });
  }

  async getGroupMd(group: ChannelRef): Promise<Note> {
    return this.#api.get(`${groupPath(group)}/md`);
  }

  async updateGroupMd(group: ChannelRef, content: string): Promise<Note> {
    return this.#api.put(`${groupPath(group)}/md`, { content });
  }

  async deleteGroupMd(group: ChannelRef): Promise<unknown> {
    return this.#api.delete(`${groupPath(group)}/md`);
  }

  // Members

  async subscribers(group: ChannelRef, query?: Query): Promise<Subscriber[]> {
    const members = await this.#api.get<ServerMember[]>(`${groupPath(group)}/members`, { param: query });
    // The members come from the service in its own order and are not written to the cached list.
    return listOf(members).map((member) => toSubscriber(member, userAvatarIn(this.#scope)));
  }

  async subscriber(group: ChannelRef, uid: string): Promise<Subscriber | undefined> {
    const reply = await this.#api.get<{ exists?: boolean; member?: ServerMember } | undefined>(memberPath(group, uid));
    // A reply without `exists` still counts if it has a member; only an explicit false, or no
    // member, gives undefined.
    return reply?.member && reply.exists !== false ? toSubscriber(reply.member, userAvatarIn(this.#scope)) : undefined;
  }

  async subscriberAttrUpdate(channel: ChannelRef, uid: string, attributes: JsonObject): Promise<unknown> {
    return isPerson(channel) ? undefined : this.#api.put(memberPath(channel, uid), attributes);
  }

  /** `onAccepted` runs between the service's answer and the sync of the members, here and in the removal. */
  async addSubscribers(group: Channel, uids: string[], onAccepted?: () => void): Promise<void> {
    // If the service refuses, this throws, so neither `onAccepted` nor the sync runs. An error
    // thrown by `onAccepted` also rejects the call and skips the sync.
    await this.#api.post(`${groupPath(group)}/members`, { members: uids });
    onAccepted?.();
    await this.#syncMembersAfter('addSubscribers', group);
  }

  async removeSubscribers(group: Channel, uids: string[], onAccepted?: () => void): Promise<void> {
    // The uids of a DELETE go in its `data` option, as the second argument holds options and not a
    // body.
    await this.#api.delete(`${groupPath(group)}/members`, { data: { members: uids } });
    onAccepted?.();
    await this.#syncMembersAfter('removeSubscribers', group);
  }

  async managerAdd(group: ChannelRef, uids: string[]): Promise<unknown> {
    // The manager endpoints take the bare list of uids, while members and blacklist wrap it in an
    // object.
    return this.#api.post(`${groupPath(group)}/managers`, uids);
  }

  async managerRemove(group: ChannelRef, uids: string[]): Promise<unknown> {
    return this.#api.delete(`${groupPath(group)}/managers`, { data: uids });
  }

  async blacklistAdd(group: ChannelRef, uids: string[]): Promise<unknown> {
    return this.#api.post(`${groupPath(group)}/blacklist/add`, { uids });
  }

  async blacklistRemove(group: ChannelRef, uids: string[]): Promise<unknown> {
    return this.#api.post(`${groupPath(group)}/blacklist/remove`, { uids });
  }

  async setBotAdmin(group: ChannelRef, uid: string): Promise<unknown> {
    return this.#api.put(apiPath`groups/${group.channelID}/bot_admin/${uid}`);
  }

  async removeBotAdmin(group: ChannelRef, uid: string): Promise<unknown> {
    return this.#api.delete(apiPath`groups/${group.channelID}/bot_admin/${uid}`);
  }

  // Any conversation

  async updateSetting(settings: JsonObject, channel: ChannelRef): Promise<unknown> {
    const owner = settingsOwnerPath(channel);
    // Resolves to undefined where the channel has no settings path. For a muted thread the path is
    // that of the thread, not of its group.
    return owner && this.#api.put(`${owner}/setting`, settings);
  }

  async conversationExtraUpdate(
    extra: Omit<ConversationExtra, 'version'>,
    options?: PostOptions,
  ): Promise<{ version?: number } | undefined> {
    const { channelID, channelType } = extra.channel;
    // A missing draft goes out as an empty text, so `draft` is always in the body, unlike the
    // other fields.
    const body = {
      browse_to: extra.browseTo,
      keep_message_seq: extra.keepMessageSeq,
      keep_offset_y: extra.keepOffsetY,
      draft: extra.draft || '',
    };
    return this.#api.post(apiPath`conversations/${channelID}/${channelType}/extra`, body, options);
  }

  async channelFiles(channelID: string, channelType: number, query: FileQuery = {}): Promise<FilePage> {
    // Zero and empty query values are dropped, which leaves the choice to the service.
    const reply = await this.#api.post<Partial<FilePage> | undefined>('message/channel/files', {
      ...channelFields({ channelID, channelType }),
      category: query.category || undefined,
      keyword: query.keyword || undefined,
      page: query.page || undefined,
      limit: query.limit || undefined,
    });
    // Each field falls back on its own, so a partial or missing reply still gives a complete page.
    return {
      total: reply?.total ?? 0,
      page: reply?.page ?? 1,
      limit: reply?.limit ?? 20,
      has_more: reply?.has_more ?? false,
      files: listOf(reply?.files),
    };
  }

  // Threads

  async threadList(groupNo: string, query?: Query): Promise<ThreadRecord[]> {
    type Reply = ServerThread[] | { list?: ServerThread[] } | undefined;
    const reply = await this.#api.get<Reply>(apiPath`groups/${groupNo}/threads`, { param: query });
    // The service may answer with a bare list or with an object holding `list`; both end up as the
    // same records.
    return listOf(Array.isArray(reply) ? reply : reply?.list).map((thread) => toThread(thread, groupNo));
  }

  async threadCreate(
    groupNo: string,
    name: string,
    sourceMessageId?: string,
    sourceMessagePayload?: unknown,
  ): Promise<ThreadRecord> {
    const body = {
      name,
      source_message_id: sourceMessageId ? asJsonNumber(sourceMessageId) : undefined,
      source_message_payload: sourceMessagePayload,
    };
    // The raw reply may name the thread by its channel id alone. `toThread` supplies the short id,
    // so the code below must read the converted record.
    const thread = toThread(await this.#api.post(apiPath`groups/${groupNo}/threads`, body), groupNo);
    const { short_id: shortId, channel_id: threadChannelId } = thread;
    const channel = new Channel(threadChannelId, CHANNEL_TYPE_THREAD);
    // The cache is filled before the event goes out, so a listener that opens the thread at once
    // finds its name.
    setImChannelInfoCache(this.#scope.im, threadToChannelInfo(thread, channel));
    this.#scope.bus.emit('vz:thread-created', { groupNo, shortId, threadChannelId, thread });
    return thread;
  }

  async threadGet(groupNo: string, shortId: string): Promise<ThreadRecord> {
    return toThread(await this.#api.get(threadPath(groupNo, shortId)), groupNo);
  }

  async threadUpdate(groupNo: string, shortId: string, fields: JsonObject): Promise<unknown> {
    // Sends the given fields and leaves the cached channel info alone, unlike creation and
    // deletion.
    return this.#api.put(threadPath(groupNo, shortId), fields);
  }

  async threadArchive(groupNo: string, shortId: string): Promise<unknown> {
    return this.#api.post(`${threadPath(groupNo, shortId)}/archive`);
  }

  async threadUnarchive(groupNo: string, shortId: string): Promise<unknown> {
    return this.#api.post(`${threadPath(groupNo, shortId)}/unarchive`);
  }

  async threadDelete(groupNo: string, shortId: string): Promise<void> {
    // Must succeed before anything local is removed. If it fails, the thread keeps its cached info
    // and its conversation, and no event is sent.
    await this.#api.delete(threadPath(groupNo, shortId));
    const { im, bus } = this.#scope;
    // There is no record to take the channel id from, so it is rebuilt from its two parts, and has
    // to equal the id the thread was cached under.
    const channel = new Channel(buildThreadChannelId(groupNo, shortId), CHANNEL_TYPE_THREAD);
    deleteImChannelInfo(im, channel);
    im.conversationManager.removeConversation(channel);
    // Sent last, so that listeners find the info and the conversation already gone.
    bus.emit('vz:thread-deleted', { groupNo, shortId, threadChannelId: channel.channelID });
  }

  async threadJoin(shortId: string): Promise<unknown> {
    return this.#api.post(apiPath`threads/${shortId}/join`);
  }

  async threadLeave(shortId: string): Promise<unknown> {
    return this.#api.post(apiPath`threads/${shortId}/leave`);
  }

  async threadMembers(shortId: string, query?: Query): Promise<Subscriber[]> {
    const members = await this.#api.get<ServerMember[]>(apiPath`threads/${shortId}/members`, { param: query });
    // Thread members have a converter of their own, while group members go through `toSubscriber`.
    return listOf(members).map((member) => toThreadMember(member, userAvatarIn(this.#scope)));
  }

  async getThreadMd(groupNo: string, shortId: string): Promise<Note> {
    return this.#api.get(`${threadPath(groupNo, shortId)}/md`);
  }

  async updateThreadMd(groupNo: string, shortId: string, content: string): Promise<Note> {
    return this.#api.put(`${threadPath(groupNo, shortId)}/md`, { content });
  }

  async deleteThreadMd(groupNo: string, shortId: string): Promise<unknown> {
    return this.#api.delete(`${threadPath(groupNo, shortId)}/md`);
  }

  // Incoming webhooks

  incomingWebhooks(group: ChannelRef, shortId?: string) {
    // In the webhook calls a `shortId` picks the thread's webhooks inside the group: "launch" with
    // "t1" leads to `groups/launch/threads/t1/incoming-webhooks`, and without it to the group's
    // own.
    return this.#webhooks.list(group.channelID, shortId);
  }

  createIncomingWebhook(group: ChannelRef, fields: WebhookUpsertReq, shortId?: string) {
    return this.#webhooks.create(group.channelID, fields, shortId);
  }

  updateIncomingWebhook(group: ChannelRef, webhookId: string, fields: WebhookUpsertReq, shortId?: string) {
    return this.#webhooks.update(group.channelID, webhookId, fields, shortId);
  }

  deleteIncomingWebhook(group: ChannelRef, webhookId: string, shortId?: string) {
    return this.#webhooks.delete(group.channelID, webhookId, shortId);
  }

  regenerateIncomingWebhook(group: ChannelRef, webhookId: string, shortId?: string) {
    return this.#webhooks.regenerate(group.channelID, webhookId, shortId);
  }

  testIncomingWebhook(group: ChannelRef, webhookId: string, shortId?: string) {
    return this.#webhooks.test(group.channelID, webhookId, shortId);
  }

  /** The change itself has succeeded, whatever becomes of the list. */
  async #syncMembersAfter(operation: string, group: Channel): Promise<void> {
    try {
      // The `await` is needed here: without it a rejection would pass by the `catch` and reach the
      // caller as if the change had failed.
      await syncImChannelSubscribers(this.#scope.im, group);
    } catch (failure) {
      // The cached list stays as the failed sync left it; the warning names the operation that
      // asked for it.
      console.warn(`[${operation}] syncSubscribes failed`, failure);
    }
  }
}
