/*
 * Drives the updater as a page would, by messages from test windows, against a local updater
 * service and a scratch folder. setUp joins these parts and opens a first main window; the tests
 * then send a message, wait for the event that answers it, and compare the events, the files and
 * the calls to quit. Where timing matters, a test takes over a single reply with hold and decides
 * when its head and body go out. The cases cover checking, which windows are served, downloading
 * and the handover to installation.
 */
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import type { ServerResponse } from 'node:http';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import type { SystemName } from '@platform/types';
import { SHELL_DOCUMENT_URL } from '@shared/shellDocument';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { createPageWindows } from '../testing/pageWindows';
import { scratchFolder } from '../testing/scratchDisk';
import { setUpUpdater } from './setUpUpdater';
import { startUpdaterService } from './testing/updaterService';

/**
 * With 1000 bytes every 10 bytes are one percent, so the first 250 must be reported as 25.
 */
const PACKAGE = Buffer.alloc(1000, 'package');
/**
 * The Linux package is no AppImage, so it is handed to the desktop to open instead of replacing a
 * running image.
 */
const PACKAGE_NAMES = { linux: 'suilan.deb', macos: 'suilan.zip', windows: 'suilan.exe' };

async function setUp({ system = 'linux' as SystemName, configured = true } = {}) {
  const service = await startUpdaterService(PACKAGE_NAMES[system], PACKAGE);
  const shell = { ...createPageWindows({ system }), userData: scratchFolder() };
  const updateFolder = join(shell.userData, 'updates');
  mkdirSync(updateFolder);
  const info = vi.spyOn(console, 'info');
  const quitApp = vi.fn();
  // The user agrees to quit unless a test overrides a single answer.
  const acceptsLoss = vi.fn(async () => true);
  const updater = setUpUpdater({
    ...shell,
    config: {
      appId: 'com.example.app',
      updaterApiUrl: configured ? service.url : undefined,
      updaterCodeSigningTeamId: '',
      updaterWindowsPublisherName: '',
    },
  });

  function openWindow({ main = true } = {}) {
    const window = shell.openWindow();
    const { contents } = window;
    // Only this call makes a window known to the updater, so a window opened with main: false
    // stays a stranger to it.
    if (main) updater.checkUpdate(window, { acceptsLoss, quitApp });
    // Listens from the moment of the call and for one event only; an event that was sent earlier
    // is missed.
    const next = (channel: string) => new Promise((resolve) => contents.bridgeHost.once(channel, resolve));
    return {
      contents,
      next,
      /** Sends a message and waits for the event that is to answer it. */
      ask(message: string, answer: string, ...values: unknown[]) {
        // The listener has to be in place before the message goes out, or a quick answer would be
        // lost.
        const event = next(answer);
        contents.sendFromPage(message, ...values);
        return event;
      },
      /** Every event so far; errors by their code. */
      heard: () => contents.sent.map(({ channel, payload }) => Object(payload).code ?? channel),
      progress: () =>
        contents.sent.filter(({ channel }) => channel === 'download-progress').map(({ payload }) => payload),
    };
  }

  const page = openWindow();
  // For outcomes that no event tells the page about, such as a failed silent check. It searches
  // every line recorded so far, so an earlier line with the same start also counts.
  const logged = (start: string) =>
    expect.poll(() => info.mock.calls.some(([line]) => line.startsWith(start)), { timeout: 15_000 }).toBe(true);
  return { service, platform: shell.platform, updateFolder, acceptsLoss, quitApp, page, openWindow, logged };
}

async function setUpWithPendingUpdate(options?: { system: SystemName }) {
  const world = await setUp(options);
  await world.page.ask('check-update', 'update-available');
  return world;
}

/**
 * Only the timeouts are faked. Sockets and files go on working in real time, so a test can await
 * real traffic between two jumps of the clock.
 */
const useFakeClock = () => vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
afterEach(() => void vi.useRealTimers());

it('a reply that never ends fails the check before it fills the memory', async () => {
  const { service, page } = await setUp();
  // 3 MiB are more than the 2 MiB that a reply may have, and as the response is never ended, only
  // the cap can finish the check.
  service.onCheck = (response) => response.write(Buffer.alloc(3 * 1024 * 1024, ' '));
  expect(await page.ask('check-update', 'update-error')).toEqual({
    code: 'check-failed',
    message: 'Updater response is too large',
  });
});

it('a package that is compressed on its way arrives whole', async () => {
  const { service, page } = await setUpWithPendingUpdate();
  const packed = gzipSync(PACKAGE);
  // The repeated text packs into far fewer than 1000 bytes. If the announced length were applied
  // to the unpacked bytes, the download would fail for exceeding it.
  service.onDownload = (response) =>
    response.writeHead(200, { 'content-encoding': 'gzip', 'content-length': packed.length }).end(packed);
  const { filePath } = Object(await page.ask('update-app', 'update-downloaded'));
  expect(readFileSync(filePath)).toEqual(PACKAGE);
});

