/*
 * Shows a bubble when hasNewVersion turns from false to true, with one button to reload and one to
 * close. The state "seen" holds it back, and falls to false again when the flag does.
 */
import { X } from 'lucide-react';
import { useState } from 'react';
import { IconButton } from '@/framework/controls/IconButton';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { reloadForNewVersion } from '@/settings/versionReload';

/** Tells of a newer page at the moment when it becomes known; a version that was known before is no news. */
export function VersionBubble({ hasNewVersion, onDismiss }: { hasNewVersion: boolean; onDismiss(): void }) {
  const { t } = useI18n();
  // Starts as true if the flag is already on, so the first render shows nothing.
  const [seen, setSeen] = useState(hasNewVersion);
  // Setting state while rendering ends here after one repeat, because seen is then false.
  if (seen && !hasNewVersion) setSeen(false);
  if (seen || !hasNewVersion) return null;

  function refresh() {
    if (!reloadForNewVersion()) alert(t('base.navRail.versionBubble.reloadLimit'));
  }

  function close() {
    // Hides the bubble even if the parent leaves the flag on.
    setSeen(true);
    onDismiss();
  }

  return (
    <div className="vz-navrail__bubble" role="status">
      {t('base.navRail.versionBubble.text')}
      <VZButton variant="primary" size="sm" onClick={refresh}>
        {t('base.navRail.versionBubble.refresh')}
      </VZButton>
      <IconButton
        size="sm"
        icon={<X />}
        label={t('base.navRail.versionBubble.close')}
        tooltip={false}
        keepFocus
        onClick={close}
      />
    </div>
  );
}
