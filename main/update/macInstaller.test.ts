/*
 * Runs the macOS install script in a shell, with functions in place of the system's tools, and
 * compares what it leaves behind. install lays out an old bundle and an archive of the new one,
 * then gives installMacZipUpdate a launch callback that rewrites the script and runs it to its
 * end. The outcome combines the exit code, the bundles on the disk, the version that was opened
 * and the error that the next start would report. The last test covers refusals that come before
 * the script is written.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, it } from 'vitest';
import { installMacZipUpdate } from './macInstaller';
import { readMacInstallError } from './macInstallResult';
import { createTestHost } from './testing/testHost';

/** Shell functions in place of the system's tools. A bundle's files simply hold what the tool would print. */
const STAND_INS = {
  ditto: 'if [ "$1 $2" = "-x -k" ]; then tar -xf "$3" -C "$4"; else cp -R "$1" "$2"; fi',
  PlistBuddy: 'grep "^$2=" "$3" | cut -d = -f 2',
  lipo: '[ "$1" = -archs ] && cat "$2"',
  codesign:
    'if [ "$1" = -dv ]; then cat "$2/signature" >&2; else [ "$1 $2 $3" = "--verify --deep --strict" ] && [ -f "$4/signature" ]; fi',
  ps: 'echo "/usr/bin/tail -f $target/Contents/MacOS/log"',
  mv: 'command mv "$@"',
  open: 'cat "$1/version" >"$HOME/opened"',
  sleep: ':',
};

/**
 * Each line is a PlistBuddy command, an equals sign and the answer; the fake PlistBuddy greps for
 * the command and cuts out what follows.
 */
const plist = (id: string, version: string) =>
  `Print :CFBundleIdentifier=${id}\nPrint :CFBundleShortVersionString=${version}\nPrint :CFBundleExecutable=main\n`;

/**
 * The property list says v2.0.0 while install asks for 2.0.0, so a successful swap also needs the
 * leading v to be accepted.
 */
const NEW_BUNDLE = {
  version: 'new',
  signature: 'Identifier=app\nTeamIdentifier=TEAM1\n',
  'Contents/Info.plist': plist('com.example.app', 'v2.0.0'),
  'Contents/MacOS/main': 'x86_64 arm64',
};

interface Scenario {
  bundleName?: string;
  /** Null leaves a file out. */
  files?: Partial<Record<keyof typeof NEW_BUNDLE, string | null>>;
  /**
   * Shell function bodies that replace the entries of the same name in STAND_INS.
   */
  tools?: Partial<typeof STAND_INS>;
  /**
   * 'missing' deletes the archive before the script runs, and 'damaged' overwrites it with plain
   * text that tar cannot unpack.
   */
  archive?: 'missing' | 'damaged';
  /**
   * Makes the script wait for the process that runs the tests, which is sure to outlive it.
   */
  appKeepsRunning?: boolean;
}

// Blanks, quotes and patterns in the name must not confuse the script.
const BUNDLE = "穗澜's [$1] App.app";

/**
 * The parent folder is made even for a null entry, so a bundle without its executable still has
 * the folder Contents/MacOS.
 */
function writeFiles(folder: string, files: Record<string, string | null>): void {
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    if (content !== null) writeFileSync(join(folder, name), content);
  }
}

async function install({ bundleName = BUNDLE, files, tools, archive, appKeepsRunning }: Scenario) {
  const host = createTestHost((home) => ({ execPath: join(home, 'Applications', BUNDLE, 'Contents/MacOS/main') }));
  const { home, updateFolder } = host;
  const zipPath = join(updateFolder, 'new.zip');
  writeFiles(join(home, 'Applications', BUNDLE), { version: 'old' });
  // A result of an earlier run. It must not survive a new one: after a success nothing may be
  // reported, and after a failure only the new code.
  writeFiles(updateFolder, { 'last-macos-update-result.txt': '99\n' });
  // bundleName changes only the bundle in the archive; the installed one keeps the name BUNDLE.
  writeFiles(join(home, 'release', bundleName), { ...NEW_BUNDLE, ...files });
  execFileSync('tar', ['-cf', zipPath, '-C', join(home, 'release'), '.']);
  if (archive === 'missing') rmSync(zipPath);
  if (archive === 'damaged') writeFileSync(zipPath, 'damaged');

  let exitCode: number | null = null;
  // spawnSync in this callback blocks until the script has ended, so exitCode and the files are
  // final once installMacZipUpdate resolves.
  await installMacZipUpdate(zipPath, '2.0.0', host, async (shell, [scriptFile = '', ...args]) => {
    const functions = Object.entries({ ...STAND_INS, ...tools }).map(([name, body]) => `${name}() { ${body}; }\n`);
    // A command called by its full path would bypass the shell functions. The folder is cut off
    // where a word and then a blank or the end of the text follow: the argument '/bin/ps' becomes
    // 'ps'.
    const withoutToolFolders = (text: string) => text.replace(/(?:\/usr)?\/(?:bin|libexec)\/(?=\w+( |$))/g, '');
    writeFileSync(scriptFile, functions.join('') + withoutToolFolders(readFileSync(scriptFile, 'utf8')));
    // spawnSync returns only after the child has ended, so this is the id of a process that has
    // already quit.
    const pid = String(appKeepsRunning ? process.pid : spawnSync('true').pid);
    const scriptArgs = args.map((value) => (value === String(process.pid) ? pid : withoutToolFolders(value)));
    // HOME leads the fake open to the test's home, where it writes the file 'opened' that is read
    // below.
    exitCode = spawnSync(shell, [scriptFile, ...scriptArgs], { env: { PATH: process.env.PATH, HOME: home } }).status;
  });

  // Maps each entry beside the application to its version. Anything the script forgot there would
  // show up as an extra key or fail for want of a version file.
  const bundles = readdirSync(join(home, 'Applications')).map((name) => [
    name.replace(BUNDLE, 'bundle'),
    readFileSync(join(home, 'Applications', name, 'version'), 'utf8'),
  ]);
  return {
    exitCode,
    bundles: Object.fromEntries(bundles),
    opened: existsSync(join(home, 'opened')) && readFileSync(join(home, 'opened'), 'utf8'),
    reported: (await readMacInstallError(updateFolder))?.message,
    left: readdirSync(updateFolder).sort(),
  };
}

