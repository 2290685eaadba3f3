/** A message from a member of another space says who its sender is in terms of spaces. */
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { getImChannelInfo } from '@/imClient/cache/channelInfo';
import { getImChannelSubscribers } from '@/imClient/cache/subscribers';
import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_PERSON, type ChannelRef } from '@/imClient/channelIds';
import type { ContentRegistry } from '@/imClient/contentRegistry';
import { senderSpaceFieldsOf, textOf } from '@/imClient/contents';
import type { SenderSpaceFields } from '@/imClient/frames';
import type { OrgData } from '@/imClient/records';

/** A message record, or anything else with a sender, such as an entry of a merged forward. */
type SenderRecord = SenderSpaceFields & { fromUID?: string; channel?: ChannelRef };

/** The JSON of a message, under the service's names or the client's. */
type SenderJson = Partial<
  Record<
    keyof SenderSpaceFields | 'fromUID' | 'from_uid' | 'channelID' | 'channel_id' | 'channelType' | 'channel_type',
    unknown
  >
>;

interface HomeSpaceNeeds {
  needId: boolean;
  needName: boolean;
}

/** Copies the fields that the JSON has. */
function applyMsgLevelExternalFields(record: SenderSpaceFields | undefined, json: SenderJson | undefined): void {
  if (record && json) Object.assign(record, senderSpaceFieldsOf(json));
}

function needsHomeSpaceFields(record: SenderSpaceFields): HomeSpaceNeeds {
  return { needId: !record.from_home_space_id, needName: !record.from_home_space_name };
}

function fillHomeSpaceFromOrg(record: SenderSpaceFields, org: OrgData | undefined, needs: HomeSpaceNeeds): void {
  const id = textOf(org?.home_space_id);
  const name = textOf(org?.home_space_name);
  if (needs.needId && id) record.from_home_space_id = id;
  if (needs.needName && name) record.from_home_space_name = name;
}

function resolveGroupChannel(record: SenderRecord, json: SenderJson | undefined): ChannelRef | undefined {
  if (record.channel?.channelType === CHANNEL_TYPE_GROUP && record.channel.channelID) return record.channel;
  const channelID = textOf(json?.channelID ?? json?.channel_id);
  const isGroup = (json?.channelType ?? json?.channel_type) === CHANNEL_TYPE_GROUP;
  return isGroup && channelID ? { channelID, channelType: CHANNEL_TYPE_GROUP } : undefined;
}

/** What the message doesn't say of the home space comes from the sender's member record, else from the person's. */
export function applyMsgLevelExternalFieldsWithFallback(
  record: SenderRecord | undefined,
  json?: SenderJson,
  im = currentImRuntime(),
): void {
  if (!record) return;
  applyMsgLevelExternalFields(record, json);
  const needs = needsHomeSpaceFields(record);
  const uid = record.fromUID || textOf(json?.fromUID) || textOf(json?.from_uid);
  if (!uid || !(needs.needId || needs.needName)) return;

  const group = resolveGroupChannel(record, json);
  const member = group && getImChannelSubscribers(im, group).find((subscriber) => subscriber.uid === uid);
  fillHomeSpaceFromOrg(record, member?.orgData, needs);
  const person = getImChannelInfo(im, { channelID: uid, channelType: CHANNEL_TYPE_PERSON });
  fillHomeSpaceFromOrg(record, person?.orgData, needsHomeSpaceFields(record));
}

const patched = new WeakSet<ContentRegistry>();

/** Makes quoted replies keep their sender space fields. A second call does nothing. */
export function patchSdkDecodeForExternalFields({ contents } = currentImRuntime()): void {
  if (patched.has(contents)) return;
  patched.add(contents);
  const { decodeReply } = contents;
  contents.decodeReply = (json) => {
    const reply = decodeReply(json);
    applyMsgLevelExternalFields(reply, json);
    return reply;
  };
}
