// The switches that concern only the user: mute, pin, save, and the persona.
import { succeeds } from '@/framework/controls/deed';
import { isEffectivelyMuted } from '@/framework/im/channelMute';
import { getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { type Row, SectionRecord } from '@/framework/registry/sectionManager';
import { type TextKey, t } from '@/framework/text/i18n';
import { threadStatusOf } from '@/im/model/quietChannels';
import { ThreadStatus } from '@/im/model/threads';
import { isGroupDisbanded } from '@/imClient/cache/groupDisband';
import {
  CHANNEL_TYPE_CUSTOMER_SERVICE,
  CHANNEL_TYPE_GROUP,
  CHANNEL_TYPE_THREAD,
  type ChannelRef,
  channelKeyOf,
  owningGroupOf,
} from '@/imClient/channelIds';
import { muteChannelSetting, saveChannelSetting, topChannelSetting } from '../../operations/settingOperations';
import type { PersonaReplyVM } from '../PersonaReplyVM';
import type { ChannelSettingRouteData } from '../routeData';
import { ChannelSettingInfoRow, ChannelSettingToggleRow, row } from '../rows/settingRows';

/**
 * Runs a change through `succeeds` with one failure text for all the switches. The third argument
 * names the setting and the channel, such as "pin" followed by a space and the channel's key.
 */
const reported = (change: Promise<unknown>, setting: string, channel: ChannelRef) =>
  succeeds(change, 'base.channelSetting.toggleFailed', `${setting} ${channelKeyOf(channel)}`);

export function preferenceRows(data: ChannelSettingRouteData): Row[] {
  const { channel, channelInfo: info } = data;
  // Customer service chats have no preferences. Threads leave on the next line, because their mute
  // depends on the parent group, so the code below deals with the remaining channel types.
  if (channel.channelType === CHANNEL_TYPE_CUSTOMER_SERVICE) return [];
  if (channel.channelType === CHANNEL_TYPE_THREAD) return threadMuteRows(data);

  // `on` is loosely typed because the info may be absent. `Boolean` then turns undefined into a
  // switch that is off. The key serves both as the row's id and as the name in a failure report.
  const toggle = (settingKey: string, title: TextKey, on: unknown, change: (on: boolean) => Promise<unknown>) =>
    row(settingKey, ChannelSettingToggleRow, {
      settingKey,
      title: t(title),
      checked: Boolean(on),
      onChange: (checked) => reported(change(checked), settingKey, channel),
    });
  const isGroup = channel.channelType === CHANNEL_TYPE_GROUP;
  // Conditions that don't hold leave `false` in the list, and the filter at the end drops it. A
  // live group gets mute, pin and save, a disbanded group only pin and save, and a chat that is no
  // group mute and pin.
  return [
    !(isGroup && isGroupDisbanded(info)) &&
      toggle('mute', 'base.module.channelSettings.mute', info?.mute, (mute) => muteChannelSetting({ channel, mute })),
    toggle('pin', 'base.module.channelSettings.pin', info?.top, (top) => topChannelSetting({ channel, top })),
    isGroup &&
      toggle('save', 'base.module.channelSettings.saveToContacts', info?.orgData.save === 1, (save) =>
        saveChannelSetting({ channel, save }),
      ),
  ].filter((shown) => shown !== false);
}

/** A thread has a switch of its own only while its group is known not to be muted. */
function threadMuteRows({ channel, channelInfo }: ChannelSettingRouteData): Row[] {
  const group = owningGroupOf(channel);
  const parentChannelInfo = group && getCurrentImChannelInfo(group);
  // No mute row appears when the thread's id leads to no group, when the thread isn't active, or
  // when its group is disbanded.
  if (!group || threadStatusOf(channelInfo) !== ThreadStatus.Active || isGroupDisbanded(parentChannelInfo)) return [];

  const title = t('base.module.channelSettings.mute');
  const note = (text: TextKey) => [row('mute', ChannelSettingInfoRow, { title, value: t(text), multiline: true })];
  // Empty `orgData` is taken to mean that the group's info isn't there yet. This comes before the
  // mute check, since a missing `mute` would otherwise read as "not muted" and bring up the
  // switch.
  if (Object.keys(parentChannelInfo?.orgData ?? {}).length === 0)
    return note('base.module.thread.muteParentUnavailable');
  // While the group is muted, the thread shows a note in place of a switch. The row id stays
  // 'mute' in either case.
  if (parentChannelInfo?.mute) return note('base.module.thread.muteInheritedOn');
  return [
    row('mute', ChannelSettingToggleRow, {
      title,
      subTitle: t('base.module.thread.muteInheritHint'),
      checked: isEffectivelyMuted({ isThread: true, channelInfo, parentChannelInfo }),
      // Only the thread's own channel is changed. The group's info is read for display and left as
      // it is.
      onChange: (mute) => reported(muteChannelSetting({ channel, mute }), 'mute', channel),
    }),
  ];
}

export function buildPersonaSection(persona: PersonaReplyVM): SectionRecord {
  // State and change handler both come from the persona view model, so this switch bypasses
  // `reported` and the channel operations used above.
  const toggle = row('persona', ChannelSettingToggleRow, {
    title: t('base.channelSetting.personaReplyTitle'),
    checked: persona.isOn,
    onChange: persona.toggleOboScope,
  });
  // Unlike the other builders here, this one returns a finished section, because the subtitle
  // belongs to the section and not to a row.
  return new SectionRecord({ key: 'persona', rows: [toggle], subtitle: t('base.channelSetting.personaReplySubtitle') });
}