// In the second case every rename is followed by a TERM signal to the script's own shell, and the
// result must still be the same.
it.each<[string, Scenario]>([
  ['undisturbed', {}],
  ['when it is told to end between the renames', { tools: { mv: 'command mv "$@"; kill -TERM $$' } }],
])('swaps the bundles, keeps a backup and opens the new version: %s', async (_, scenario) => {
  expect(await install(scenario)).toEqual({
    exitCode: 0,
    bundles: { bundle: 'new', 'bundle.previous-update': 'old' },
    opened: 'new',
    reported: undefined,
    left: ['last-macos-update.log'],
  });
});

// Each row spoils one thing and names the exit code for it. Near misses are included: x86_64h must
// not pass for x86_64, nor may TEAM12, followed by a second line with the right team, pass for
// TEAM1. On the full disk the copy is made but reported as failed, so it has to be removed again.
// When the second rename fails, the old bundle must be back under its own name.
it.each<[number, string, Scenario]>([
  [10, 'no archive', { archive: 'missing' }],
  [12, 'a damaged archive', { archive: 'damaged' }],
  [12, 'no bundle in the archive', { bundleName: 'folder' }],
  [13, 'another name', { bundleName: 'Other.app' }],
  [14, 'no property list', { files: { 'Contents/Info.plist': null } }],
  [15, 'another identifier', { files: { 'Contents/Info.plist': plist('com.example.other', '2.0.0') } }],
  [15, 'an unreadable property list', { tools: { PlistBuddy: 'return 1' } }],
  [16, 'another version', { files: { 'Contents/Info.plist': plist('com.example.app', '2.0.1') } }],
  [24, 'no executable', { files: { 'Contents/MacOS/main': null } }],
  [24, 'another processor', { files: { 'Contents/MacOS/main': 'x86_64h arm64' } }],
  [17, 'no signature', { files: { signature: null } }],
  [18, 'another team', { files: { signature: 'TeamIdentifier=TEAM12\nTeamIdentifier=TEAM1\n' } }],
  [19, 'a full disk', { tools: { ditto: `${STAND_INS.ditto}; [ "$1" = -x ]` } }],
  [20, 'a helper that stays', { tools: { ps: 'echo "$target/Contents/MacOS/helper --type=gpu"' } }],
  [20, 'no process list', { tools: { ps: 'return 1' } }],
  [21, 'an immovable bundle', { tools: { mv: 'return 1' } }],
  [22, 'a failing second rename', { tools: { mv: '[ "$1" != "$temporary" ] && command mv "$@"' } }],
  [23, 'an application that does not quit', { appKeepsRunning: true }],
])('fails with %i for %s and opens the old version', async (code, _, scenario) => {
  const { left, ...outcome } = await install(scenario);
  expect(outcome).toEqual({
    exitCode: code,
    bundles: { bundle: 'old' },
    opened: 'old',
    reported: expect.stringContaining(`failed with code ${code}. See `),
  });
  // Whether the archive is kept is left open here, but the install folder with the script and the
  // staging area must be gone.
  expect(left.filter((name) => name !== 'new.zip')).toEqual(['last-macos-update-result.txt', 'last-macos-update.log']);
});

// All three are refused before the install folder is made, which is why the update folder must be
// empty. No launch callback is needed, because none of them gets that far.
it.each([
  [{ execPath: '/usr/bin/suilan' }, { message: 'Current executable is not inside a macOS app bundle' }],
  [{ execPath: '/nonexistent/A.app/Contents/MacOS/a' }, { code: 'updater-permission-denied' }],
  [{ arch: 'ia32' }, { code: 'updater-architecture-mismatch' }],
])('does not start the script with %j', async (overrides, failure) => {
  const host = createTestHost((home) => ({ execPath: join(home, 'A.app/Contents/MacOS/a'), ...overrides }));
  await expect(installMacZipUpdate('new.zip', '2.0.0', host)).rejects.toMatchObject(failure);
  expect(readdirSync(host.updateFolder)).toEqual([]);
});
