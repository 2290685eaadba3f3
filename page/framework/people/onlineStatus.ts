import type { ChannelInfo } from '@/imClient/records';
import { t } from '../text/i18n';

type Presence = Pick<ChannelInfo, 'online' | 'lastOffline'>;

const RECENT_SECONDS = 3600;

const secondsAway = ({ lastOffline = 0 }: Presence, now: number) => now / 1000 - lastOffline;

/** Online, or gone for less than an hour. */
export function needShowOnlineStatus(info: Presence | undefined, now = Date.now()): boolean {
  if (!info) return false;
  const away = secondsAway(info, now);
  return Boolean(info.online) || (away >= 0 && away < RECENT_SECONDS);
}

/** How long ago somebody left. Nothing while they are online. */
export function getOnlineTip(info: Presence, now = Date.now()): string | undefined {
  if (info.online) return undefined;
  const away = secondsAway(info, now);
  if (away < 60) return t('base.conversationList.justNow');
  return t('base.conversationList.minutesAgoShort', { values: { count: Math.round(away / 60) } });
}
