/*
 * Checks settings that only the desktop program has: the interface scale, the hosts whose links
 * open without a question, and the update dialog. The tests watch the program from outside as
 * well, through the window's geometry, the list of addresses handed to the browser and an update
 * service of their own.
 */
import { expect } from 'vitest';
import { startUpdaterService } from '../../main/update/testing/updaterService';
import { answerDialog, startSignedIn, useUpdater, xdotool } from '../shell/steps';
import { test } from '../support/desktop';
import { mainWindow, press, shows } from '../support/steps';
import { centre, choice, goTo, openSettings } from './steps';

/**
 * The program is started twice in that test, which gets 120 seconds for it.
 */
const TWO_STARTS = { timeout: 120_000 };
const QUESTION = 'Open this link in the browser?';

test(
  'the scale lasts over a restart and moves no window, and a host that is no longer trusted is asked for again',
  TWO_STARTS,
  async ({ desktop, service }) => {
    const first = await startSignedIn(desktop, 'ann');
    await openSettings(first, 'App behavior');
    // The line with the window's number is cut off, because a new window after the restart has
    // another one. What is left can be compared as text.
    const geometry = () =>
      xdotool(desktop, 'getactivewindow', 'getwindowgeometry', '--shell').replace(/^WINDOW=.*/, '');
    const usual = geometry();
    await choice(first, 'Interface scale').selectOption('80%');
    await expect.poll(() => first.evaluate(() => devicePixelRatio)).toBeCloseTo(0.8);
    expect(await centre(first).getByText('Coming soon').count()).toBe(3);
    await desktop.quit();

    const page = await desktop.start();
    await mainWindow(page).waitFor();
    await openSettings(page, 'App behavior');
    expect(await choice(page, 'Interface scale').inputValue()).toBe('0.8');
    expect(geometry()).toBe(usual);

    // The void keeps evaluate from trying to hand back the window that open returns.
    const followLink = () => page.evaluate(() => void open('https://docs.example:8443/plan'));
    await followLink();
    // The question is a page of its own, found by its host name. Its checkbox must be ticked
    // before the answer, so that the host is remembered.
    await (await desktop.page((url) => url.hostname === 'tools.invalid')).getByRole('checkbox').check();
    await answerDialog(desktop, QUESTION, 'Open');
    await expect.poll(() => desktop.opened()).toHaveLength(1);
    await goTo(page, 'Trusted domains');
    // The port is part of the entry, so the trust is shown for this host and port together.
    await shows(page, 'docs.example:8443');
    await press(page, 'Remove');
    await page.getByText('No trusted domains yet.').waitFor();
    await followLink();
    await answerDialog(desktop, QUESTION, 'Cancel');

    await goTo(page, 'Help and about');
    await page.getByRole('link', { name: 'Product manual' }).click();
    // The first address opened is skipped. The manual must be the only one after it, which also
    // shows that the cancelled link was not opened.
    await expect.poll(() => desktop.opened().slice(1)).toEqual([`${service.origin}/product-docs`]);
  },
);

test('a forced update shows its notes as text only, and stays', async ({ desktop }) => {
  // The notes mix a table, an image, raw HTML, three kinds of links and a ticked task, to show
  // what is drawn from each.
  const notes = `| Part | Change |\n|---|---|\n| Search | Faster |\n\n![shot](https://docs.example/a.png) <b>raw</b>
[Script](javascript:x()) [Mail](mailto:a@docs.example) [More](https://docs.example/)\n\n- [x] Done`;
  const updater = await startUpdaterService('Suilan.AppImage', Buffer.of());
  const offer = { version: '99.0.0', url: `${updater.url}zuno.deb`, sha256: '0'.repeat(64), notes, forceUpdate: true };
  updater.onCheck = (response) => response.end(JSON.stringify(offer));
  // The address is set before the program is used, so its check for updates gets the offer above.
  useUpdater(desktop, updater.url);
  const page = await startSignedIn(desktop, 'ann');
  const dialog = page.getByRole('dialog', { name: 'Check for updates' });
  await dialog.getByRole('cell', { name: 'Faster' }).waitFor();
  await page.keyboard.press('Escape');
  // The text is looked for after Escape, which must not have closed a forced update.
  await dialog.getByText('Script').waitFor();
  // Only the https link stays a link; the script and mail ones are left as plain text.
  expect(await dialog.getByRole('link').allTextContents()).toEqual(['More']);
  expect(await dialog.locator('.vz-markdown :is(img, b)').count()).toBe(0);
  expect(await dialog.getByRole('checkbox').isChecked()).toBe(true);
  expect(await dialog.getByRole('button').allTextContents()).toEqual(['Quit Suilan', 'Update']);
});
