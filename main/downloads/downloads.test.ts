/*
 * Runs the download code in a test shell whose page, session and dialogs the tests control. A test
 * usually invokes the channel as the page would, then lets the session begin a download of the
 * same address, and compares the save path, the proposed dialog path and the statuses sent to the
 * page. The last group covers the stored settings: who may change them, and how older files are
 * read.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import {
  IPC_DOWNLOAD_DIRECTORY_CHOOSE,
  IPC_DOWNLOAD_SETTINGS_GET,
  IPC_DOWNLOAD_SETTINGS_SET,
  IPC_DOWNLOAD_URL,
} from '@shared/channels';
import { describe, expect, test, vi } from 'vitest';
import {
  createHome,
  PROFILE,
  settled,
  startTestShell,
  type TestShellOptions,
  useFakeClock,
} from '../testing/testShell';
import { sanitizeDownloadFilename } from './filenames';

const ADDRESS = 'https://files.example/a';
const FOLDER = 'downloads/穗澜';

async function start(options?: TestShellOptions) {
  const shell = await startTestShell(options);
  const { page, session, home } = shell;
  return {
    ...shell,
    inFolder: (name: string) => join(home, FOLDER, name),
    statuses: () => page.sent.map(({ payload }) => payload),
    // Plays both halves of a download: the page's request, then the session's report of it.
    // Requests are matched by address, so the shared address works as long as each one is taken up
    // before the next is made.
    async download(id: string, saveAs = false) {
      await page.invoke(IPC_DOWNLOAD_URL, ADDRESS, 'a.txt', id, saveAs);
      return session.beginDownload(page, [ADDRESS]);
    },
  };
}

// The two long names with short extensions both end at 238 bytes of UTF-8: 78 × 3 + 4 and 59 × 4 +
// 2. The cut falls between whole characters and spares the extension. In the last row, U+202E
// would reverse the display of what follows, so that an .exe looks like a .pdf.
test.each([
  ['../..\\etc/passwd', '.._.._etc_passwd'],
  [' a<b>:"c|?*\n.txt. . ', 'a_b___c____.txt'],
  [' . .. ', 'download'],
  [42, 'download'],
  ['Com1.txt', '_Com1.txt'],
  [`${'穗'.repeat(100)}.pdf`, `${'穗'.repeat(78)}.pdf`],
  [`${'😀'.repeat(70)}.a`, `${'😀'.repeat(59)}.a`],
  [`穗.${'x'.repeat(300)}`, `download.${'x'.repeat(239)}`],
  ['plan\u202efdp.exe', 'plan_fdp.exe'],
])('the file name %j becomes %j', (name, expected) => {
  expect(sanitizeDownloadFilename(name)).toBe(expected);
});

test('a download is found by an address of its redirect chain and reported to the page that asked', async () => {
  useFakeClock();
  const { page, session, inFolder, statuses } = await start();
  // The address is normalized before it is stored: scheme and host become lower case and the
  // default port goes. Otherwise it would not equal the address that the session reports.
  expect(await page.invoke(IPC_DOWNLOAD_URL, 'HTTPS://Files.example:443/a', '../a.txt', 'r1')).toBe('r1');
  expect(page.requestedDownloads).toEqual([ADDRESS]);

  const download = session.beginDownload(page, [ADDRESS, 'https://cdn.example/b']);
  download.progress(5, 10);
  // Passes the lifetime of a request. Had the timer not been cleared when the download began, an
  // "expired" status would turn up below.
  vi.advanceTimersByTime(60_000);
  download.finish();
  expect(download.savePath()).toBe(inFolder('.._a.txt'));
  const common = { id: 'r1', filename: '.._a.txt' };
  expect(statuses()).toEqual([
    { ...common, state: 'started' },
    { ...common, state: 'progress', receivedBytes: 5, totalBytes: 10 },
    { ...common, state: 'completed' },
  ]);
});

test('a name is taken by a file, or by a download for as long as it runs', async () => {
  const { download, inFolder, statuses } = await start({ files: { [`${FOLDER}/a.txt`]: '' } });
  // The file on disk holds "a.txt", so the first download gets "a (1).txt" and the second, while
  // the first still runs, "a (2).txt".
  const [first, second] = [await download('1'), await download('2')];
  first.finish('interrupted');
  expect(statuses().at(-1)).toEqual({ id: '1', filename: 'a (1).txt', state: 'failed' });
  // The first download has ended without leaving a file, so the third may use "a (1).txt" again.
  const paths = [first, second, await download('3')].map((each) => each.savePath());
  expect(paths).toEqual(['a (1).txt', 'a (2).txt', 'a (1).txt'].map(inFolder));
});

test('a name that the user chose is taken too, while that download runs', async () => {
  const { download, inFolder } = await start();
  // The user accepts the name that the dialog proposes.
  (await download('1', true)).setSavePath(inFolder('a.txt'));
  expect((await download('2')).savePath()).toBe(inFolder('a (1).txt'));
});

test('no dialog proposes a name that another running download has, or is about to get', async () => {
  const { download, page, session, inFolder } = await start({ files: { [`${FOLDER}/a.txt`]: '' } });
  const first = await download('1', true);
  // The blob download has no request behind it and still takes part in the numbering. The existing
  // "a.txt" does not count for a dialog, so the first proposal keeps that name.
  const proposed = [first, await download('2', true), session.beginDownload(page, ['blob:x'], 'a.txt')];
  expect(proposed.map(({ dialogPath }) => dialogPath)).toEqual(['a.txt', 'a (1).txt', 'a (2).txt'].map(inFolder));
  // The user has chosen another name.
  first.setSavePath(inFolder('b.txt'));
  // Once the user has picked "b.txt", that path replaces the proposal, and "a.txt" is free to be
  // proposed again.
  expect((await download('3', true)).dialogPath).toBe(inFolder('a.txt'));
});

test('requests for one address are served in their order, and one that is left over expires', async () => {
  useFakeClock();
  const { page, session, statuses } = await start();
  for (const id of ['1', '2']) await page.invoke(IPC_DOWNLOAD_URL, ADDRESS, 'a.txt', id);
  session.beginDownload(page, [ADDRESS]);
  vi.advanceTimersByTime(60_000);
  // Request 2 has expired by now, so this download matches nothing and reports no status.
  session.beginDownload(page, [ADDRESS]);
  expect(statuses()).toEqual([
    { id: '1', filename: 'a.txt', state: 'started' },
    { id: '2', filename: '', state: 'expired' },
  ]);
});

test('only a download with a dialog can be cancelled; any other has failed', async () => {
  const { page, download, inFolder, statuses } = await start();
  // Without a dialog the user had no way to cancel, so the same outcome counts as a failure.
  (await download('plain')).finish('cancelled');
  (await download('save-as', true)).finish('cancelled');
  await page.invoke(IPC_DOWNLOAD_SETTINGS_SET, { askBeforeSaving: true });
  const asked = await download('asked');
  asked.finish('cancelled');
  // With a dialog the shell sets no save path itself; it only proposes one.
  expect([asked.savePath(), asked.dialogPath]).toEqual(['', inFolder('a.txt')]);
  expect(statuses()).toMatchObject([
    { state: 'started' },
    { state: 'failed' },
    { state: 'cancelled' },
    { state: 'cancelled' },
  ]);
});

// A file stands where the folder should be, so making the folder throws and the shell cancels the
// download. The page hears of it through the download's end, which is why the test waits before it
// looks at the statuses.
test('a folder that cannot be made fails the download', async () => {
  const { download, statuses } = await start({ files: { [FOLDER]: 'a file' } });
  expect((await download('1')).outcome).toBe('cancelled');
  await settled();
  expect(statuses()).toEqual([{ id: '1', filename: 'a.txt', state: 'failed' }]);
});

test('a download that nobody asked the shell for is never saved without a question', async () => {
  const { page, session, inFolder } = await start();
  await expect(page.invoke(IPC_DOWNLOAD_URL, 'file:///etc/passwd')).rejects.toThrow('invalid download URL');
  // The refused request left nothing pending, so this download falls to the dialog under its own
  // cleaned name.
  const download = session.beginDownload(page, ['file:///etc/passwd'], '../x');
  expect([page.requestedDownloads, download.savePath(), download.dialogPath]).toEqual([[], '', inFolder('.._x')]);
});

describe('the settings', () => {
  const FILE = 'download-settings.json';

  test('take their folder from the native dialog only', async () => {
    const { page, dialogs, inFolder, readFile } = await start();
    // This is the folder already in use, and it is refused all the same: the mere presence of the
    // key decides.
    await expect(page.invoke(IPC_DOWNLOAD_SETTINGS_SET, { directory: inFolder('') })).rejects.toThrow(
      'selected natively',
    );
    // Null does not trigger the default of a missing key, so it reaches the type check and fails
    // there.
    await expect(page.invoke(IPC_DOWNLOAD_SETTINGS_SET, { askBeforeSaving: null })).rejects.toThrow(
      'invalid download setting',
    );
    // No folder has been set for the dialog yet, so the choice comes back empty and the settings
    // stay.
    expect(await page.invoke(IPC_DOWNLOAD_DIRECTORY_CHOOSE)).toEqual({
      directory: inFolder(''),
      askBeforeSaving: false,
    });

    dialogs.folder = '/chosen';
    expect(await page.invoke(IPC_DOWNLOAD_DIRECTORY_CHOOSE)).toEqual({ directory: '/chosen', askBeforeSaving: false });
    expect(readFile(FILE)).toBe(JSON.stringify({ version: 1, directory: '/chosen', askBeforeSaving: false }, null, 2));
  });

  test('stay as they are when they cannot be written', async () => {
    // A file below the settings path turns that path into a folder, which makes the write fail.
    // The new value is taken over only after a successful write, so the old one remains.
    const { page } = await start({ files: { [`${PROFILE}/${FILE}/in-the-way`]: '' } });
    await expect(page.invoke(IPC_DOWNLOAD_SETTINGS_SET, { askBeforeSaving: true })).rejects.toThrow();
    expect(await page.invoke(IPC_DOWNLOAD_SETTINGS_GET)).toMatchObject({ askBeforeSaving: false });
  });

  test.each([
    ['an old file', PROFILE, undefined, FOLDER, 1],
    ['a current file', PROFILE, 1, 'downloads/Shared Files', 1],
    ['an old file that awaits its migration', 'appData/Pelmark', undefined, FOLDER, undefined],
  ])('read the former default folder from %s', async (_name, profile, version, folder, storedVersion) => {
    const home = createHome({ [`${PROFILE}/occupied`]: '' });
    mkdirSync(join(home, profile), { recursive: true });
    // An undefined version is left out of the JSON, which gives the file its old form.
    writeFileSync(
      join(home, profile, FILE),
      JSON.stringify({ version, directory: join(home, 'downloads/Shared Files') }),
    );
    const { page, readFile } = await start({ home });
    expect(await page.invoke(IPC_DOWNLOAD_SETTINGS_GET)).toMatchObject({ directory: join(home, folder) });
    // The old file has been rewritten with version 1, but the one awaiting its migration is left
    // untouched.
    expect(JSON.parse(readFile(FILE)).version).toBe(storedVersion);
  });
});
