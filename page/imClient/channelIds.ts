export const CHANNEL_TYPE_PERSON = 1;
export const CHANNEL_TYPE_GROUP = 2;
export const CHANNEL_TYPE_CUSTOMER_SERVICE = 3;
export const CHANNEL_TYPE_THREAD = 5;

/** What names a channel, whether it is a `Channel` or a plain record. */
export interface ChannelRef {
  readonly channelID: string;
  readonly channelType: number;
}

export function channelKeyOf({ channelID, channelType }: ChannelRef): string {
  return `${channelType}@${channelID}`;
}

/** The key of the application's space maps. It is not interchangeable with the channel key. */
export function spaceMapKeyOf({ channelID, channelType }: ChannelRef): string {
  return `${channelID}_${channelType}`;
}

const ThreadChannelIdSeparator = '____';

export function buildThreadChannelId(groupNo: string, shortId: string): string {
  return `${groupNo}${ThreadChannelIdSeparator}${shortId}`;
}

export function parseThreadChannelId(channelId: string): { groupNo: string; shortId: string } | undefined {
  const [groupNo, shortId, ...more] = channelId.split(ThreadChannelIdSeparator);
  return groupNo === undefined || shortId === undefined || more.length > 0 ? undefined : { groupNo, shortId };
}

/** The group that owns a channel's members and space: the group itself, or the parent of a thread. */
export function owningGroupOf(channel: ChannelRef): ChannelRef | undefined {
  if (channel.channelType === CHANNEL_TYPE_GROUP) return channel;
  const thread = channel.channelType === CHANNEL_TYPE_THREAD ? parseThreadChannelId(channel.channelID) : undefined;
  return thread && { channelID: thread.groupNo, channelType: CHANNEL_TYPE_GROUP };
}

const SPACE_PREFIX_RE = /^s([0-9a-f]{32})_/;

export function hasSpacePrefix(id: string): boolean {
  return SPACE_PREFIX_RE.test(id);
}

export function extractSpaceIdFromPrefix(id: string): string | undefined {
  return SPACE_PREFIX_RE.exec(id)?.[1];
}

export function stripSpacePrefix(id: string): string {
  return id.replace(SPACE_PREFIX_RE, '');
}
