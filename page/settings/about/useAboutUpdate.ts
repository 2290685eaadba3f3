import { useState } from 'react';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { isDesktopPowered, sendDesktopCheckUpdate } from '@/framework/desktop/desktopBridge';
import { checkVersionOnceWithStatus, type VersionCheckResult } from '@/framework/format/versionCheck';
import { t } from '@/framework/text/i18n';
import { settingsT } from '../settingsTexts';
import { reloadForNewVersion } from '../versionReload';

/** The button of the about page, and what the last check of the web page's version has found. */
export function useAboutUpdate() {
  const [aboutUpdateStatus, setStatus] = useState<VersionCheckResult>({ status: 'skipped' });

  async function checkVersion() {
    // The shell answers with the updater's events, which open the update dialog.
    if (isDesktopPowered()) return sendDesktopCheckUpdate();
    const complain = beginDeed('base.navRail.settingsCenter.value.updateCheckFailed');
    const result = await checkVersionOnceWithStatus();
    if (result.status === 'skipped') return;
    setStatus(result);
    if (result.status === 'update')
      toast.info(`${t('base.navRail.settingsPanel.versionAvailable')}: ${result.version}`);
    else if (result.status === 'latest') toast.success(settingsT('value.latestVersion'));
    else complain();
  }

  function onAbout() {
    if (aboutUpdateStatus.status !== 'update') void checkVersion();
    else if (!reloadForNewVersion()) alert(t('base.navRail.versionBubble.reloadLimit'));
  }

  return { aboutUpdateStatus, onAbout };
}
