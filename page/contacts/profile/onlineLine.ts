/*
 * Turns what is known of a person's presence into a short text and a tone. Being online wins over
 * any offline time; otherwise the state must be known before anything is shown, and the text grows
 * coarser with the time away.
 */
import { formatDayAndTime } from '@/framework/format/time';
import { t } from '@/framework/text/i18n';
import type { ChannelInfo } from '@/imClient/records';

const MINUTE = 60;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

type Presence = Partial<Pick<ChannelInfo, 'online' | 'lastOffline' | 'orgData'>>;

interface OnlineStatus {
  tone: 'online' | 'offline';
  text: string;
}

/** Nothing when the service hasn't said whether the person is there. */
export function getProfileOnlineStatus(info: Presence | undefined, now = Date.now()): OnlineStatus | undefined {
  if (info?.online) return { tone: 'online', text: t('base.profileOnlineStatus.online') };
  if (!info || !hasKnownOfflineState(info)) return undefined;
  return { tone: 'offline', text: offlineText(info.lastOffline, now) };
}

function hasKnownOfflineState({ orgData, lastOffline }: Presence): boolean {
  // A value of 0 or false in orgData.online is still an answer, so only null and undefined count
  // as unknown.
  return orgData?.onlineStatusKnown === true || orgData?.online != null || isTime(lastOffline);
}

function offlineText(lastOffline: number | undefined, now: number): string {
  if (!isTime(lastOffline)) return t('base.profileOnlineStatus.offline');
  // Negative when lastOffline lies ahead of this clock; that reads as just offline.
  const away = now / 1000 - lastOffline;
  if (away < MINUTE) return t('base.profileOnlineStatus.justOffline');
  // Rounded down: 3599 seconds give 59 minutes, and 3600 already count as an hour.
  if (away < HOUR) return t('base.profileOnlineStatus.minutesAgo', { values: { count: Math.floor(away / MINUTE) } });
  if (away < DAY) return t('base.profileOnlineStatus.hoursAgo', { values: { count: Math.floor(away / HOUR) } });
  const time = formatDayAndTime(new Date(lastOffline * 1000), new Date(now));
  return t('base.profileOnlineStatus.lastOnline', { values: { time } });
}

/**
 * Zero, NaN and undefined all mean that no time is known.
 */
function isTime(seconds: number | undefined): seconds is number {
  return Number.isFinite(seconds) && Number(seconds) > 0;
}
