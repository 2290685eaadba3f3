/*
 * Tests the settings store and the migrations together, against the real storage keys. Most cases
 * sign in as the user 'a/b', with or without a stored record, then act on the one shared store and
 * look at what it holds. The cases cover reading damaged records, changes from another window, a
 * storage that refuses, and which earlier actions keep a migration from changing anything.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { blockStorage } from '@/framework/testing/testWindow';
import { migrateLegacySpaceSetting, migrateServerConfig, needsLocalConfigMigration } from './voiceMigrations';
import { DEFAULT_VOICE_SETTINGS as DEFAULTS } from './voiceSettings';
import { voiceSettingsStore as store } from './voiceSettingsStore';

// The store outlives each test, so it is put back to having no user.
afterEach(() => store.setUserId(''));

function signIn(stored?: unknown) {
  // The record must be there before the user is set, because that is when the store reads it. The
  // slash in 'a/b' is encoded as %2F in the key.
  if (stored) localStorage.setItem('zuno.voice-input.v1.a%2Fb', JSON.stringify(stored));
  store.setUserId('a/b');
}

it.each([
  [{ enabled: true, consent: { protocolVersion: '1.12' } }, { enabled: true }],
  [{ enabled: true, consent: { protocolVersion: 1.12 } }, { enabled: false }],
  [{ enabled: true, shortcutWindows: 'space', speakingMode: 'shout', localTimeoutMs: '5' }, DEFAULTS],
  [
    { localProbeUrl: 'ftp://a', localTranscribeUrl: ' HTTP://b:1 ' },
    { ...DEFAULTS, localTranscribeUrl: 'http://b:1/' },
  ],
  [['a list'], DEFAULTS],
])('reads %j', (stored, expected) => {
  signIn(stored);
  expect(store.get()).toMatchObject(expected);
  // Another user must see none of the first one's settings.
  store.setUserId('somebody else');
  expect(store.get()).toEqual(DEFAULTS);
});

it('follows another window, and does not write back what that has switched off', () => {
  signIn({ enabled: true, consent: { protocolVersion: '1.12' } });
  const key = 'zuno.voice-input.v1.a%2Fb';
  // Writing past the store leaves its copy stale, as a write by another window would.
  localStorage.setItem(key, JSON.stringify({ ...store.get(), enabled: false }));
  // Browsers don't send this event to the window that wrote, so the test sends it. Without it, the
  // next `set` would store `enabled: true` again from the old copy.
  window.dispatchEvent(new StorageEvent('storage', { key }));
  store.set({ speakingMode: 'hold' });
  expect(store.stored).toMatchObject({ enabled: false, speakingMode: 'hold' });
});

it('fails aloud, and changes nothing, when the storage refuses', () => {
  signIn();
  const listener = vi.fn();
  const unsubscribe = store.subscribe(listener);
  // Blocked only after signing in and subscribing, so the refused write is the one thing that
  // could call the listener.
  blockStorage();
  expect(() => store.set({ speakingMode: 'hold' })).toThrow();
  unsubscribe();
  expect([store.get(), listener.mock.calls]).toEqual([DEFAULTS, []]);
});

// `space` and `local` tell which takeover still happens. A chosen microphone stops the first but
// not the second, as it touches no local field. The address 'none' is not accepted as a value, yet
// naming the field already counts as a choice.
it.each<[string, () => unknown, { space: boolean; local: boolean }]>([
  ['nothing', () => {}, { space: true, local: true }],
  ['a change by the program', () => store.setInternal({ microphoneDeviceId: '' }), { space: true, local: true }],
  ['a chosen microphone', () => store.set({ microphoneDeviceId: 'usb' }), { space: false, local: true }],
  ['an address that is none', () => store.set({ localProbeUrl: 'none' }), { space: false, local: false }],
  ['a record of an older client', () => signIn({ localTimeoutMs: 10_000 }), { space: false, local: true }],
  ['a reset', () => store.reset(), { space: false, local: false }],
])('takes over old settings after %s', (_, arrange, migrates) => {
  signIn();
  arrange();
  migrateLegacySpaceSetting(1, 'acme');
  // The timeout of -1 is dropped, so the default stays, and the address gains its final slash.
  migrateServerConfig({ enabled: true, timeout_ms: -1, probe_url: 'http://near' });
  expect(store.get()).toMatchObject({
    ...DEFAULTS,
    microphoneDeviceId: expect.any(String),
    ...(migrates.space && {
      enabled: true,
      shortcutWindows: 'shift-left',
      shortcutMacos: 'shift-left',
      speakingMode: 'hold',
    }),
    ...(migrates.local && { localEnabled: true, localProbeUrl: 'http://near/' }),
  });
  // Taken over or refused, the migration has had its turn.
  expect(needsLocalConfigMigration()).toBe(false);
});

it('switches nothing on without a user, or for a switch that is not exactly 1', () => {
  store.setUserId('');
  migrateLegacySpaceSetting(1, 'acme');
  expect(store.get().enabled).toBe(false);
  signIn();
  for (const value of [0, 2, '1']) migrateLegacySpaceSetting(value, 'acme');
  expect(store.get().enabled).toBe(false);
});