describe('a check', () => {
  it('tells of an update even when silent, and sends no credentials', async () => {
    const { service, page } = await setUp();
    service.offer.mandatory = true;
    expect(await page.ask('check-update', 'update-available', { silent: true })).toEqual({
      version: '2.0.0',
      releaseNotes: 'Faster.',
      releaseDate: '2026-01-31',
      url: service.offer.url,
      forceUpdate: true,
    });
    expect(service.requests[0]?.headers).toMatchObject({ accept: 'application/json' });
    expect(service.requests[0]?.headers.cookie).toBeUndefined();
  });

  it.each<[string, (response: ServerResponse) => unknown]>([
    ['an error status', (response) => response.writeHead(503).end('{}')],
    ['a body that is not JSON', (response) => response.end('<html>')],
    ['a redirect', (response) => response.writeHead(302, { location: '/updater/elsewhere' }).end()],
    ['a dropped connection', (response) => response.destroy()],
  ])('reports %s unless it is silent', async (_, answer) => {
    const { service, page, logged } = await setUp();
    void service.hold('onCheck').then(answer);
    page.contents.sendFromPage('check-update', { silent: true });
    // The silent failure reaches only the log. Waiting for it here ensures that the first check is
    // over before the second begins, so the single event at the end belongs to the second.
    await logged('[updater] check failed');
    // The earlier hold was used up by the first request, so the second needs its own.
    void service.hold('onCheck').then(answer);
    await page.ask('check-update', 'update-error');
    expect(page.heard()).toEqual(['check-failed']);
  });

  it('gives up on a head that takes 30 s, but waits for a slow body', async () => {
    const { service, page } = await setUp();
    useFakeClock();
    const failure = page.ask('check-update', 'update-error');
    await service.hold('onCheck');
    // The head has not been sent, so this jump reaches the time limit exactly.
    vi.advanceTimersByTime(30_000);
    await failure;

    // The spy gives access to the promise that the updater itself is waiting for.
    const fetch = vi.spyOn(globalThis, 'fetch');
    const offer = page.ask('check-update', 'update-available');
    const response = await service.hold('onCheck');
    vi.advanceTimersByTime(29_999);
    // Sends the head without a body, one millisecond before the limit.
    response.flushHeaders();
    // The updater began to wait for this promise first, so its timer is already cleared when the
    // test continues. Without this wait the next jump could still abort the request.
    await fetch.mock.results[0]?.value;
    vi.advanceTimersByTime(60_000);
    // Lets the service give its usual answer on the response that was held back.
    service.onCheck(response);
    await offer;
    expect(page.heard()).toEqual(['check-failed', 'update-available']);
  });

  it('forgets a withdrawn update, and drops the late answer of an older check', async () => {
    const { service, page, logged } = await setUpWithPendingUpdate();
    page.contents.sendFromPage('check-update');
    // This check stays unanswered while a newer one is made and finds that the update has been
    // withdrawn.
    const late = await service.hold('onCheck');
    void service.hold('onCheck').then((response) => response.writeHead(204).end());
    await page.ask('check-update', 'update-not-available');
    // Version 1.0 is not newer than the running 1.0.0, so the log gets a line that shows when the
    // late reply has been dealt with.
    late.end(JSON.stringify({ ...service.offer, version: '1.0' }));
    await logged('[updater] ignoring non-newer version 1.0; current=1.0.0');
    // Had the withdrawn update been remembered, this would start a download instead of failing.
    await page.ask('update-app', 'update-error');
    expect(page.heard()).toEqual(['update-available', 'update-not-available', 'no-pending-update']);
  });

  it('says that no service is configured only when the user asked', async () => {
    const { page } = await setUp({ configured: false });
    // This message must bring no event, so the one error heard below belongs to the check that is
    // not silent.
    page.contents.sendFromPage('check-update', { silent: true });
    await page.ask('check-update', 'update-error');
    expect(page.heard()).toEqual(['updater-api-not-configured']);
  });

  it('reports a failed macOS installation once, before its own answer', async () => {
    const { updateFolder, openWindow } = await setUp({ system: 'macos' });
    const resultFile = join(updateFolder, 'last-macos-update-result.txt');
    // The install script leaves its exit code in this form; the line break must not get into the
    // message.
    writeFileSync(resultFile, '17\n');
    const page = openWindow();
    page.contents.sendFromPage('check-update', { silent: true });
    // The second check, although it finds the same window, must not repeat the failure.
    await page.ask('check-update', 'update-available', { silent: true });
    expect(page.heard()).toEqual(['macos-install-failed', 'update-available']);
    expect(page.contents.sent[0]?.payload).toMatchObject({
      message: `macOS update installer failed with code 17. See ${updateFolder}/last-macos-update.log`,
    });
    // The file is removed without any event to wait for, hence the polling.
    await expect.poll(() => existsSync(resultFile), { timeout: 15_000 }).toBe(false);
  });
});

