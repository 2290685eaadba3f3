/*
 * Drives voice input in the desktop shell with the Right Alt key, first tapped and then held, and
 * checks that the focus stays in the message field.
 */
import { expect } from 'vitest';
import { findChromium } from '../../scripts/lib/install.js';
import { field, open } from '../chat/steps';
import { choice, closeSettings, openSettings, toggle } from '../settings/steps';
import { startSignedIn } from '../shell/steps';
import { FAKE_DEVICES } from '../support/browser';
import { test } from '../support/desktop';
import { press } from '../support/steps';
import { dictate, speak } from './steps';

test('in the shell Right Alt dictates, tapped or held, and opens no menu', async ({ desktop, service }) => {
  // The shell starts this small script as its browser. It runs Chromium with the fake devices and
  // passes on whatever arguments the shell gave.
  desktop.env.ZUNO_BROWSER = desktop.installCommand('humming', `exec '${findChromium()}' ${FAKE_DEVICES} "$@"`);
  // One answer per dictation, in order. The second begins with a space, so the two join to "tapped
  // and held".
  await service.voice({ say: ['tapped', ' and held'] });
  const page = await startSignedIn(desktop, 'ann');
  await page.getByRole('tab', { name: 'Recent' }).click();
  await open(page, 'Launch');
  await openSettings(page, 'Voice input');
  await toggle(page, 'Voice input').click();
  await press(page, 'Agree and turn on');
  await choice(page, 'Speaking mode').waitFor();
  await closeSettings(page);
  await field(page).click();
  await dictate(page);

  await openSettings(page, 'Voice input');
  await choice(page, 'Speaking mode').selectOption('hold');
  await closeSettings(page);
  await field(page).click();
  await page.keyboard.down('AltRight');
  await speak(page);
  await page.keyboard.up('AltRight');
  await field(page).getByText('tapped and held').waitFor();
  // Had Alt opened a menu, the focus would have left the field and the count would be 0.
  expect(await field(page).and(page.locator(':focus')).count()).toBe(1);
});
