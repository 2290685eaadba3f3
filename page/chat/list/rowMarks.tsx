// The small signs that the full and the compact row share.
import { BellOff } from 'lucide-react';
import type { ComponentProps } from 'react';
import { Badge } from '@/framework/controls/Badge';
import { Tag } from '@/framework/controls/Tag';
import { OnlineStatusBadge } from '@/framework/people/OnlineStatusBadge';
import { getOnlineTip, needShowOnlineStatus } from '@/framework/people/onlineStatus';
import { useI18n } from '@/framework/text/I18nProvider';
import { useMinute } from '@/framework/timing/useMinute';
import type { ChannelInfo } from '@/imClient/records';
import './rowMarks.css';

/**
 * The label speaks the count as a sentence, because an element with the role img is announced by
 * its label and not by the digits inside it.
 */
export function UnreadBadge({ count, ...props }: ComponentProps<typeof Badge> & { count: number }) {
  const { t } = useI18n();
  const label = t('base.conversationList.unreadCount', { values: { count } });
  // The remaining props come last, so a caller's own aria-label or role replaces the one set here.
  return <Badge count={count} role="img" aria-label={label} {...props} />;
}

export function MentionMark() {
  const { t } = useI18n();
  return <span className="vz-row-mention">{t('base.conversationList.mentionMarker')}</span>;
}

export function MuteMark() {
  const { t } = useI18n();
  return <BellOff className="vz-row-mark" role="img" aria-label={t('base.conversationList.doNotDisturb')} />;
}

export function ExternalTag() {
  const { t } = useI18n();
  return (
    <Tag className="vz-row-tag" tone="info" title={t('base.conversationList.externalGroup')}>
      {t('base.conversationList.external')}
    </Tag>
  );
}

/**
 * Without info, or when needShowOnlineStatus refuses it, nothing is drawn. Someone online gets the
 * plain badge, and someone offline who still passes the check gets one with a tip.
 */
export function Presence({ info }: { info?: ChannelInfo }) {
  if (!info || !needShowOnlineStatus(info)) return null;
  return info.online ? <OnlineStatusBadge /> : <JustLeft info={info} />;
}

/** Moves on by itself, and ends after an hour. */
function JustLeft({ info }: { info: ChannelInfo }) {
  // The tick renders this component alone and not Presence, which is why the next line repeats the
  // check that Presence has already made.
  useMinute();
  return needShowOnlineStatus(info) && <OnlineStatusBadge tip={getOnlineTip(info)} />;
}
