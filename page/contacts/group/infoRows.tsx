// The section about the group itself: its profile, the ways to manage it, and the user's private remark.

import { QrCode } from 'lucide-react';
import { CutText } from '@/framework/controls/CutText';
import { beginDeed, succeeds } from '@/framework/controls/deed';
import { Tag } from '@/framework/controls/Tag';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { lateView } from '@/framework/late/lateView';
import type { Row } from '@/framework/registry/sectionManager';
import { I18nText } from '@/framework/text/I18nProvider';
import { t } from '@/framework/text/i18n';
import { GroupRole } from '@/im/model/roles';
import { isGroupDisbanded } from '@/imClient/cache/groupDisband';
import { CHANNEL_TYPE_GROUP } from '@/imClient/channelIds';
import { textOf } from '@/imClient/contents';
import type { ChannelSettingRouteData, SettingsRoute } from '../channelSettings/routeData';
import { ChannelSettingInlineEditRow } from '../channelSettings/rows/InlineEditRow';
import { ChannelSettingIconRow, row } from '../channelSettings/rows/settingRows';
import { GroupAvatarSettingRow } from '../groupAvatar/GroupAvatarSettingRow';
import { remarkChannelSetting, trackedChannel, updateChannelSettingField } from '../operations/settingOperations';
import { groupMdRow, webhookRows } from './pageRows';
import { pushTransferPage } from './transferOwner';

const MAX_LENGTH = { name: 50, notice: 400, remark: 15 };
const AVATAR_SIZE = 24;

/**
 * Both pages sit behind a dynamic `import` in a function, so their code isn't loaded together with
 * the rows but when `lateView` asks for it.
 */
const ChannelQRCode = lateView(() => import('./ChannelQRCode').then((code) => code.ChannelQRCode));
const GroupManagement = lateView(() => import('./GroupManagement').then((code) => code.GroupManagement));

/**
 * False as well while `subscriberOfMe` is missing, so what belongs to the owner stays hidden until
 * the membership is known.
 */
const isOwner = ({ subscriberOfMe }: ChannelSettingRouteData) => subscriberOfMe?.role === GroupRole.owner;
/**
 * Gives the saves of this section one failure text and passes on which field it was. The request
 * is already running when it gets here, as `save` is a promise and not a function.
 */
const reported = (save: Promise<unknown>, field: string) =>
  succeeds(save, 'base.module.channelSettings.saveFailedRetry', field);

/**
 * Builds the rows from one snapshot of `data`: the role, the texts and the values are read now. It
 * has to run again when the channel info, the membership or the language changes. Channels of
 * another type get no rows from here.
 */
export function groupInfoRows(data: ChannelSettingRouteData, route: SettingsRoute): Row[] {
  if (data.channel.channelType !== CHANNEL_TYPE_GROUP) return [];
  // The remark is the user's own, so it can still be edited once the group is disbanded. All rows
  // that change the group or lead to its pages are left out.
  if (isGroupDisbanded(data.channelInfo)) return [remarkRow(data)];
  return [
    nameRow(data),
    avatarRow(data),
    qrCodeRow(data, route),
    noticeRow(data),
    ...managementRows(data, route),
    remarkRow(data),
  ];
}

/** Anybody may try; whose change counts is for the service to say. */
function nameRow({ channel, channelInfo }: ChannelSettingRouteData): Row {
  // Falls back to an empty name, so the row can be drawn before the channel info is there.
  const name = channelInfo?.title ?? '';
  // For display only. The row's `value` stays the plain name, so the tag can't get into the text
  // that is edited and saved. It is used when `is_external_group` is exactly the number 1.
  const tagged = (
    <span className="vz-setting-row__tagged">
      <CutText>{name}</CutText>
      <Tag tone="info">{t('base.module.channelSettings.externalGroup')}</Tag>
    </span>
  );
  return row('name', ChannelSettingInlineEditRow, {
    channel,
    title: t('base.module.channelSettings.groupName'),
    value: name,
    displayValue: channelInfo?.orgData.is_external_group === 1 ? tagged : name,
    placeholder: t('base.module.channelSettings.groupNamePlaceholder'),
    maxCount: MAX_LENGTH.name,
    trackEvent: 'group_name_edit_opened',
    trackProps: trackedChannel(channel),
    onSave: (text) => reported(updateChannelSettingField(channel, 'name', text), 'name'),
  });
}

/**
 * Two permissions go along. `canEdit` follows `isManagerOrCreatorOfMe`, while clearing an uploaded
 * picture needs the owner's role, so a manager can have the first without the second.
 */
