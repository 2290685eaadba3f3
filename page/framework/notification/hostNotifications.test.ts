// @vitest-environment node
import { expect, onTestFinished, test } from 'vitest';
import { getHostNotificationDecision, installNotificationProvider } from './hostNotifications';

const ALL_ON = { version: 1, desktopNotifications: true, soundNotifications: true, quickMuteScope: 'popup' };

// Each row gives the preferences, the quick mute, and the expected popup and sound. Scope `popup`
// spares the sound under quick mute, while `all` silences both. Version 2 and null fail the
// validation, which ends in silence and not in undefined.
test.each([
  [ALL_ON, false, [true, true]],
  [ALL_ON, true, [false, true]],
  [{ ...ALL_ON, quickMuteScope: 'all' }, true, [false, false]],
  [{ ...ALL_ON, version: 2 }, false, [false, false]],
  [null, false, [false, false]],
])('the host says %j and quick mute is %s', async (preferences, active, expected) => {
  onTestFinished(installNotificationProvider({ getPreferences: async () => preferences }));
  const decision = await getHostNotificationDecision(() => ({ active }));
  expect([decision?.showPopup, decision?.playSound]).toEqual(expected);
});

test('a provider that goes while it is asked is silent, and after it the caller decides', async () => {
  const dispose = installNotificationProvider({ getPreferences: async () => ALL_ON });
  const asked = getHostNotificationDecision(() => ({ active: false }));
  // The call is already waiting for the preferences, so the check after that wait finds its
  // provider disposed and throws, which becomes silence.
  dispose();
  expect(await asked).toEqual({ showPopup: false, playSound: false });
  expect(await getHostNotificationDecision(() => ({ active: false }))).toBeUndefined();
});
