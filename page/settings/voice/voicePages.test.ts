/*
 * Tests the voice view models against the real settings store, with a stubbed browser for the
 * microphone.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { voiceSettingsStore } from '@/voice/settings/voiceSettingsStore';
import { LocalVoiceVM } from './LocalVoiceVM';
import { MicrophoneVM } from './MicrophoneVM';

// The store is shared, so one test's settings would otherwise reach the next.
afterEach(() => voiceSettingsStore.reset());

it('saves what was typed, and leaves the rest as it has become meanwhile', () => {
  const vm = new LocalVoiceVM();
  vm.edit({ timeout: '5000' });
  voiceSettingsStore.set({ localProbeUrl: 'http://other.test/' });
  expect(vm.draft).toMatchObject({ timeout: '5000', probeUrl: 'http://other.test/' });
  vm.save();
  expect(voiceSettingsStore.get()).toMatchObject({ localTimeoutMs: 5000, localProbeUrl: 'http://other.test/' });
});

// Both cases start with 'usb' chosen. In the first, 'default' is filtered out and only 'built-in'
// remains, so the choice is cleared. In the second, an empty id makes the whole list unknown, and
// the choice stays.
it.each([
  ['is forgotten once it is unplugged', ['default', 'built-in'], ''],
  ['stays while the browser hides which ones there are', [''], 'usb'],
])('the chosen microphone %s', async (_, deviceIds, chosen) => {
  const devices = deviceIds.map((deviceId) => ({ kind: 'audioinput', deviceId }));
  const media = { getUserMedia: vi.fn(), enumerateDevices: async () => devices };
  const status = Object.assign(new EventTarget(), { state: 'granted' });
  // Must come before the view model is made, whose permission field already reads navigator.
  vi.stubGlobal('navigator', {
    mediaDevices: Object.assign(new EventTarget(), media),
    permissions: { query: async () => status },
  });
  voiceSettingsStore.set({ microphoneDeviceId: 'usb' });
  const vm = new MicrophoneVM();
  vm.didMount();
  await vi.waitFor(() => expect(vm.permission).toBe('granted'));
  vm.didUnMount();
  expect(voiceSettingsStore.get().microphoneDeviceId).toBe(chosen);
});
