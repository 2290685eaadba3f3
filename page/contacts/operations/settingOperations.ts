// What a user changes about a conversation. Each operation rejects with the failure of its first failing step.
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { fetchCurrentImChannelInfo, syncCurrentImChannelSubscribers } from '@/framework/im/currentImChannels';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { captureCurrentImConversationSyncContext } from '@/im/model/syncContext';
import { PinnedService } from '@/im/sidebar/pins';
import {
  CHANNEL_TYPE_PERSON,
  CHANNEL_TYPE_THREAD,
  type ChannelRef,
  owningGroupOf,
  stripSpacePrefix,
} from '@/imClient/channelIds';
import { ConnectStatus } from '@/imClient/connectManager';
import { getImConnectStatus } from '@/imClient/connectStatusListener';
import type { JsonObject } from '@/imClient/frames';
import type { Channel } from '@/imClient/records';
import { saveMute } from './muteSave';
import { patchSavedChannelInfo, type SavedFields } from './savedChannelInfo';

interface ChannelSettingRuntime {
  updateChannelSetting(settings: JsonObject, channel: Channel): Promise<unknown>;
  setPinnedChannel(channel: Channel, pinned: boolean): Promise<unknown>;
}

const defaultRuntime: ChannelSettingRuntime = {
  updateChannelSetting: (settings, channel) => ZERuv.dataSource.channelDataSource.updateSetting(settings, channel),
  setPinnedChannel: (channel, pinned) => (pinned ? PinnedService.add(channel) : PinnedService.remove(channel)),
};

type Change<Fields> = Fields & { channel: Channel; runtime?: ChannelSettingRuntime };

/** The cached information shows the new state as soon as it is saved. */
export function muteChannelSetting({ channel, mute, runtime = defaultRuntime }: Change<{ mute: boolean }>) {
  return saveMute(channel, mute, async () => {
    await runtime.updateChannelSetting({ mute: Number(mute) }, channel);
    track('conversation_muted', mute ? 'mute' : 'unmute', channel);
    return channelSettingRequestIssued(channel);
  });
}

/** A thread's pin is the caller's to show. */
export async function topChannelSetting({ channel, top, runtime = defaultRuntime }: Change<{ top: boolean }>) {
  if (channel.channelType === CHANNEL_TYPE_THREAD) await runtime.setPinnedChannel(channel, top);
  else await announced(channel, runtime.updateChannelSetting({ top: Number(top) }, channel), { top });
  track('conversation_pinned', top ? 'pin' : 'unpin', channel);
}

export function saveChannelSetting({ channel, save, runtime = defaultRuntime }: Change<{ save: boolean }>) {
  const setting = { save: Number(save) };
  return announced(channel, runtime.updateChannelSetting(setting, channel), { orgData: setting });
}

export function remarkChannelSetting({ channel, remark, runtime = defaultRuntime }: Change<{ remark: string }>) {
  return announced(channel, runtime.updateChannelSetting({ remark }, channel));
}

export function updateChannelSettingField(channel: Channel, field: 'name' | 'notice', value: string) {
  return announced(channel, ZERuv.dataSource.channelDataSource.updateField(channel, field, value));
}

export function updateChannelSettingMyGroupNickname(channel: Channel, remark: string) {
  return ZERuv.dataSource.channelDataSource.subscriberAttrUpdate(channel, ZERuv.loginInfo.uid, { remark });
}

export async function transferChannelSettingOwner(channel: Channel, uid: string): Promise<void> {
  await ZERuv.dataSource.channelDataSource.channelTransferOwner(channel, uid);
  catchUp(syncCurrentImChannelSubscribers(channel));
  catchUp(fetchCurrentImChannelInfo(channel));
}

export async function updateChannelSettingThreadName(
  channel: Channel,
  { groupNo, shortId }: { groupNo: string; shortId: string },
  name: string,
): Promise<void> {
  const isCurrent = captureCurrentImConversationSyncContext();
  await ZERuv.dataSource.channelDataSource.threadUpdate(groupNo, shortId, { name });
  patchSavedChannelInfo(channel, { title: name, orgData: { displayName: name }, thread: { name } }, isCurrent);
  catchUp(fetchCurrentImChannelInfo(channel));
}

/** Whether the group's bots may answer what doesn't mention them. */
export async function setGroupAllowNoMention(channel: Channel, allow: boolean): Promise<void> {
  const isCurrent = captureCurrentImConversationSyncContext();
  const setting = { allow_no_mention: Number(allow) };
  await ZERuv.dataSource.channelDataSource.updateSetting(setting, channel);
  Zoz.shared.track('group_bot_free_mention_toggled', { ...trackedChannel(channel), enabled: allow });
  patchSavedChannelInfo(channel, { orgData: setting }, isCurrent);
  catchUp(fetchCurrentImChannelInfo(channel));
}

/**
 * A save that shows once the IM server announces it. Without a connection nothing does, so the client asks. A switch
 * can't wait: between its rest and the news it would jump back. So what it shows is given in `switched`.
 */
async function announced(channel: Channel, save: Promise<unknown>, switched?: SavedFields): Promise<void> {
  const isCurrent = captureCurrentImConversationSyncContext();
  await save;
  if (switched) patchSavedChannelInfo(channel, switched, isCurrent);
  const isConnected = getImConnectStatus(currentImRuntime()) === ConnectStatus.connected;
  if (isCurrent() && !isConnected) catchUp(fetchCurrentImChannelInfo(channel));
}

/** The change is saved, whatever becomes of the caches. */
function catchUp(refresh: Promise<unknown>): void {
  refresh.catch((failure) => console.warn('[ChannelSetting] the refresh after a change failed', failure));
}

/** Other kinds of channels, and a thread whose id names no group, have no settings to send. */
function channelSettingRequestIssued(channel: ChannelRef): boolean {
  return channel.channelType === CHANNEL_TYPE_PERSON || owningGroupOf(channel) !== undefined;
}

function track(event: string, action: string, channel: ChannelRef): void {
  if (!channelSettingRequestIssued(channel)) return;
  Zoz.shared.track(event, { action, ...trackedChannel(channel) });
}

/** How usage analytics names a channel. */
export function trackedChannel({ channelID }: ChannelRef) {
  return { channel_id: stripSpacePrefix(channelID) };
}
