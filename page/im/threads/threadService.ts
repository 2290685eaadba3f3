/*
 * Creates threads through the page's data source and reports new ones to analytics. Creation by
 * name reports by itself, while creation from a message only returns the record and leaves the
 * report out. The report carries a rough length in place of the title.
 */
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { parseThreadChannelId, stripSpacePrefix } from '@/imClient/channelIds';
import type { MessageKind } from '../message/messageKind';
import type { ThreadRecord } from '../sources/sourceRecords';

const SHORT_TITLE = 10;
const MEDIUM_TITLE = 30;

interface ThreadFromMessage {
  groupNo: string;
  name: string;
  sourceMessageId: string;
  sourceMessagePayload?: unknown;
}

interface CreationDetails {
  title?: string;
  channelId?: string;
  fromMsgType?: MessageKind;
  isAiMsg?: boolean;
}

/** The data source announces the new thread with "vz:thread-created". A failure is the caller's to show. */
export async function createThreadByNameAndNotify(
  groupNo: string,
  name: string,
  sourceMessageId?: string,
): Promise<ThreadRecord> {
  const thread = await ZERuv.dataSource.channelDataSource.threadCreate(groupNo, name, sourceMessageId);
  // Reached only when the request has succeeded, so a failed creation isn't counted.
  trackSubchannelCreated(thread, 'channel_toolbar', { title: name, channelId: groupNo });
  return thread;
}

export function createThreadFromMessage(request: ThreadFromMessage): Promise<ThreadRecord> {
  const { groupNo, name, sourceMessageId, sourceMessagePayload } = request;
  return ZERuv.dataSource.channelDataSource.threadCreate(groupNo, name, sourceMessageId, sourceMessagePayload);
}

export function trackSubchannelCreated(
  thread: Partial<Pick<ThreadRecord, 'short_id' | 'channel_id'>> | undefined,
  source: 'channel_toolbar' | 'message_right_click',
  { title = '', channelId, fromMsgType, isAiMsg }: CreationDetails,
): void {
  const { short_id, channel_id = '' } = thread ?? {};
  // Falls back from the short ID to the one within the channel ID, then to the whole channel ID.
  // If that leaves an empty string, nothing is reported.
  const id = short_id ?? parseThreadChannelId(channel_id)?.shortId ?? channel_id;
  if (!id) return;
  Zoz.shared.track('subchannel_created', {
    subchannel_id: id,
    source,
    title_len_bucket: lengthBucketOf(title),
    channel_id: channelId && stripSpacePrefix(channelId),
    from_msg_type: fromMsgType,
    is_ai_msg: isAiMsg,
  });
}

/**
 * The limits belong to the lower bucket: 10 is short, 11 and 30 are medium, 31 is long. Length
 * counts UTF-16 units, so an emoji may count as two or more.
 */
function lengthBucketOf({ length }: string): string {
  if (length === 0) return 'empty';
  if (length <= SHORT_TITLE) return 'short';
  return length <= MEDIUM_TITLE ? 'medium' : 'long';
}
