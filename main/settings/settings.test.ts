/*
 * Exercises the three settings jobs through the page's channels, each on a test shell with its own
 * files and system. The desktop settings are followed from file to effect, then through changes,
 * refusals and rollbacks. Keep-awake is checked for which file decides and for the number of
 * blockers held. The last table covers the system's settings panes, including names that must open
 * nothing.
 */
import { mkdirSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import {
  IPC_DESKTOP_SETTINGS_GET,
  IPC_DESKTOP_SETTINGS_SET,
  IPC_KEEP_AWAKE_GET,
  IPC_KEEP_AWAKE_SET,
  IPC_OPEN_SYSTEM_SETTINGS,
} from '@shared/channels';
import { describe, expect, test, vi } from 'vitest';
import { PROFILE, startTestShell } from '../testing/testShell';

function refuse(): never {
  throw new Error('refused by the system');
}

describe('desktop settings', () => {
  const FILE = 'desktop-settings.json';
  const DEFAULTS = { zoomFactor: 1, launchAtLogin: true, showOnTray: true, closeBehavior: 'background' };
  const CHANGED = { zoomFactor: 0.8, launchAtLogin: false, showOnTray: false, closeBehavior: 'quit' };

  // A file that exists but lacks `launchAtLogin: true` turns the login start off, while one that
  // can't be parsed counts as a fresh installation. 1.5 is not an offered zoom, so it becomes 1,
  // and a `showOnTray` of 0 is not `false`, so the tray stays.
  test.each([
    ['{broken', DEFAULTS],
    [{ zoomFactor: 1.5 }, { ...DEFAULTS, launchAtLogin: false }],
    [
      { launchAtLogin: 'true', showOnTray: 0, closeBehavior: 'QUIT' },
      { ...DEFAULTS, launchAtLogin: false },
    ],
    [CHANGED, CHANGED],
  ])('the file %j is read and applied', async (content, expected) => {
    const { page, app } = await startTestShell({ system: 'windows', files: { [`${PROFILE}/${FILE}`]: content } });
    expect(await page.invoke(IPC_DESKTOP_SETTINGS_GET)).toEqual(expected);
    expect([app.startsAtLogin(), page.zoomFactor]).toEqual([expected.launchAtLogin, expected.zoomFactor]);
  });

  // By default the program starts at login, so the start itself calls the refused function.
  test('a system that refuses the login item does not stop the start', async () => {
    const { window, desktop } = await startTestShell({
      system: 'windows',
      prepare: ({ app }) => vi.spyOn(app, 'setStartsAtLogin').mockImplementation(refuse),
    });
    expect([window.isVisible(), desktop.trays.length]).toEqual([true, 1]);
  });

  test('a change keeps the other fields, is written whole and takes effect', async () => {
    const { page, app, readFile } = await startTestShell({ system: 'macos' });
    const expected = { ...DEFAULTS, zoomFactor: 1.1, launchAtLogin: false };
    // The unknown key `x` must reach neither the answer nor the file.
    expect(await page.invoke(IPC_DESKTOP_SETTINGS_SET, { launchAtLogin: false, zoomFactor: 1.1, x: 1 })).toEqual(
      expected,
    );
    // Compares the text, so the order of the fields and the indentation count too.
    expect(readFile(FILE)).toBe(JSON.stringify(expected, null, 2));
    expect([app.startsAtLogin(), page.zoomFactor]).toEqual([false, 1.1]);
  });

  // Each patch fails a different check. In the third the zoom is valid, yet it must not be taken
  // over without the rest.
  test.each([
    [[], 'invalid desktop settings'],
    [{ zoomFactor: '1' }, 'invalid zoom factor'],
    [{ zoomFactor: 0.8, showOnTray: null }, 'invalid desktop setting'],
    [{ closeBehavior: 'hide' }, 'invalid close behavior'],
  ])('the patch %j is refused with "%s"', async (patch, message) => {
    const { page } = await startTestShell();
    await expect(page.invoke(IPC_DESKTOP_SETTINGS_SET, patch)).rejects.toHaveProperty('message', message);
    expect(await page.invoke(IPC_DESKTOP_SETTINGS_GET)).toEqual(DEFAULTS);
  });

  test('a change that cannot be applied or written leaves everything as it was', async () => {
    const { page, app, home, readFile } = await startTestShell({ system: 'windows' });
    // Refuses once only: the change is written, fails while being applied, and the rollback then
    // writes the defaults again.
    vi.spyOn(app, 'setStartsAtLogin').mockImplementationOnce(refuse);
    await expect(page.invoke(IPC_DESKTOP_SETTINGS_SET, CHANGED)).rejects.toThrow('refused by the system');
    expect(JSON.parse(readFile(FILE))).toEqual(DEFAULTS);

    rmSync(join(home, PROFILE, FILE));
    // A directory in the file's place makes every write fail, including the one of the rollback,
    // whose error must not hide the first.
    mkdirSync(join(home, PROFILE, FILE));
    await expect(page.invoke(IPC_DESKTOP_SETTINGS_SET, CHANGED)).rejects.toThrow('EISDIR');
    expect([await page.invoke(IPC_DESKTOP_SETTINGS_GET), page.zoomFactor]).toEqual([DEFAULTS, 1]);
    expect(readdirSync(join(home, PROFILE)).filter((name) => name.endsWith('.tmp'))).toEqual([]);
  });
});

describe('keep awake', () => {
  const FILE = `${PROFILE}/keep-awake.json`;
  const LEGACY = { [`${PROFILE}/settings.json`]: { keepAwake: true } };

  // Each row adds an obstacle to the older file's "yes". A clear "no" in the newer file wins,
  // while a value of the wrong type or broken JSON is passed over. The last row makes
  // `keep-awake.json` a directory, which is there but unreadable, so the answer is false.
  test.each([
    [{}, false],
    [LEGACY, true],
    [{ ...LEGACY, [FILE]: { keepAwake: false } }, false],
    [{ ...LEGACY, [FILE]: { keepAwake: 'no' } }, true],
    [{ ...LEGACY, [FILE]: '{broken' }, true],
    [{ ...LEGACY, [`${FILE}/unreadable`]: '' }, false],
  ])('starts from %j as %s', async (files, expected) => {
    const { page, desktop } = await startTestShell({ files });
    expect([await page.invoke(IPC_KEEP_AWAKE_GET), desktop.awake]).toEqual([expected, Number(expected)]);
  });

  test('holds one blocker at most and keeps the other keys of its file', async () => {
    const { page, desktop, readFile } = await startTestShell({ files: { [FILE]: { other: 1 } } });
    // Each value comes twice: the repeated `true` must leave the count at 1, and the repeated
    // `false` at 0.
    for (const enabled of [true, true, false, false]) {
      expect([await page.invoke(IPC_KEEP_AWAKE_SET, enabled), desktop.awake]).toEqual([enabled, Number(enabled)]);
    }
    await expect(page.invoke(IPC_KEEP_AWAKE_SET, 1)).rejects.toThrow('keep-awake value must be boolean');
    expect(JSON.parse(readFile('keep-awake.json'))).toEqual({ other: 1, keepAwake: false });
  });
});

// `constructor` exists on every plain object, so a bare lookup in the address table would find
// something for it. Linux has no addresses at all.
test.each([
  ['macos', 'notifications', ['x-apple.systempreferences:com.apple.preference.notifications']],
  ['windows', 'microphone', ['ms-settings:privacy-microphone']],
  ['windows', 'constructor', []],
  ['linux', 'microphone', []],
] as const)('on %s the settings pane "%s" opens %j', async (system, pane, addresses) => {
  const { page, desktop } = await startTestShell({ system });
  expect(await page.invoke(IPC_OPEN_SYSTEM_SETTINGS, pane)).toBe(addresses.length > 0);
  expect(desktop.openedAddresses).toEqual(addresses);
  // From here on opening fails, and the page must get false instead of an error.
  desktop.openFailure = 'no handler';
  expect(await page.invoke(IPC_OPEN_SYSTEM_SETTINGS, pane)).toBe(false);
});
