/*
 * Stores changes to the voice settings, turning an exception from the store into a complaint to
 * the user and a false answer.
 */
import { Zoz } from '@/framework/analytics/zoz';
import type { VoiceSettings } from '@/voice/settings/voiceSettings';
import { voiceSettingsStore } from '@/voice/settings/voiceSettingsStore';
import { beginSaving } from '../settingsTexts';

/** Answers whether the change was stored; if not, the user has been told. */
export function saveVoiceSettings(patch: Partial<VoiceSettings>): boolean {
  const complain = beginSaving();
  try {
    voiceSettingsStore.set(patch);
    return true;
  } catch {
    complain();
    return false;
  }
}

export function switchVoiceInput(enabled: boolean): boolean {
  const isSaved = saveVoiceSettings({ enabled });
  // Tracked only after the save, so a switch that wasn't stored leaves no event.
  if (isSaved) Zoz.shared.track('settings_voice_toggled', { setting: 'voice_input', enabled });
  return isSaved;
}
