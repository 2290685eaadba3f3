import { spawnSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { findProgram, Refusal, root, run } from './run.js';
import { unlessUpToDate } from './stamp.js';

export const findChromium = () => findProgram('chromium', 'chromium-browser', 'google-chrome');

/** @param {string} pattern */
const hasFont = (pattern) => Boolean(spawnSync('fc-list', [pattern]).stdout?.length);

/** Debian's name of each thing that the project needs of the system, and how to tell that it is there. */
const SYSTEM_PACKAGES = {
  chromium: findChromium,
  ffmpeg: () => findProgram('ffmpeg'),
  'fonts-noto-cjk': () => hasFont(':lang=zh-cn'),
  'fonts-noto-color-emoji': () => hasFont(':color=true'),
  xvfb: () => findProgram('Xvfb'),
  openbox: () => findProgram('openbox'),
  xdotool: () => findProgram('xdotool'),
  zenity: () => findProgram('zenity'),
  openssl: () => findProgram('openssl'),
};

/** @typedef {keyof typeof SYSTEM_PACKAGES} SystemPackage */

/** @type {SystemPackage[]} */
export const FOR_RUNNING = ['chromium', 'ffmpeg', 'fonts-noto-cjk', 'fonts-noto-color-emoji'];
/** @type {SystemPackage[]} */
export const FOR_TESTING = [...FOR_RUNNING, 'xvfb', 'openbox', 'xdotool', 'zenity', 'openssl'];

export function installPackages() {
  const lock = readFileSync(join(root, 'package-lock.json'), 'utf8');
  return unlessUpToDate(join(root, 'node_modules/.installed'), [lock, process.version], () =>
    run('npm', ['ci', '--include=dev', '--no-audit', '--no-fund']),
  );
}

/**
 * Installs what is missing where it may (as root on a Debian system) and refuses with the list elsewhere.
 * @param {SystemPackage[]} needed
 */
export async function installSystemPackages(needed) {
  const missing = needed.filter((name) => !SYSTEM_PACKAGES[name]());
  if (missing.length === 0) return;
  if (process.getuid?.() !== 0 || !findProgram('apt-get')) {
    throw new Refusal(`Missing on this machine; on Debian or Ubuntu run: sudo apt-get install ${missing.join(' ')}`);
  }
  console.log(`Installing ${missing.join(', ')}`);
  const env = { DEBIAN_FRONTEND: 'noninteractive' };
  await run('apt-get', ['update', '-qq'], env);
  await run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...missing], env);
}
