/*
 * Builds the settings rows of a thread: one set that describes it, one that acts on it. Both sets
 * draw on `threadOf`, which works out the parent group from the channel's id and picks the thread
 * record from the channel info, either of which may be missing. The rows shrink accordingly, and
 * further with a disbanded group or a user who was shut out. Renaming, archiving and leaving go
 * through `succeeds`, the last two after a confirmation.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { succeeds } from '@/framework/controls/deed';
import { Tag } from '@/framework/controls/Tag';
import { toast } from '@/framework/controls/toast';
import { vzConfirm } from '@/framework/controls/vzConfirm';
import { getCurrentImChannelInfo, isShutOutOfCurrentImChannel } from '@/framework/im/currentImChannels';
import type { Row } from '@/framework/registry/sectionManager';
import { t } from '@/framework/text/i18n';
import { THREAD_NAME_MAX_LENGTH, ThreadStatus } from '@/im/model/threads';
import type { ThreadRecord } from '@/im/sources/sourceRecords';
import {
  type ArchiveAction,
  archiveQuestion,
  deriveArchiveAction,
  sendArchiveAction,
} from '@/im/threads/archiveAction';
import { canManageThread } from '@/im/threads/threadRights';
import { isGroupDisbanded } from '@/imClient/cache/groupDisband';
import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_THREAD, parseThreadChannelId } from '@/imClient/channelIds';
import { Channel } from '@/imClient/records';
import { groupMdRow, webhookRows } from '../../group/pageRows';
import { leaveChannelSettingThread } from '../../operations/leave';
import { updateChannelSettingThreadName } from '../../operations/settingOperations';
import type { ChannelSettingRouteData, SettingsRoute } from '../routeData';
import { ChannelSettingInlineEditRow } from '../rows/InlineEditRow';
import { ChannelSettingActionRow, ChannelSettingInfoRow, row } from '../rows/settingRows';

/** The record is absent when it could not be fetched; id and group when the channel's id names no group. */
function threadOf({ channel, channelInfo }: ChannelSettingRouteData) {
  const id = parseThreadChannelId(channel.channelID);
  // `id &&` passes an undefined id on, so the group and its info are undefined as well and callers
  // can test any of them.
  const group = id && new Channel(id.groupNo, CHANNEL_TYPE_GROUP);
  const groupInfo = group && getCurrentImChannelInfo(group);
  const record = channelInfo?.orgData.thread as ThreadRecord | undefined;
  return { id, group, groupInfo, record, isDisbanded: isGroupDisbanded(groupInfo) };
}

export function threadOverviewRows(data: ChannelSettingRouteData, route: SettingsRoute): Row[] {
  if (data.channel.channelType !== CHANNEL_TYPE_THREAD) return [];
  // A removed user still gets the facts, but neither the name editor nor the pages below.
  if (isShutOutOfCurrentImChannel(data.channel)) return factRows(data);
  const { id, group, record, isDisbanded } = threadOf(data);
  const rows = [nameRow(data), ...factRows(data)];
  // Without a known, live group the name and the facts are all there is, since the page rows need
  // the group number and the group channel.
  if (!id || !group || isDisbanded) return rows;

  const { has_thread_md, thread_md_version } = data.channelInfo?.orgData ?? {};
  // Either is enough: the flag on the thread record, or the right to manage the thread. A missing
  // record can still reach `canManageThread`, which is given undefined then.
  const canEdit = Boolean(record?.can_edit_thread_md) || canManageThread(record, id.groupNo);
  rows.push(
    groupMdRow(route, { channel: data.channel, has: Boolean(has_thread_md), version: thread_md_version, canEdit }),
  );
  // Webhooks need a thread known to be active. An absent record has an undefined status and so
  // stops here too.
  if (record?.status !== ThreadStatus.Active) return rows;
  // The webhook page is opened for the group's channel, with the thread told apart by its short
  // id.
  const webhooks = { channel: group, threadShortId: id.shortId, isManager: data.isManagerOrCreatorOfMe };
  return [...rows, ...webhookRows(route, 'base.threadPanel.webhook', webhooks)];
}

