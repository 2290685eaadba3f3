import { TriangleAlert } from 'lucide-react';
import type { ComponentProps } from 'react';
import type { ProfileRouteData } from '@/contacts/profile/profileRouteData';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { ListItem, ListItemTip } from '@/framework/controls/ListItem';
import { resolveExternalForViewer } from '@/framework/people/external';
import { Row, SectionRecord } from '@/framework/registry/sectionManager';
import { t } from '@/framework/text/i18n';
import type { RouteContext } from '@/framework/viewQueue/routeContext';
import { getImChannelDisplayName } from '@/im/channels/channelName';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import { UserRelation } from '@/im/model/roles';
import type { AlertOptions } from '@/im/services/overlayHost';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { textOf } from '@/imClient/contents';
import type { OrgData } from '@/imClient/records';
import { inputEditPush } from './inputEditPush';
import { removeFriend, setBlacklisted } from './relations';
import './sections.css';

const DATE_LENGTH = 10;

type RowsOf = (profile: ProfileRouteData, route: RouteContext) => Row[];

const item = (properties: ComponentProps<typeof ListItem>) => new Row({ cell: ListItem, properties });
const isFriend = ({ channelInfo }: ProfileRouteData) => channelInfo?.orgData.follow === UserRelation.friend;
const isBlacklisted = ({ channelInfo }: ProfileRouteData) => channelInfo?.orgData.status === UserRelation.blacklist;

/** Each field comes from the first record that has it. */
function originOf(...records: (OrgData | undefined)[]) {
  const field = (name: string) => records.map((record) => record?.[name]).find((value) => value != null);
  return resolveExternalForViewer({
    homeSpaceId: textOf(field('home_space_id')),
    homeSpaceName: textOf(field('home_space_name')),
    isExternalLegacy: Number(field('is_external')),
    sourceSpaceNameLegacy: textOf(field('source_space_name')),
  });
}

const remarkRows: RowsOf = ({ uid, channelInfo, fromChannel, fromSubscriberOfUser }, route) => {
  const title = t('base.module.userInfo.remark');
  const edit = () =>
    inputEditPush(route, {
      defaultValue: textOf(channelInfo?.orgData.remark),
      placeholder: title,
      onFinish: (remark) => ZERuv.dataSource.commonDataSource.userRemark(uid, remark),
    });
  const rows = [item({ title, onClick: edit })];

  const isFromGroup = fromChannel && fromChannel.channelType !== CHANNEL_TYPE_PERSON;
  const membership = fromSubscriberOfUser?.orgData ?? (isFromGroup ? channelInfo?.orgData : undefined);
  const date = textOf(membership?.created_at).slice(0, DATE_LENGTH);
  if (date) rows.push(new Row({ cell: JoinMethod, properties: { date, inviterUid: textOf(membership?.invite_uid) } }));
  return rows;
};

function JoinMethod({ date, inviterUid }: { date: string; inviterUid: string }) {
  const { info } = useChannelInfo(inviterUid ? { channelID: inviterUid, channelType: CHANNEL_TYPE_PERSON } : undefined);
  const invited = info ? t('base.module.userInfo.invitedBy', { values: { name: getImChannelDisplayName(info) } }) : '';
  const method = inviterUid ? invited : t('base.module.userInfo.joinedGroup');
  return <ListItem title={t('base.module.userInfo.joinMethod')} subTitle={`${date} ${method}`} />;
}

/**
 * Within a space everybody is a contact, so only people from elsewhere can be removed or blocked. Whoever was blocked
 * before they came in can still be let go.
 */
const relationRows: RowsOf = (profile) => {
  const { uid, channelInfo, fromSubscriberOfUser } = profile;
  const reported = (change: Promise<void>) => void change.catch(beginDeed('base.groupManagement.operationFailed'));
  const unblock = item({
    title: t('base.module.userInfo.removeFromBlacklist'),
    onClick: () => reported(setBlacklisted(uid, false)),
  });
  if (!originOf(channelInfo?.orgData, fromSubscriberOfUser?.orgData).isExternal)
    return isBlacklisted(profile) ? [unblock] : [];

  const ask = (question: AlertOptions, change: () => Promise<void>) =>
    ZERuv.shared.baseContext?.showAlert({ okText: question.title, ...question, onOk: () => reported(change()) });

  const name = channelInfo?.orgData.displayName ?? '';
  const removal: AlertOptions = {
    title: t('base.module.userInfo.removeFriend'),
    content: t('base.module.userInfo.removeFriendConfirm', { values: { name } }),
    okType: 'danger',
  };
  const remove = item({ title: removal.title, onClick: () => ask(removal, () => removeFriend(uid)) });
  const blocking: AlertOptions = {
    title: t('base.module.userInfo.addToBlacklist'),
    content: t('base.module.userInfo.addToBlacklistConfirm'),
  };
  const blacklist = isBlacklisted(profile)
    ? unblock
    : item({ title: blocking.title, onClick: () => ask(blocking, () => setBlacklisted(uid, true)) });
  return isFriend(profile) ? [remove, blacklist] : [blacklist];
};

const sourceRows: RowsOf = (profile) => {
  const { isExternal, sourceSpaceName } = originOf(profile.fromSubscriberOfUser?.orgData);
  const friendSource = isFriend(profile) ? textOf(profile.channelInfo?.orgData.source_desc) : '';
  const subTitle = isExternal ? sourceSpaceName : friendSource;
  return subTitle.trim() ? [item({ title: t('base.module.userInfo.source'), subTitle })] : [];
};

const blacklistTipRows: RowsOf = (profile) => {
  const tip = (
    <span className="vz-blacklist-tip">
      <TriangleAlert size={16} aria-hidden />
      {t('base.module.userInfo.blacklistTip')}
    </span>
  );
  return isBlacklisted(profile) ? [new Row({ cell: ListItemTip, properties: { tip } })] : [];
};

const SECTIONS: [sid: string, rowsOf: RowsOf, sort?: number][] = [
  ['userinfo.remark', remarkRows],
  ['userinfo.others', relationRows],
  ['userinfo.source', sourceRows],
  ['userinfo.blacklist.tip', blacklistTipRows, 99_999],
];

/** The user's own profile has none of these sections. */
export function registerUserInfo(): void {
  for (const [sid, rowsOf, sort] of SECTIONS) {
    const build = (route: RouteContext<ProfileRouteData>) => {
      const profile = route.routeData();
      const rows = profile && !profile.isSelf ? rowsOf(profile, route) : [];
      return rows.length > 0 ? new SectionRecord({ rows }) : undefined;
    };
    ZERuv.shared.userInfoRegister(sid, build, sort);
  }
}