it('serves only the trusted page of the latest main window', async () => {
  const { service, page: former, openWindow } = await setUp();
  // The new main window takes the place of the former one, and the extra window was never
  // announced to the updater.
  const [main, extra] = [openWindow(), openWindow({ main: false })];
  // The right window, but with a foreign page in it: its messages must be ignored as well.
  await main.contents.load('https://foreign.example/');
  for (const { contents } of [former, extra, main]) {
    contents.sendFromPage('check-update');
    contents.sendFromPage('update-app');
  }
  // The same window is served again as soon as it shows the application's own page.
  await main.contents.load(SHELL_DOCUMENT_URL);
  await main.ask('check-update', 'update-available');
  expect([former.heard(), extra.heard(), main.heard()]).toEqual([[], [], ['update-available']]);
  // The six ignored messages must not have reached the service either.
  expect(service.requests).toHaveLength(1);
});

describe('a download', () => {
  it('reports percents up to 99, then 100, opens the verified package and quits', async () => {
    const { service, platform, updateFolder, quitApp, page } = await setUpWithPendingUpdate();
    const downloaded = page.ask('update-app', 'update-downloaded');
    const response = await service.hold('onDownload');
    response.writeHead(200, { 'content-length': 1000 }).write(PACKAGE.subarray(0, 250));
    // The rest is held back until 25 has been reported. Sent at once, both parts could arrive as
    // one chunk and 25 would be skipped.
    while ((await page.next('download-progress')) !== 25);
    response.end(PACKAGE.subarray(250));

    const filePath = join(updateFolder, 'suilan.deb');
    expect(await downloaded).toMatchObject({ version: '2.0.0', filePath });
    // All 1000 bytes are reported as 99 at first; 100 follows only after the digest has matched
    // and the file has its final name.
    expect(page.progress()).toEqual([0, 25, 99, { percent: 100, downloadedBytes: 1000, totalBytes: 1000 }]);
    expect(readFileSync(filePath)).toEqual(PACKAGE);
    // The application quits after the page has been told of the download, so this may still be to
    // come.
    await expect.poll(() => quitApp).toHaveBeenCalledOnce();
    expect(platform.desktop.openedFiles).toEqual([filePath]);
  });

  it('installs nothing while the user would rather finish something', async () => {
    const { platform, acceptsLoss, quitApp, page } = await setUpWithPendingUpdate();
    // Applies to one question only: the second attempt meets the default answer and goes through.
    acceptsLoss.mockResolvedValueOnce(false);
    expect(await page.ask('update-app', 'update-error')).toMatchObject({ code: 'download-cancelled' });
    expect([platform.desktop.openedFiles, quitApp.mock.calls]).toEqual([[], []]);
    await page.ask('update-app', 'update-downloaded');
    await expect.poll(() => quitApp).toHaveBeenCalledOnce();
  });

  it('counts bytes when no length is announced, and accepts a SHA-256', async () => {
    const { service, page } = await setUp();
    Object.assign(service.offer, { signature: null, sha256: createHash('sha256').update(PACKAGE).digest('hex') });
    // Writing before the end sends the body in chunks, without a content-length.
    service.onDownload = (response) => response.write(PACKAGE, () => response.end());
    await page.ask('check-update', 'update-available');
    await page.ask('update-app', 'update-downloaded');
    // The strict comparison also tells a missing field from an undefined one: totalBytes must be
    // absent when no length is known.
    expect(page.progress()).toStrictEqual([
      { percent: -1, downloadedBytes: 0 },
      { percent: -1, downloadedBytes: 1000 },
      { percent: 100, downloadedBytes: 1000 },
    ]);
  });

  // Sends only the head, so the download has to fail on the announced length alone, without
  // waiting for a body.
  const announce = (length: number) => (response: ServerResponse) =>
    response.writeHead(200, { 'content-length': length }).flushHeaders();

  // The length of 2 * 1024 ** 3 + 1 is one byte above the limit. In the last row the package lacks
  // its first byte but the reply is complete in itself, so only the digest can reveal it.
  it.each<[string, (response: ServerResponse) => unknown]>([
    ['status 404', (response) => response.writeHead(404).end()],
    ['fetch failed', (response) => response.writeHead(302, { location: '/packages/other.deb' }).end()],
    ['content-length is invalid', announce(0)],
    ['too large', announce(2 * 1024 ** 3 + 1)],
    ['checksum mismatch', (response) => response.end(PACKAGE.subarray(1))],
  ])('fails with "%s", leaves nothing and can be tried again', async (message, answer) => {
    const { service, updateFolder, quitApp, page } = await setUpWithPendingUpdate();
    // Spoils one reply only; the second attempt below gets the proper package.
    void service.hold('onDownload').then(answer);
    expect(await page.ask('update-app', 'update-error')).toMatchObject({ message: expect.stringContaining(message) });
    expect(readdirSync(updateFolder)).toEqual([]);
    expect(quitApp).not.toHaveBeenCalled();
    await page.ask('update-app', 'update-downloaded');
  });

  // With 0 chunks not even a head arrives, so the time must already run while the request is
  // waiting. With 2 chunks the transfer lasts 239,998 ms before it falls silent, which it survives
  // only if each chunk starts the time afresh.
  it.each([0, 2])('bears with a slow service, but not with 120 s of silence after %i chunks', async (chunks) => {
    const { service, updateFolder, page } = await setUpWithPendingUpdate();
    useFakeClock();
    const failure = page.ask('update-app', 'update-error');
    const response = await service.hold('onDownload');
    for (let sent = 1; sent <= chunks; sent++) {
      vi.advanceTimersByTime(119_999);
      response.write('x');
      // The clock may move on only when the chunk has been handled; before that the old timer
      // would still be running and would fire.
      while (Object(await page.next('download-progress')).downloadedBytes !== sent);
    }
    vi.advanceTimersByTime(120_000);
    expect(await failure).toEqual({ message: 'Update download timed out', code: 'download-timeout' });
    expect(readdirSync(updateFolder)).toEqual([]);
  });

  it('runs alone, and can be cancelled', async () => {
    const { service, updateFolder, page, logged } = await setUpWithPendingUpdate();
    page.contents.sendFromPage('check-update');
    // A check that began before the download and is answered in the middle of it.
    const lateCheck = await service.hold('onCheck');
    // With only a head sent, the download stays open until it is cancelled.
    service.onDownload = (response) => response.flushHeaders();
    await page.ask('update-app', 'download-progress');

    // Between them, this message and the check below must bring one refusal and one repetition of
    // the progress, as the list of events shows.
    page.contents.sendFromPage('update-app');
    await page.ask('check-update', 'update-error');
    // The old version again serves to get a line into the log. The download must outlast this
    // answer, since it is cancelled only afterwards.
    lateCheck.end(JSON.stringify({ ...service.offer, version: '1.0' }));
    await logged('[updater] ignoring');
    await page.ask('cancel-update-download', 'update-error');
    expect(page.heard().filter((event) => event.startsWith('download-'))).toEqual([
      'download-progress',
      'download-in-progress',
      'download-progress',
      'download-cancelled',
    ]);
    expect(readdirSync(updateFolder)).toEqual([]);
  });

  it('is told whole to a page that is loaded in the middle of it', async () => {
    const { service, page } = await setUp();
    service.offer.mandatory = true;
    await page.ask('check-update', 'update-available');
    void service.hold('onDownload').then((response) => {
      // The response is not ended, so the download is still at 25 percent when the page is loaded
      // anew.
      response.writeHead(200, { 'content-length': 1000 }).write(PACKAGE.subarray(0, 250));
    });
    page.contents.sendFromPage('update-app');
    while ((await page.next('download-progress')) !== 25);

    await page.contents.load(SHELL_DOCUMENT_URL);
    // Empties the list in place, so that only what the newly loaded page is told gets compared.
    page.contents.sent.length = 0;
    // Even a silent check has to bring both: first the update, with its mandatory mark, and then
    // the progress so far.
    await page.ask('check-update', 'download-progress', { silent: true });
    expect(page.contents.sent).toMatchObject([
      { channel: 'update-available', payload: { version: '2.0.0', forceUpdate: true } },
      { channel: 'download-progress', payload: 25 },
    ]);
    // Ends the open transfer, which would otherwise outlive the test.
    await page.ask('cancel-update-download', 'update-error');
  });

  it.each([
    ['linux', 'update-failed'],
    ['macos', 'updater-misconfigured'],
    ['windows', 'updater-misconfigured'],
  ] as const)('keeps the program running on %s when the package cannot be installed', async (system, code) => {
    const { platform, quitApp, page } = await setUpWithPendingUpdate({ system });
    platform.desktop.openFailure = system === 'linux' ? 'no handler' : '';
    await page.ask('update-app', 'update-error');
    // The download itself succeeds and is announced; the error that follows concerns only the
    // installation.
    expect(page.heard().slice(-2)).toEqual(['update-downloaded', code]);
    expect(platform.desktop.openedFiles).toEqual([]);
    expect(quitApp).not.toHaveBeenCalled();
  });
});
