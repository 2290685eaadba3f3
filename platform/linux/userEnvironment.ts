import { spawnSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { isAbsolute, join } from 'node:path';

export function configDirectory(): string {
  const chosen = process.env.XDG_CONFIG_HOME;
  return chosen && isAbsolute(chosen) ? chosen : join(homedir(), '.config');
}

/** Desktops name this folder in the user's language and note it in `user-dirs.dirs`. */
export function downloadsDirectory(): string {
  try {
    const folders = readFileSync(join(configDirectory(), 'user-dirs.dirs'), 'utf8');
    const folder = /^XDG_DOWNLOAD_DIR="(.+)"$/m.exec(folders)?.[1]?.replace(/^\$HOME/, () => homedir());
    if (folder && isAbsolute(folder)) return folder;
  } catch {
    // Without the file the usual name holds.
  }
  return join(homedir(), 'Downloads');
}

export function userLocale(): string {
  const { LANGUAGE, LC_ALL, LC_MESSAGES, LANG } = process.env;
  const tag = /^[a-z]{2,3}(_[A-Z]{2})?/.exec(LANGUAGE || LC_ALL || LC_MESSAGES || LANG || '')?.[0];
  return tag?.replace('_', '-') ?? 'en-US';
}

let hasUtf8Locale: boolean | undefined;

/**
 * The environment for a program that gets paths or texts beyond ASCII. In a locale without UTF-8, or one that is named
 * but not installed, zenity refuses them and the browser silently stores nothing in its profile.
 */
export function utf8Environment(): NodeJS.ProcessEnv {
  if (hasUtf8Locale === undefined) {
    const { stdout, stderr } = spawnSync('locale', ['charmap'], { encoding: 'utf8' });
    hasUtf8Locale = stdout?.trim() === 'UTF-8' && !stderr;
  }
  return hasUtf8Locale ? process.env : { ...process.env, LC_ALL: 'C.UTF-8', LANGUAGE: userLocale().replace('-', '_') };
}
