/*
 * Draws the two display settings, language and dark mode. Neither is kept in the component: the
 * language comes from the i18n provider, the theme from the application's config, and a change is
 * written back there. The language is also sent to the user's account.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { ThemeMode } from '@/framework/config/VZConfig';
import { Segments } from '@/framework/controls/Segments';
import { Switch } from '@/framework/controls/Switch';
import { toast } from '@/framework/controls/toast';
import { useI18n } from '@/framework/text/I18nProvider';
import type { Locale } from '@/framework/text/locale';
import { useListener } from '@/framework/viewModel/useViewModel';
import { SettingsRow, SettingsSection } from './SettingsSection';

export function GeneralSettings() {
  const { t, locale, setLocale } = useI18n();
  // The theme is part of the application's state.
  useListener(ZERuv.shared);

  // The interface switches at once and the request follows, so the user doesn't wait for the
  // network. When saving fails, the chosen language stays in the interface and a toast tells of
  // the failure.
  async function chooseLanguage(language: Locale) {
    setLocale(language);
    try {
      await ZERuv.apiClient.put('user/language', { language });
    } catch {
      toast.error(t('base.navRail.settingsCenter.value.saveFailed'));
    }
  }

  const languageTitle = t('base.navRail.settingsCenter.row.language');
  const darkModeTitle = t('base.navRail.settingsCenter.row.darkMode');
  return (
    <SettingsSection title={t('base.navRail.settingsCenter.section.displayLanguage')}>
      <SettingsRow title={languageTitle} description={t('base.navRail.settingsCenter.row.languageDescription')}>
        <Segments<Locale>
          ariaLabel={languageTitle}
          options={[
            { value: 'zh-CN', label: t('base.navRail.settingsCenter.language.zh') },
            { value: 'en-US', label: t('base.navRail.settingsCenter.language.en') },
          ]}
          value={locale}
          onChange={chooseLanguage}
        />
      </SettingsRow>
      <SettingsRow title={darkModeTitle} description={t('base.navRail.settingsCenter.row.darkModeDescription')}>
        <Switch
          aria-label={darkModeTitle}
          checked={ZERuv.config.themeMode === ThemeMode.dark}
          onChange={(dark) => {
            // The switch has no state of its own; it reads the config at each draw and relies on
            // the listener above to be drawn again. A mode other than dark shows as off.
            ZERuv.config.themeMode = dark ? ThemeMode.dark : ThemeMode.light;
          }}
        />
      </SettingsRow>
    </SettingsSection>
  );
}
