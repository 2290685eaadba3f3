/*
 * Builds the two callbacks that sync conversations and their extras with the service. The
 * conversation sync posts a request, checks that its answer is still wanted, and only then lets
 * `takeOver` convert the records and fill the channel caches through the injected operations. The
 * check has to come before the first write, because `takeOver` does not look again. The extras
 * sync converts its list without such a check.
 */
import { apiPath } from '@/framework/rest/apiPath';
import { CHANNEL_TYPE_GROUP, spaceMapKeyOf } from '@/imClient/channelIds';
import type { SpaceMembership, SyncedConversations } from '@/imClient/config';
import { isJsonObject } from '@/imClient/frames';
import { Channel, type ChannelInfo, type ConversationExtra, type ImConversation } from '@/imClient/records';
import type { ServerConversation, ServerConversationExtra, ServerGroup, ServerUser } from '../../convert/serverRecords';
import { listOf } from '../sourceRecords';

interface ConversationSyncResponse {
  conversations: ServerConversation[];
  users?: ServerUser[];
  groups?: ServerGroup[];
  space_memberships?: SpaceMembership[];
  space_unreads?: Record<string, number>;
}

interface SyncOperations {
  postConversationSync(path: string, body: unknown): Promise<ConversationSyncResponse | undefined>;
  getCurrentSpaceId(): string;
  /**
   * The returned function tells whether the context at the time of the capture still holds, so it
   * must be taken before the request goes out.
   */
  captureContext(): () => boolean;
  setChannelSpace(key: string, spaceId: string): void;
  setChannelMySourceSpace(key: string, spaceId: string): void;
  toConversation(json: ServerConversation): ImConversation;
  toUserChannelInfo(json: ServerUser): ChannelInfo;
  toGroupChannelInfo(json: ServerGroup): ChannelInfo;
  setChannelInfoForCache(info: ChannelInfo): void;
}

const SYNC_BODY = { msg_count: 1, recent_filter: true, include_space_unreads: true };

/** Only the newest call may touch the caches, and only while its caller, account and space are still there. */
export function createSyncConversationsCallback(operations: SyncOperations) {
  // Shared by the calls of one callback. If call 1 is answered after call 2 has begun, 1 no longer
  // equals 2 and call 1 rejects.
  let newestCall = 0;

  return async (filter?: { canCommit?: () => boolean }): Promise<SyncedConversations> => {
    const call = ++newestCall;
    const isCurrent = operations.captureContext();
    const spaceId = operations.getCurrentSpaceId();
    const path = spaceId ? apiPath`conversation/sync?space_id=${spaceId}` : 'conversation/sync';
    const reply = await operations.postConversationSync(path, SYNC_BODY);

    // Only an explicit false from `canCommit` stops the call; a missing filter or function counts
    // as consent.
    const stillWanted = call === newestCall && isCurrent() && filter?.canCommit?.() !== false;
    if (!stillWanted || spaceId !== operations.getCurrentSpaceId()) throw new Error('Conversation sync superseded');
    // No reply at all gives an empty result and writes nothing, whereas a reply without a
    // conversation list is an error.
    return reply ? takeOver(reply, operations) : [];
  };
}

function takeOver(reply: ConversationSyncResponse, operations: SyncOperations): SyncedConversations {
  // Read as an empty list, it would empty the user's sidebar.
  if (!Array.isArray(reply.conversations)) throw new Error('Conversation sync response has no conversations');

  // The result is an array that also carries `spaceMemberships` and `spaceUnreads` as properties,
  // so copying it with `map` or a spread would lose them.
  const conversations: SyncedConversations = reply.conversations.map((json) => {
    const conversation = operations.toConversation(json);
    const key = spaceMapKeyOf(conversation.channel);
    // The space maps are filled while the conversations are converted. An absent or empty id
    // leaves the entry as it was.
    if (json.space_id) operations.setChannelSpace(key, json.space_id);
    if (json.my_source_space_id) operations.setChannelMySourceSpace(key, json.my_source_space_id);
    return conversation;
  });
  for (const user of listOf(reply.users)) operations.setChannelInfoForCache(operations.toUserChannelInfo(user));
  for (const group of listOf(reply.groups)) operations.setChannelInfoForCache(operations.toGroupChannelInfo(group));
  if (Array.isArray(reply.space_memberships)) conversations.spaceMemberships = reply.space_memberships;
  // Also of groups whose chat is hidden, and comes back with a message. A guest may have become a member since.
  for (const { channel_id: channelID, my_source_space_id: spaceId } of conversations.spaceMemberships ?? []) {
    const key = spaceMapKeyOf({ channelID, channelType: CHANNEL_TYPE_GROUP });
    // This runs after the conversations were mapped, so where both name a source space for a
    // group, the membership wins. Here only undefined is skipped.
    if (spaceId !== undefined) operations.setChannelMySourceSpace(key, spaceId);
  }
  if (isJsonObject(reply.space_unreads)) conversations.spaceUnreads = reply.space_unreads;
  return conversations;
}

type ExtraEntry = ServerConversationExtra & Pick<ServerConversation, 'channel_id' | 'channel_type'>;

export function createSyncConversationExtrasCallback(operations: {
  postConversationExtrasSync(path: string, body: unknown): Promise<ExtraEntry[] | undefined>;
  toConversationExtra(channel: Channel, json: ServerConversationExtra): ConversationExtra;
}) {
  return async (version: number): Promise<ConversationExtra[]> => {
    const entries = await operations.postConversationExtrasSync('conversation/extra/sync', { version });
    // An entry names its channel by id and type, and the converter wants a `Channel`, so one is
    // built for each entry.
    return listOf(entries).map((entry) =>
      operations.toConversationExtra(new Channel(entry.channel_id, entry.channel_type), entry),
    );
  };
}
