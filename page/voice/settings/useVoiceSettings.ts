/*
 * Rerenders a component whenever the voice settings store reports a change.
 */
import { useSyncExternalStore } from 'react';
import { voiceSettingsStore } from './voiceSettingsStore';

export function useVoiceSettings() {
  return useSyncExternalStore(voiceSettingsStore.subscribe, voiceSettingsStore.get);
}
