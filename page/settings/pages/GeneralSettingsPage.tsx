/*
 * Renders the general settings: the display language, a dark mode row that holds only a tag, and a
 * switch for sending original videos. The two choices are kept in different places. The language
 * lives in the i18n context and is also sent to the service for a logged-in user, while the video
 * switch reads and writes a store outside React. Both take a failure callback from beginSaving and
 * call it only when the choice was not kept.
 */
import { useSyncExternalStore } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { Segments } from '@/framework/controls/Segments';
import { Switch } from '@/framework/controls/Switch';
import {
  getSendOriginalVideo,
  setSendOriginalVideo,
  subscribeSendOriginalVideo,
} from '@/framework/desktop/sendOriginalVideo';
import { useI18n } from '@/framework/text/I18nProvider';
import type { Locale } from '@/framework/text/locale';
import { ComingSoonTag, SettingsPageFrame, SettingsRow, SettingsSection } from '../SettingsSection';
import { beginSaving, useSettingsT } from '../settingsTexts';

function updateUserLanguagePreference(language: Locale): Promise<unknown> {
  return ZERuv.apiClient.put('user/language', { language });
}

export function GeneralSettingsPage() {
  const text = useSettingsT();
  const { locale, setLocale } = useI18n();

  // The locale changes at once, without waiting for the request. A failed request is reported but
  // does not switch the language back.
  function chooseLanguage(language: Locale) {
    setLocale(language);
    // beginSaving runs as the request starts, not when it fails; what it returns becomes the
    // rejection handler.
    if (ZERuv.loginInfo.isLogined()) updateUserLanguagePreference(language).catch(beginSaving());
  }

  return (
    <SettingsPageFrame title={text('page.general.title')}>
      <SettingsSection title={text('section.displayLanguage')}>
        <SettingsRow title={text('row.language')} description={text('row.languageDescription')}>
          <Segments<Locale>
            ariaLabel={text('row.language')}
            options={[
              { value: 'zh-CN', label: text('language.zh') },
              { value: 'en-US', label: text('language.en') },
            ]}
            value={locale}
            onChange={chooseLanguage}
          />
        </SettingsRow>
        <SettingsRow title={text('row.darkMode')} description={text('row.darkModeDescription')}>
          <ComingSoonTag />
        </SettingsRow>
      </SettingsSection>
      <MessageSendSettingsSection />
    </SettingsPageFrame>
  );
}

function MessageSendSettingsSection() {
  const text = useSettingsT();
  // The switch holds no state of its own, so after a write that did not take it goes on showing
  // the stored value.
  const sendsOriginal = useSyncExternalStore(subscribeSendOriginalVideo, getSendOriginalVideo);

  function choose(isOn: boolean) {
    const complain = beginSaving();
    setSendOriginalVideo(isOn);
    // The setter's outcome is judged by reading the value back: asking for true and still reading
    // false calls complain.
    if (getSendOriginalVideo() !== isOn) complain();
  }

  return (
    <SettingsSection title={text('section.messageSend')}>
      <SettingsRow title={text('row.sendOriginalVideo')} description={text('row.sendOriginalVideoDescription')}>
        <Switch aria-label={text('row.sendOriginalVideo')} checked={sendsOriginal} onChange={choose} />
      </SettingsRow>
    </SettingsSection>
  );
}