function nameRow({ channel, channelInfo }: ChannelSettingRouteData): Row {
  const id = parseThreadChannelId(channel.channelID);
  const title = t('base.module.thread.name');
  return row('name', ChannelSettingInlineEditRow, {
    channel,
    title,
    placeholder: title,
    value: channelInfo?.title,
    maxCount: THREAD_NAME_MAX_LENGTH,
    // Answers false when the channel's id can't be parsed, as there would be no id to save the
    // name under. `onSave` repeats the test and then yields false without sending anything.
    onStartEdit: () => id !== undefined,
    onSave: async (name) =>
      !!id && succeeds(updateChannelSettingThreadName(channel, id, name), 'base.module.thread.saveFailedRetry'),
  });
}

function factRows(data: ChannelSettingRouteData): Row[] {
  const { group, groupInfo, record, isDisbanded } = threadOf(data);
  // The empty object stands in for an absent record, so both fields are undefined and fail the
  // type checks below. Those checks also let a count of 0 and a membership of false through, which
  // a plain truth test would drop.
  const { member_count: count, is_member: isMember } = record ?? {};
  const facts = [
    !isDisbanded && { title: t('base.module.thread.status.title'), value: statusTag(record?.status) },
    group && {
      title: t('base.module.thread.parentGroup'),
      value: groupInfo?.title || group.channelID,
      onClick: () => ZERuv.endpoints.showConversation(group),
    },
    typeof count === 'number' &&
      count >= 0 && {
        title: t('base.module.thread.participantCount'),
        value: t('base.module.thread.participantCountValue', { values: { count } }),
      },
    typeof isMember === 'boolean' && {
      title: t('base.module.thread.participationStatus'),
      value: t(`base.module.thread.participationStatus${isMember ? 'Joined' : 'NotJoined'}`),
      multiline: !isMember,
    },
  ];
  // Facts that don't apply are false or undefined and vanish here. The translated title doubles as
  // the row's id, so two facts must not share a title.
  return facts.flatMap((fact) => (fact ? row(fact.title, ChannelSettingInfoRow, fact) : []));
}

function statusTag(status: number | undefined) {
  if (status === ThreadStatus.Archived) return <Tag>{t('base.module.thread.status.archived')}</Tag>;
  if (status === ThreadStatus.Deleted) return <Tag tone="error">{t('base.module.thread.status.deleted')}</Tag>;
  return <Tag tone="success">{t('base.module.thread.status.active')}</Tag>;
}

export function threadActionRows(data: ChannelSettingRouteData): Row[] {
  if (data.channel.channelType !== CHANNEL_TYPE_THREAD) return [];
  const { id, record, isDisbanded } = threadOf(data);
  // A disbanded group leaves no actions on its threads, not even leaving. Users who were shut out
  // never get this far, because the registration doesn't exempt this builder.
  if (isDisbanded) return [];

  const leave = row('leave', ChannelSettingActionRow, {
    title: t('base.module.thread.leave'),
    danger: true,
    onClick: () => askToLeave(data.channel, id?.shortId),
  });
  // The chain ends in something falsy when the id, the record, the right to manage or a fitting
  // action is missing, and then only the leave row remains.
  const action = id && record && canManageThread(record, id.groupNo) && deriveArchiveAction(record);
  if (!action) return [leave];
  // `||` also skips empty names: a record named '' falls back to the channel's title, and then to
  // a general text.
  const name = record.name || data.channelInfo?.title || t('base.module.thread.fallbackName');
  // The action's value is spelled into the text key, here and in the messages of `askToArchive`,
  // so a new action needs its own set of texts.
  const archive = { title: t(`base.module.thread.${action}`), onClick: () => askToArchive(action, record, name) };
  return [row('archive', ChannelSettingActionRow, archive), leave];
}

function askToArchive(action: ArchiveAction, thread: ThreadRecord, name: string): void {
  vzConfirm({
    ...archiveQuestion(action, name),
    async onOk() {
      // The result is awaited so that the success toast appears only if the request went through.
      // On failure `succeeds` is given the text instead.
      const isDone = await succeeds(sendArchiveAction(action, thread), `base.module.thread.${action}FailedRetry`);
      if (isDone) toast.success(t(`base.module.thread.${action}Success`));
    },
  });
}

function askToLeave(channel: Channel, shortId: string | undefined): void {
  const title = t('base.module.thread.leave');
  ZERuv.shared.baseContext?.showAlert({
    title,
    okText: title,
    okType: 'danger',
    content: t('base.module.thread.leaveConfirm'),
    // Without a short id the expression stops before the request, as the thread couldn't be named
    // in it.
    onOk: () => shortId && succeeds(leaveChannelSettingThread(channel, shortId), 'base.module.thread.leaveFailed'),
  });
}