function avatarRow(data: ChannelSettingRouteData): Row {
  return row('avatar', GroupAvatarSettingRow, {
    channel: data.channel,
    title: t('base.module.channelSettings.groupAvatar'),
    icon: <VZAvatar channel={data.channel} size={AVATAR_SIZE} />,
    canEdit: data.isManagerOrCreatorOfMe,
    canClearUploadedAvatar: isOwner(data),
  });
}

function qrCodeRow({ channel }: ChannelSettingRouteData, route: SettingsRoute): Row {
  const title = t('base.module.channelSettings.groupQrCode');
  // The page's title is an `I18nText` element, translated when it is drawn, whereas the row's
  // title above is a string translated while the rows are built.
  const onClick = () =>
    route.push(<ChannelQRCode channel={channel} />, {
      title: <I18nText k="base.module.channelSettings.groupQrCard" />,
    });
  return row('qrCode', ChannelSettingIconRow, { title, icon: <QrCode size={16} />, onClick }, 'group_qrcode_viewed');
}

/**
 * Unlike the name, the notice may be saved empty. The row is there for every member; `onStartEdit`
 * is what turns away those who may not change it.
 */
function noticeRow({ channel, channelInfo, isManagerOrCreatorOfMe }: ChannelSettingRouteData): Row {
  const title = t('base.module.channelSettings.groupNotice');
  return row('notice', ChannelSettingInlineEditRow, {
    channel,
    title,
    placeholder: title,
    value: textOf(channelInfo?.orgData.notice),
    multiline: true,
    maxCount: MAX_LENGTH.notice,
    allowEmpty: true,
    trackEvent: 'group_announcement_edit_opened',
    trackProps: trackedChannel(channel),
    // Answers whether editing may begin. For anybody who is neither manager nor creator it shows a
    // warning and answers false. No error lies behind that warning, hence the `undefined`.
    onStartEdit() {
      const complain = beginDeed('base.module.channelSettings.groupNoticeOnlyManager');
      if (!isManagerOrCreatorOfMe) complain(undefined, { tone: 'warning' });
      return isManagerOrCreatorOfMe;
    },
    onSave: (text) => reported(updateChannelSettingField(channel, 'notice', text), 'notice'),
  });
}

/**
 * The rows that depend on the user's role, in their fixed order. A manager who isn't the owner
 * gets GROUP.md, the webhooks if a feature supplies them, and the management page, but no
 * transfer. A plain member may still edit GROUP.md if `can_edit_group_md` is truthy.
 */
function managementRows(data: ChannelSettingRouteData, route: SettingsRoute): Row[] {
  const { channel, isManagerOrCreatorOfMe: isManager } = data;
  // The `?? {}` keeps this from throwing while there is no channel info. `has` is undefined then,
  // which `groupMdRow` tells apart from a false value.
  const { has_group_md: has, group_md_version: version, can_edit_group_md } = data.channelInfo?.orgData ?? {};
  const transfer = {
    title: t('base.module.channelSettings.transferOwner'),
    onClick: () => pushTransferPage(data, route),
  };
  const management = {
    title: t('base.module.channelSettings.groupManagement'),
    onClick: () =>
      route.push(<GroupManagement channel={channel} route={route} />, {
        title: <I18nText k="base.module.channelSettings.groupManagement" />,
      }),
  };
  const pushTitle = 'base.module.channelSettings.incomingWebhook';
  // A role that doesn't fit leaves `false` in the place of its row. The filter at the end takes
  // these out, so callers get rows alone.
  return [
    isOwner(data) && row('transfer', ChannelSettingIconRow, transfer, 'group_transfer_dialog_opened'),
    groupMdRow(route, { channel, has, version, canEdit: isManager || Boolean(can_edit_group_md) }, 'group_md_viewed'),
    ...webhookRows(route, pushTitle, { channel, isManager }, 'group_webhook_panel_opened'),
    isManager && row('management', ChannelSettingIconRow, management, 'group_management_page_opened'),
  ].filter((shown) => shown !== false);
}

/**
 * The text for "not set" goes into `displayValue` only. `value` stays empty, so the editor doesn't
 * open with that text as if it were a remark.
 */
function remarkRow({ channel, channelInfo }: ChannelSettingRouteData): Row {
  const remark = textOf(channelInfo?.orgData.remark);
  return row('remark', ChannelSettingInlineEditRow, {
    channel,
    title: t('base.module.channelSettings.remark'),
    value: remark,
    displayValue: remark || t('base.common.notSet'),
    placeholder: t('base.module.channelSettings.remarkPlaceholder'),
    maxCount: MAX_LENGTH.remark,
    allowEmpty: true,
    trackEvent: 'conversation_remark_edit_opened',
    trackProps: trackedChannel(channel),
    onSave: (text) => reported(remarkChannelSetting({ channel, remark: text }), 'remark'),
  });
}
