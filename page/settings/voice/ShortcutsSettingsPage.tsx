/*
 * Lists the keys for voice input as they are set now, without a way to change them. The shortcut
 * and the speaking mode come from the stored settings, so a change there redraws the rows, while
 * the key for cancelling is fixed.
 */
import { useVoiceSettings } from '@/voice/settings/useVoiceSettings';
import { getVoiceOs, getVoiceShortcut, voiceModeLabel, voiceShortcutLabel } from '@/voice/settings/voiceShortcuts';
import type { EnvironmentProps } from '../environment';
import { SettingsPageFrame, SettingsRow, SettingsSection } from '../SettingsSection';
import { useSettingsT } from '../settingsTexts';
import './voicePages.css';

/** The centre offers it only while voice input has a shortcut. */
export function ShortcutsSettingsPage({ environment }: EnvironmentProps) {
  const text = useSettingsT();
  const settings = useVoiceSettings();
  const os = getVoiceOs(environment.os);
  // Both become key caps in one row: first the shortcut for this system, then the speaking mode.
  const keys = [voiceShortcutLabel(getVoiceShortcut(settings, os), os), voiceModeLabel(settings.speakingMode)];
  return (
    <SettingsPageFrame title={text('page.shortcuts.title')}>
      <SettingsSection title={text('shortcut.voice')}>
        <ShortcutRow
          label={text(settings.speakingMode === 'hold' ? 'shortcut.holdToTalk' : 'shortcut.tapToTalk')}
          keys={keys}
        />
        <ShortcutRow label={text('shortcut.cancelVoice')} keys={['Esc']} />
      </SettingsSection>
    </SettingsPageFrame>
  );
}

/**
 * Each text also serves as the React key, so the texts within one row must differ.
 */
function ShortcutRow({ label, keys }: { label: string; keys: string[] }) {
  return (
    <SettingsRow title={label}>
      {keys.map((key) => (
        <kbd key={key} className="vz-key-cap">
          {key}
        </kbd>
      ))}
    </SettingsRow>
  );
}
