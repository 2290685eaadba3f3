import { classNames } from '../controls/classNames';
import { useI18n } from '../text/I18nProvider';
import './OnlineStatusBadge.css';

/**
 * Sits on the corner of an avatar, whose box has to be positioned: a dot for somebody who is online, else a ring whose
 * tip says how long ago they left. `--vz-presence-ground` names the colour behind the avatar.
 */
export function OnlineStatusBadge({ tip }: { tip?: string }) {
  const { t } = useI18n();
  const label = tip
    ? t('base.conversationList.lastOnline', { values: { time: tip } })
    : t('base.conversationList.online');
  return (
    <span
      className={classNames('vz-presence', tip && 'vz-presence--away')}
      role="img"
      aria-label={label}
      title={label}
    />
  );
}
