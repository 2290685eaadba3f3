// The user as a member of a group: the nickname there, and the ways out.

import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { succeeds } from '@/framework/controls/deed';
import { isShutOutOfCurrentImChannel } from '@/framework/im/currentImChannels';
import type { Row } from '@/framework/registry/sectionManager';
import { t } from '@/framework/text/i18n';
import { GroupRole } from '@/im/model/roles';
import { isGroupDisbanded } from '@/imClient/cache/groupDisband';
import { CHANNEL_TYPE_GROUP } from '@/imClient/channelIds';
import { clearChannelSettingMessages, exitChannelSettingGroup } from '../../operations/leave';
import { trackedChannel, updateChannelSettingMyGroupNickname } from '../../operations/settingOperations';
import type { ChannelSettingRouteData } from '../routeData';
import { ChannelSettingInlineEditRow } from '../rows/InlineEditRow';
import { ChannelSettingActionRow, row } from '../rows/settingRows';

const NICKNAME_MAX_LENGTH = 10;

/**
 * Both row builders in this module start with this check, so a person chat, a thread or a
 * disbanded group gets neither nickname nor danger rows.
 */
function isLiveGroup({ channel, channelInfo }: ChannelSettingRouteData): boolean {
  return channel.channelType === CHANNEL_TYPE_GROUP && !isGroupDisbanded(channelInfo);
}

export function nicknameRows(data: ChannelSettingRouteData): Row[] {
  if (!isLiveGroup(data)) return [];
  // A missing member record and a missing remark both become the empty string. The row then shows
  // the "not set" text, while the value to edit stays empty.
  const nickname = data.subscriberOfMe?.remark ?? '';

  async function save(remark: string): Promise<void> {
    // The order matters: if the update rejects, the two steps below are skipped, so the local
    // record keeps its old remark and no refresh is asked for.
    await updateChannelSettingMyGroupNickname(data.channel, remark);
    // This writes into the member record that the route data holds, so rows built again from it
    // after the refresh show the new nickname. Without a record there is nothing to patch, and the
    // refresh still runs.
    if (data.subscriberOfMe) data.subscriberOfMe.remark = remark;
    data.refresh();
  }

  return [
    row('nickname', ChannelSettingInlineEditRow, {
      channel: data.channel,
      title: t('base.module.channelSettings.myGroupNickname'),
      value: nickname,
      displayValue: nickname || t('base.common.notSet'),
      placeholder: t('base.module.channelSettings.myGroupNicknamePlaceholder'),
      maxCount: NICKNAME_MAX_LENGTH,
      allowEmpty: true,
      trackEvent: 'group_nickname_edit_opened',
      trackProps: trackedChannel(data.channel),
      onSave: (remark) => succeeds(save(remark), 'base.module.channelSettings.saveFailedRetry', 'nickname'),
    }),
  ];
}

export function dangerRows(data: ChannelSettingRouteData): Row[] {
  if (!isLiveGroup(data)) return [];
  const clear = { title: t('base.module.channelSettings.clearMessages'), onClick: () => askToClear(data) };
  const leave = { title: t('base.module.channelSettings.deleteAndExit'), onClick: () => askToLeave(data) };
  // No event name is passed here, unlike for the clear row, because `askToLeave` tracks its dialog
  // itself once it has ruled out the owner.
  const leaveRow = row('leave', ChannelSettingActionRow, { ...leave, danger: true });
  // Whoever was removed from the group can still reach this builder, since
  // `registerChannelSettingSections` exempts it from its own check. Such a user is offered only
  // the way out, not the clearing of messages.
  if (isShutOutOfCurrentImChannel(data.channel)) return [leaveRow];
  return [
    row('clear', ChannelSettingActionRow, { ...clear, danger: true }, 'conversation_clear_dialog_opened'),
    leaveRow,
  ];
}

function askToClear({ channel }: ChannelSettingRouteData): void {
  const title = t('base.module.channelSettings.clearMessages');
  ZERuv.shared.baseContext?.showAlert({
    title,
    okText: title,
    okType: 'danger',
    content: t('base.module.channelSettings.clearMessagesConfirm'),
    // Nothing is cleared until the user confirms. A failure is reported under the text key given
    // here.
    onOk: () => succeeds(clearChannelSettingMessages(channel), 'base.groupManagement.operationFailed'),
  });
}

function askToLeave({ channel, subscriberOfMe }: ChannelSettingRouteData): void {
  const host = ZERuv.shared.baseContext;
  // An owner gets a notice without `onOk` and goes no further, so no request to exit can be sent
  // and no leave dialog is tracked for them.
  if (subscriberOfMe?.role === GroupRole.owner) {
    host?.showAlert({
      title: t('base.module.channelSettings.ownerLeaveBlockedTitle'),
      content: t('base.module.channelSettings.ownerLeaveBlockedContent'),
    });
    return;
  }
  Zoz.shared.track('conversation_leave_dialog_opened', trackedChannel(channel));
  const title = t('base.module.channelSettings.deleteAndExit');
  host?.showAlert({
    title,
    okText: title,
    okType: 'danger',
    content: t('base.module.channelSettings.deleteAndExitConfirm'),
    onOk: () => succeeds(exitChannelSettingGroup(channel), 'base.module.channelSettings.deleteAndExitFailed'),
  });
}
