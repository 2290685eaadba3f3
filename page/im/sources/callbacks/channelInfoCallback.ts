/*
 * Builds the callback that fetches a channel's information: threads take one route, people and
 * groups another, and webhook senders none. A shared request function wraps both routes and
 * handles concurrent calls, repeats and outdated contexts. The fetchers therefore return
 * information or throw, and the kind of failure decides whether another try follows. They store
 * nothing themselves and read what is known already through the operations they are given.
 */
import { apiPath } from '@/framework/rest/apiPath';
import { CHANNEL_TYPE_PERSON, CHANNEL_TYPE_THREAD, parseThreadChannelId } from '@/imClient/channelIds';
import type { Clock } from '@/imClient/clock';
import type { ImProvider } from '@/imClient/config';
import { Channel, type ChannelInfo, type Subscriber } from '@/imClient/records';
import { isIncomingWebhookSender } from '../../channels/incomingWebhook';
import { isRetryable } from '../../services/insist';
import type { ThreadRecord } from '../sourceRecords';
import { type ServerChannel, serverChannelToInfo, threadToChannelInfo } from './channelInfoRecords';
import { createChannelInfoRequest, InvalidChannelInfoError } from './channelInfoRequest';

interface Operations {
  getChannel(path: string): Promise<ServerChannel | undefined>;
  threadGet(groupNo: string, shortId: string): Promise<ThreadRecord>;
  extractUID(channelId: string): string;
  getSubscribeCacheMap(): Map<string, Subscriber[]>;
  getCachedChannelInfo(channel: Channel): ChannelInfo | undefined;
  captureContext?: () => () => boolean;
  warn?: (text: string) => void;
  clock?: Clock;
}

export function createChannelInfoCallback(operations: Operations): ImProvider['channelInfoCallback'] {
  // Without a context to watch, no answer ever counts as outdated.
  const { captureContext = () => () => true, clock } = operations;
  const request = createChannelInfoRequest(
    (channel) => (channel.channelType === CHANNEL_TYPE_THREAD ? fetchThread : fetchChannel)(channel, operations),
    captureContext,
    clock,
  );
  // The check comes before the shared request, so a webhook sender leaves no trace in its
  // bookkeeping.
  return async (channel, insist) => (isIncomingWebhookSender(channel.channelID) ? undefined : request(channel, insist));
}

/**
 * A refused thread is named by its id, unless more is known already, and so isn't asked for again. A passing failure
 * must not end like that: in the cache, an archived or muted thread would then count as neither.
 */
async function fetchThread(channel: Channel, operations: Operations): Promise<ChannelInfo> {
  const stub = { channel, title: channel.channelID, orgData: {} };
  const id = parseThreadChannelId(channel.channelID);
  // An id such as `no-separator` names no group to ask, so the stub is returned without a request.
  if (!id) return stub;
  try {
    return threadToChannelInfo(await operations.threadGet(id.groupNo, id.shortId), channel);
  } catch (failure) {
    if (isRetryable(failure)) throw failure;
    (operations.warn ?? console.warn)(`thread info not found: ${channel.channelID}`);
    // What is cached comes first, so a refusal doesn't replace a known title with the bare id.
    return operations.getCachedChannelInfo(channel) ?? stub;
  }
}

async function fetchChannel({ channelID, channelType }: Channel, operations: Operations): Promise<ChannelInfo> {
  // For a person the path holds the uid without its space prefix: `bo` with type 1 gives
  // `channels/bo/1`.
  const reply = await operations.getChannel(apiPath`channels/${operations.extractUID(channelID)}/${channelType}`);
  // A reply without an id, or of another type than asked for, is an error and never reaches the
  // cache as this channel's information.
  if (!reply?.channel?.channel_id || reply.channel.channel_type !== channelType) {
    throw new InvalidChannelInfoError('Channel info response has no valid channel');
  }
  const info = serverChannelToInfo(reply, new Channel(reply.channel.channel_id, channelType));
  // Only a missing value leaves the question open. A 0 is an answer, and no lookup may overrule
  // it.
  const leavesRobotOpen = reply.robot == null && channelType === CHANNEL_TYPE_PERSON;
  // A function, so that the member lists are searched only when the reply leaves the question
  // open.
  const isKnownRobot = () =>
    operations.getCachedChannelInfo(info.channel)?.orgData.robot === 1 ||
    isRobotMember(channelID, operations.getSubscribeCacheMap());
  if (leavesRobotOpen && isKnownRobot()) info.orgData.robot = 1;
  return info;
}

/**
 * Searches the lists of all the cached channels, as any group that the person belongs to may carry
 * the mark, and stops at the first match.
 */
function isRobotMember(uid: string, memberLists: Map<string, Subscriber[]>): boolean {
  return [...memberLists.values()].some((members) =>
    members.some((member) => member.uid === uid && member.orgData?.robot === 1),
  );
}
