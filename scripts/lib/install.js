import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { oneAtATime } from './oneAtATime.js';
import { findProgram, Refusal, root, run, warnOfRefusal } from './run.js';
import { unlessUpToDate } from './stamp.js';

const BROWSERS = ['chromium', 'google-chrome-stable', 'google-chrome'];
// On Ubuntu `chromium-browser` only starts the snap.
if (!existsSync('/snap/bin/chromium')) BROWSERS.push('chromium-browser');

export const findChromium = () => findProgram(...(process.env.ZUNO_BROWSER ? [process.env.ZUNO_BROWSER] : BROWSERS));

/** Debian's browser that opens no windows. Journeys also run without it, but take a quarter longer. */
export const findWindowlessBrowser = () =>
  process.env.ZUNO_BROWSER ? undefined : findProgram('chromium-headless-shell');

/** @param {string} pattern */
const hasFont = (pattern) => Boolean(spawnSync('fc-list', [pattern]).stdout?.length);

/** Debian's name of each thing that the project needs of the system, and how to tell that it is there. */
const SYSTEM_PACKAGES = {
  chromium: findChromium,
  'chromium-headless-shell': () => findProgram('chromium-headless-shell'),
  ffmpeg: () => findProgram('ffmpeg'),
  'fonts-noto-cjk': () => hasFont(':lang=zh-cn'),
  'fonts-noto-color-emoji': () => hasFont(':color=true'),
  xvfb: () => findProgram('Xvfb'),
  openbox: () => findProgram('openbox'),
  xdotool: () => findProgram('xdotool'),
  zenity: () => findProgram('zenity'),
  openssl: () => findProgram('openssl'),
  curl: () => findProgram('curl'),
};

/** @typedef {keyof typeof SYSTEM_PACKAGES} SystemPackage */

/** @type {SystemPackage[]} */
export const FOR_RUNNING = ['chromium', 'ffmpeg', 'fonts-noto-cjk', 'fonts-noto-color-emoji'];
/** @type {SystemPackage[]} */
export const FOR_TESTING = [...FOR_RUNNING, 'xvfb', 'openbox', 'xdotool', 'zenity', 'openssl', 'curl'];
/** @type {SystemPackage[]} */
export const FOR_FASTER_TESTS = ['chromium-headless-shell'];

/** npm's own list of what it has put into a folder. */
const INSTALLED = 'node_modules/.package-lock.json';

/**
 * Whether the packages of the lock file are there, whoever has installed them.
 * @param {string} folder
 */
export function hasPackages(folder) {
  if (!existsSync(join(folder, INSTALLED))) return false;
  /** @type {Record<string, { version?: string, optional?: boolean }>[]} */
  const [wanted = {}, present = {}] = ['package-lock.json', INSTALLED].map(
    (file) => JSON.parse(readFileSync(join(folder, file), 'utf8')).packages,
  );
  // npm leaves out what is optional and meant for other systems.
  return Object.entries(wanted).every(
    ([path, { version, optional }]) => path === '' || (present[path] ? present[path].version === version : optional),
  );
}

export async function installPackages() {
  if (hasPackages(root)) return;
  await oneAtATime(join(root, 'node_modules'), async () => {
    if (hasPackages(root)) return;
    // Interrupted, npm would leave the list of what it was about to replace.
    rmSync(join(root, INSTALLED), { force: true });
    // Interrupted, it would go on for a minute and then remove what the next command has installed meanwhile.
    await run('npm', ['ci', '--include=dev', '--no-audit', '--no-fund'], { isRepeatable: true });
  });
}

/** @param {SystemPackage[]} packages */
const missingOf = (packages) => packages.filter((name) => !SYSTEM_PACKAGES[name]());

const mayInstall = () => process.getuid?.() === 0 && Boolean(findProgram('apt-get'));

/**
 * Installs what is missing where it may (as root on a Debian system) and refuses with the list of what still is.
 * @param {SystemPackage[]} needed
 */
export async function installSystemPackages(needed) {
  let missing = missingOf(needed);
  if (missing.length > 0 && mayInstall()) {
    await oneAtATime('apt-get', () => installWithApt(missingOf(needed)));
    missing = missingOf(needed);
  }
  if (missing.length === 0) return;
  const onUbuntu = missing.includes('chromium')
    ? ' (on Ubuntu without chromium, which is no package there: install Google Chrome)'
    : '';
  throw new Refusal(
    `Missing on this machine; on Debian or Ubuntu run: sudo apt-get install ${missing.join(' ')}${onUbuntu}`,
  );
}

/**
 * Installs what is missing where it may, and does without it elsewhere. What can't be had is asked for only once.
 * @param {SystemPackage[]} welcome
 */
export async function tryToInstall(welcome) {
  const missing = missingOf(welcome);
  if (missing.length === 0 || !mayInstall()) return;
  const install = () => oneAtATime('apt-get', () => installWithApt(missing)).catch(warnOfRefusal);
  await unlessUpToDate(join(root, 'node_modules/.asked'), missing, install);
}

/** @param {SystemPackage[]} packages */
async function installWithApt(packages) {
  if (packages.length === 0) return;
  console.log(`Installing ${packages.join(', ')}`);
  const env = { DEBIAN_FRONTEND: 'noninteractive' };
  await run('apt-get', ['update', '-qq'], { env });
  // The system may be installing its own updates.
  const options = ['-y', '-qq', '--no-install-recommends', '-o', 'DPkg::Lock::Timeout=600'];
  // One name that apt doesn't know would keep it from installing all others.
  const known = packages.filter((name) => spawnSync('apt-cache', ['show', name]).stdout?.length);
  await run('apt-get', ['install', ...options, ...known], { env });
}
