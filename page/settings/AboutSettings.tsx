/*
 * Draws the about section: one row reopens the onboarding guide, the other names the app and its
 * version. Whether the desktop shell is there decides the second row's title and whether it has a
 * button to check for updates.
 */
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { VZButton } from '@/framework/controls/VZButton';
import { isDesktopPowered, sendDesktopCheckUpdate } from '@/framework/desktop/desktopBridge';
import { useI18n } from '@/framework/text/I18nProvider';
import { SettingsRow, SettingsSection } from './SettingsSection';

export function AboutSettings({ onOpenOnboarding }: { onOpenOnboarding(): void }) {
  const { t } = useI18n();
  const isDesktop = isDesktopPowered();
  const guideTitle = t('base.navRail.settingsCenter.row.guide');
  // The three parts are joined with nothing between them, so the spacing has to come from the
  // translated texts.
  const version =
    t('base.navRail.settingsCenter.page.about.versionPrefix') +
    t('base.navRail.settingsCenter.about.versionSeparator') +
    ZERuv.config.appVersion;

  // Records the reopening and leaves the rest to the caller, who owns the guide.
  function openGuide() {
    Zoz.shared.track('settings_onboarding_guide_reopened');
    onOpenOnboarding();
  }

  return (
    <SettingsSection title={t('base.navRail.settingsCenter.page.about.title')}>
      <SettingsRow title={guideTitle} description={t('base.navRail.settingsCenter.row.guideDescription')}>
        <VZButton aria-description={guideTitle} onClick={openGuide}>
          {t('base.navRail.settingsCenter.action.open')}
        </VZButton>
      </SettingsRow>
      <SettingsRow title={isDesktop ? 'Zuno Desktop' : 'Zuno Web'} description={version}>
        {/* A browser has nothing to check: it gets the newest page with every load. */}
        {isDesktop && (
          <VZButton onClick={() => sendDesktopCheckUpdate()}>
            {t('base.navRail.settingsCenter.action.checkUpdate')}
          </VZButton>
        )}
      </SettingsRow>
    </SettingsSection>
  );
}
