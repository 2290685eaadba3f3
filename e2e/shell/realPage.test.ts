/*
 * Runs the program with the application's real page and follows features that need page and shell
 * together: a lasting login, requests to the network, a login of the wrong device kind, downloads
 * and video compression. The tests mostly act through the visible controls, and reach into the
 * page's storage or the bridge where no control would do. Results are checked on both sides, for
 * instance as a toast in the page and as a file on disk. Several tests start the program twice,
 * because what they check is what outlasts its end.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { VideoCompressProgress } from '@shared/desktopRecords';
import { expect } from 'vitest';
import { log, open } from '../chat/steps';
import { tab } from '../sidebar/steps';
import { test } from '../support/desktop';
import { loginForm, logOut, mainWindow, press, signIn, storages, stored } from '../support/steps';
import { startProxy, startSmallServer } from './smallServer';
import { makeLargeVideo, pickFiles, startSignedIn, xdotool } from './steps';

test('a login lasts over a restart until the user logs out', async ({ desktop }) => {
  const first = await startSignedIn(desktop, 'ann');
  await press(first, 'Settings');
  await press(first, 'Help and about');
  await press(first, 'Check for updates');
  await first.getByText('You are already on the latest version.').waitFor();
  xdotool(desktop, 'key', 'alt+F4');
  await expect.poll(() => desktop.isRunning()).toBe(false);

  const second = await desktop.start();
  await mainWindow(second).waitFor();
  await logOut(second);
  // The computer may be shut down two seconds later.
  await loginForm(second).pressSequentially('bo', { delay: 1000 });
  // The two letters took a second each, which makes up the two seconds. The logout has to be on
  // disk by now, or the next start would show the main window instead of the login form.
  await desktop.kill();

  await loginForm(await desktop.start()).waitFor();
});

test('the program asks nobody but its service', async ({ desktop }) => {
  const proxy = await startProxy(await startSmallServer());
  // A process gets its environment when it starts, so the proxy must be set before the program
  // runs. The proxy notes each request and tunnel, and an empty list at the end means that nobody
  // came to it.
  desktop.env.HTTP_PROXY = desktop.env.HTTPS_PROXY = `http://${proxy.address}`;
  const page = await startSignedIn(desktop, 'ann');
  await tab(page, 'Recent').click();
  await open(page, 'Launch');
  await desktop.quit();
  // The second start covers what the program does with a login it already has.
  await mainWindow(await desktop.start()).waitFor();
  expect(proxy.asked).toEqual([]);
});

test("a browser's login that is found in the window is replaced by signing in once", async ({ desktop, service }) => {
  const page = await desktop.start();
  await loginForm(page).waitFor();
  const { uid, token, name } = await service.signIn('ann');
  await page.evaluate(
    (session) => {
      // The page keeps the session under keys that end in the window's sid: with the sid “abc”,
      // the token goes to “tokenabc”. The address is asked first, then the session storage.
      const sid = new URLSearchParams(location.search).get('sid') ?? sessionStorage.getItem('zuno.session.sid');
      for (const [field, value] of Object.entries(session)) localStorage.setItem(field + sid, value);
      localStorage.setItem('zuno:onboarding:seen', 'seen');
    },
    { uid, token, name, login_provider: 'local', device_flag: '1' },
  );
  const lines: string[] = [];
  const deviceFlags: number[] = [];
  // Both listeners are in place before the reload, since the message and the first connection
  // belong to the page's start.
  page.on('console', (message) => lines.push(message.text()));
  page.on('websocket', (socket) =>
    socket.on('framesent', ({ payload }) => {
      const frame = JSON.parse(String(payload));
      if (frame.t === 'connect') deviceFlags.push(frame.deviceFlag);
    }),
  );

  // Waiting ends once the new document begins to arrive. How far its start has come is read from
  // the console lines.
  await page.reload({ waitUntil: 'commit' });
  await expect
    .poll(() => lines)
    .toContain('[im] device flag mismatch detected at startup (stored=1, expected=2); starting one-shot re-login');
  await signIn(page, 'ann');
  await mainWindow(page).waitFor();
  // The sign-in page may connect too, before it makes way for the main window.
  await expect.poll(() => [...new Set(deviceFlags)]).toEqual([2]);
  // A marker may lie in either storage, so the keys of both are put together. One left behind
  // would show that the one-time login was not brought to its end.
  const { local, session } = await storages(page);
  const markers = Object.keys({ ...local, ...session }).filter((key) => key.startsWith('zuno.device-flag-migration'));
  expect([await stored(page, 'device_flag'), markers]).toEqual(['2', []]);
});

test("the page's download is saved by the shell and reported with a toast", async ({ desktop, service }) => {
  // The files lie on a server of their own, so the download leads to another origin than that of
  // the service.
  const files = await startSmallServer();
  files.routes['/plan'] = (response) => response.writeHead(200, { 'content-type': 'text/html' }).end('the plan');
  for (const [path, name] of [
    ['plan', '../计划.html'],
    ['missing', 'gone.txt'],
  ]) {
    // The size fits “the plan”, which has eight characters. The second path has no route and is
    // answered with 404.
    const payload = { type: 8, name, size: 8, url: `${files.origin}/${path}` };
    await service.message({ from: 'bo', channel_id: 'launch', channel_type: 2, payload });
  }
  const page = await startSignedIn(desktop, 'ann');
  await tab(page, 'Recent').click();
  await open(page, 'Launch');
  const download = (name: string) =>
    log(page).getByRole('article').filter({ hasText: name }).getByRole('button', { name: 'Download' }).click();

  await download('计划.html');
  // The slash of the sent name has become an underscore, so “../计划.html” stays inside the
  // downloads folder instead of climbing out of it.
  await page.getByRole('status').getByText('.._计划.html').waitFor();
  expect(readFileSync(join(desktop.home, 'Downloads/穗澜/.._计划.html'), 'utf8')).toBe('the plan');

  await download('gone.txt');
  await page.getByRole('alert').getByText('gone.txt').waitFor();
});

test('a picked video is compressed over the bridge, and a small one is not', async ({ desktop }) => {
  const [large, small] = [join(desktop.home, '旅行.webm'), join(desktop.home, 'small.webm')];
  await makeLargeVideo(large);
  // The first 100,000 bytes of the large file are enough here, as this one is to be refused for
  // its size before its content matters.
  writeFileSync(small, readFileSync(large).subarray(0, 100_000));
  expect(readFileSync(large).length).toBeGreaterThan(8 * 1024 * 1024);

  const page = await desktop.start();
  await loginForm(page).waitFor();
  await page.evaluate(() => document.body.insertAdjacentHTML('beforeend', '<input type="file" multiple>'));
  await pickFiles(page, '[type=file]', [large, small]);
  // The paths may appear on the files some time after they were picked, and the compression below
  // needs the first one.
  await expect
    .poll(() => page.evaluate('[...document.querySelector("[type=file]").files].every((file) => file.path)'))
    .toBe(true);

  const { compressed, refused, progress } = await page
    .locator('input[type=file]')
    .evaluate(async (input: HTMLInputElement) => {
      const [first, second] = input.files as unknown as [File & { path: string }, File];
      const video = window.zunoDesktop?.video;
      const progress: VideoCompressProgress[] = [];
      // Subscribing comes before the job, or its first step, which is checked below, could be
      // lost.
      video?.onProgress((step) => progress.push(step));
      const result = await video?.compress({ jobId: 'j1', name: first.name, inputPath: first.path });
      if (!result?.ok) throw new Error(result?.reason);
      // Loading the result into a player shows that it is a readable video, and gives its length.
      const player = document.createElement('video');
      player.src = URL.createObjectURL(new Blob([new Uint8Array(result.data)]));
      await new Promise((resolve, reject) => Object.assign(player, { onloadedmetadata: resolve, onerror: reject }));
      return {
        compressed: { name: result.name, bytes: result.data.length, seconds: Math.round(player.duration) },
        refused: await video?.compress({ inputData: new Uint8Array(await second.arrayBuffer()) }),
        progress,
      };
    });
  expect(compressed).toMatchObject({ name: '旅行.mp4', seconds: 2 });
  // The source has more than 8 MiB, so a mere copy of it would fail this limit.
  expect(compressed.bytes).toBeLessThan(7.6 * 1024 * 1024);
  expect([progress[0]?.stage, progress.at(-1)]).toEqual(['crf', { jobId: 'j1', percent: 100, stage: 'done' }]);
  expect(refused).toEqual({ ok: false, reason: 'too-small' });
});
