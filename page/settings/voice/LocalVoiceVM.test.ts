/*
 * Checks that a draft overrides only typed fields: a probe address stored after the typing shows
 * in the form and survives the save.
 */
import { expect, it } from 'vitest';
import { voiceSettingsStore } from '@/voice/settings/voiceSettingsStore';
import { LocalVoiceVM } from './LocalVoiceVM';

it('saves what was typed, and leaves the rest as it has become meanwhile', () => {
  const vm = new LocalVoiceVM();
  vm.edit({ timeout: '5000' });
  voiceSettingsStore.set({ localProbeUrl: 'http://other.test/' });
  expect(vm.draft).toMatchObject({ timeout: '5000', probeUrl: 'http://other.test/' });
  vm.save();
  expect(voiceSettingsStore.get()).toMatchObject({ localTimeoutMs: 5000, localProbeUrl: 'http://other.test/' });
  // The store is shared, so its changes are undone.
  voiceSettingsStore.reset();
});
