import { useEffect, useState } from 'react';
import { useI18n } from '@/framework/text/I18nProvider';
import { keepFresh } from '@/framework/timing/keepFresh';
import type { ChannelInfo } from '@/imClient/records';
import { getProfileOnlineStatus } from './onlineLine';
import './ProfileOnlineStatus.css';

const REFRESH_INTERVAL_MS = 1000;

/** Says whether somebody is online or how long ago they left, and keeps up with the clock. */
export function ProfileOnlineStatus({ channelInfo }: { channelInfo?: ChannelInfo }) {
  useI18n();
  const [now, setNow] = useState(Date.now);
  useEffect(() => keepFresh(REFRESH_INTERVAL_MS, () => setNow(Date.now())), []);

  const status = getProfileOnlineStatus(channelInfo, now);
  if (!status) return null;
  return (
    <div role="status" aria-label={status.text} className={`vz-online-line vz-online-line--${status.tone}`}>
      {status.text}
    </div>
  );
}
