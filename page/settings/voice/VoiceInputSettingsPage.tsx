/*
 * Puts together the voice settings page: the microphone, the main switch and, once voice input is
 * on, the shortcut, the speaking mode and local recognition. Choices are saved as soon as they are
 * made, and the page is drawn from the stored settings. Switching on without consent leads to the
 * consent page, which takes this page's place until it is closed.
 */
import { useEffect, useState } from 'react';
import { Zoz } from '@/framework/analytics/zoz';
import { Select } from '@/framework/controls/Select';
import { Switch } from '@/framework/controls/Switch';
import { voiceRuntime } from '@/voice/engine/voiceRuntime';
import { useVoiceSettings } from '@/voice/settings/useVoiceSettings';
import { hasConsent, validModes, validShortcuts } from '@/voice/settings/voiceSettings';
import { getVoiceOs, getVoiceShortcut, voiceModeLabel, voiceShortcutLabel } from '@/voice/settings/voiceShortcuts';
import type { EnvironmentProps } from '../environment';
import { SettingsPageFrame, SettingsRow, SettingsSection } from '../SettingsSection';
import { useSettingsT } from '../settingsTexts';
import { ConsentPage } from './ConsentPage';
import { LocalVoiceSettings } from './LocalVoiceSettings';
import { MicrophoneSection } from './MicrophoneSection';
import { saveVoiceSettings, switchVoiceInput } from './saveVoiceSettings';
import './voicePages.css';

export function VoiceInputSettingsPage({ environment }: EnvironmentProps) {
  const text = useSettingsT();
  const settings = useVoiceSettings();
  // Undefined until the consent page has been opened. Only 'closed' gives the switch the focus, so
  // coming back returns the user to it, while a first visit doesn't move the focus.
  const [consentPage, setConsentPage] = useState<'open' | 'closed'>();
  // Runs once for the whole visit, and what attach returns is the cleanup. It must stand above the
  // early return, as hooks need the same order in each render; this also keeps the runtime
  // attached while the consent page is shown.
  useEffect(() => {
    Zoz.shared.track('settings_voice_opened');
    return voiceRuntime.attach();
  }, []);
  if (consentPage === 'open') return <ConsentPage onClose={() => setConsentPage('closed')} />;

  const { enabled, speakingMode } = settings;
  const os = getVoiceOs(environment.os);
  const shortcut = getVoiceShortcut(settings, os);
  // With the shortcut disabled the text is voiceDescription.button whatever the mode; otherwise
  // the mode completes the key, as in voiceDescription.hold.
  const howToSpeak = text(`voiceDescription.${shortcut === 'disabled' ? 'button' : speakingMode}`, {
    shortcut: voiceShortcutLabel(shortcut, os),
  });

  // Without consent, switching on stores nothing here: the consent page calls switchVoiceInput
  // itself once the terms are accepted. Switching off needs no consent. The shortcut is kept per
  // system, so a choice made on macOS leaves shortcutWindows alone, and the speaking mode can't be
  // changed while the shortcut is disabled.
  return (
    <SettingsPageFrame title={text('page.voice.title')}>
      <MicrophoneSection environment={environment} />
      <SettingsSection title={text('section.voiceSettings')}>
        <SettingsRow
          title={text('row.voiceInputEnabled')}
          description={enabled ? howToSpeak : text('row.voiceInputEnabledDescription')}
        >
          <Switch
            autoFocus={consentPage === 'closed'}
            aria-label={text('row.voiceInputEnabled')}
            checked={enabled}
            onChange={(isOn) => (isOn && !hasConsent(settings) ? setConsentPage('open') : switchVoiceInput(isOn))}
          />
        </SettingsRow>
        {enabled && (
          <>
            <SettingsRow title={text('row.voiceShortcut')}>
              <Select
                aria-label={text('row.voiceShortcut')}
                options={validShortcuts.map((value) => ({ value, label: voiceShortcutLabel(value, os) }))}
                value={shortcut}
                onChange={(id) => saveVoiceSettings(os === 'macos' ? { shortcutMacos: id } : { shortcutWindows: id })}
              />
            </SettingsRow>
            <SettingsRow title={text('row.speakingMode')}>
              <Select
                aria-label={text('row.speakingMode')}
                disabled={shortcut === 'disabled'}
                options={validModes.map((value) => ({ value, label: voiceModeLabel(value) }))}
                value={speakingMode}
                onChange={(mode) => saveVoiceSettings({ speakingMode: mode })}
              />
            </SettingsRow>
            <LocalVoiceSettings />
          </>
        )}
      </SettingsSection>
    </SettingsPageFrame>
  );
}
