/*
 * Takes an AppImage through an update against a fake updater service whose answers the test holds
 * back and sends by hand. One test spoils a download, lets the next one through and follows the
 * restart into the new image; the other has the check itself fail. Both point the page's
 * configuration at the service before the program starts.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect } from 'vitest';
import { buildFakeAppImage, readImageVersion } from '../../main/update/testing/fakeAppImage';
import { startUpdaterService } from '../../main/update/testing/updaterService';
import { test } from '../support/desktop';
import { mainWindow, press } from '../support/steps';
import { startSignedIn, useUpdater } from './steps';

test('an AppImage with a wrong byte is refused, and the right one restarts signed in', async ({ desktop }) => {
  const folder = join(desktop.home, 'Applications');
  const image = join(folder, 'Suilan.AppImage');
  // The new image creates the first file to show that it runs, then waits for the second, for
  // about 30 seconds at most (300 times 0.1). In between, the test can look at the disk.
  const [started, mayGoOn] = [join(desktop.home, 'started'), join(desktop.home, 'may-go-on')];
  mkdirSync(folder);
  writeFileSync(image, buildFakeAppImage('1.0.0'), { mode: 0o755 });
  desktop.env.APPIMAGE = image;
  // A restart hands these to the new image, which is a command shell: it notes which image it is, and starts the program.
  const script = `cp /proc/$$/exe '${started}'; for _ in $(seq 300); do [ -e '${mayGoOn}' ] || sleep 0.1; done`;
  desktop.arguments.push('-c', `${script}; exec '${process.execPath}' '${desktop.program}'`);

  const update = buildFakeAppImage('2.0.0');
  const updater = await startUpdaterService('Suilan-2.0.0.AppImage', update);
  useUpdater(desktop, updater.url);
  const page = await startSignedIn(desktop, 'ann');
  const dialog = page.getByRole('dialog');
  await dialog.getByText('Faster.').waitFor();

  // Set up before the press, so that the request finds the test waiting.
  let download = updater.hold('onDownload');
  await press(page, 'Update');
  // Changes the byte at 1000 alone, as the end of fill is exclusive. The length stays right, so
  // only a check of the content can tell. Buffer.from copies, which keeps update whole for the
  // second try.
  (await download).end(Buffer.from(update).fill('!', 1000, 1001));
  await page
    .getByRole('alert')
    .getByText(/failed verification/)
    .waitFor();
  const left = () => [readImageVersion(image), readdirSync(folder), readdirSync(join(desktop.userData, 'updates'))];
  expect(left()).toEqual(['1.0.0', ['Suilan.AppImage'], []]);

  download = updater.hold('onDownload');
  await press(page, 'Update');
  const response = await download;
  // Announces the full length but holds back the last byte, so the progress stands at 99% until
  // the test goes on.
  response.writeHead(200, { 'content-length': update.length }).write(update.subarray(0, -1));
  await dialog.getByText('99%').waitFor();
  // From here on the service has nothing new, so the restarted program isn't offered the update
  // again.
  updater.onCheck = (check) => check.writeHead(204).end();
  response.end(update.subarray(-1));
  await expect.poll(() => existsSync(started) && readFileSync(started).equals(update), { timeout: 30_000 }).toBe(true);
  expect(left()).toEqual(['2.0.0', ['Suilan.AppImage', 'Suilan.AppImage.previous-update'], []]);

  const restarted = await desktop.attachAfter(() => writeFileSync(mayGoOn, ''));
  await mainWindow(restarted).waitFor();
  // The previous image goes only after the new program has started, hence the poll.
  await expect.poll(left).toEqual(['2.0.0', ['Suilan.AppImage'], []]);
});

test('an updater service that is down goes unnoticed until the user asks', async ({ desktop }) => {
  const updater = await startUpdaterService('Suilan.AppImage', Buffer.of());
  updater.onCheck = (response) => response.destroy();
  useUpdater(desktop, updater.url);
  const page = await startSignedIn(desktop, 'ann');
  // Waits until the check has failed; without this, the missing alert below would prove nothing.
  await expect.poll(() => desktop.log).toContain('[updater] check failed');
  await press(page, 'Settings');
  await page.getByRole('radio', { name: '简体中文' }).click();
  expect(await page.getByRole('alert').count()).toBe(0);

  await press(page, '帮助与关于');
  await press(page, '检查更新');
  await page.getByRole('alert').getByText('检查更新失败，请稍后重试').waitFor();
});
