import { join } from 'node:path';
import { parseHttpOrigin } from './addresses';
import { readJsonFile } from './jsonFile';
import { normalizeUpdaterApiBaseUrl } from './update/updateCore';
import { isFilledText, isRecord, textOf } from './values';

const DEFAULT_DESKTOP_UPDATER_API_PATH = '/api/v1/common/updater/';

/** What the build decides. These are trust decisions: the page supplies none of them and no channel changes them. */
export interface ZunoConfig {
  appId: string;
  /** Also names the user-data directory. */
  name: string;
  updaterApiUrl: string | undefined;
  updaterCodeSigningTeamId: string;
  updaterWindowsPublisherName: string;
  oidcApiOrigin: string | undefined;
  oidcEndSessionOrigins: ReadonlySet<string>;
}

type Environment = Record<string, string | undefined>;
/** Absent when there is no readable file, which is not the same as a file that lacks a key. */
type BuiltFile = Record<string, unknown> | undefined;

/** Reads the file that the page build wrote, with the environment as the fallback of development runs. Never throws. */
export function readConfig(pageFolder: string, env: Environment): ZunoConfig {
  const content = readJsonFile(join(pageFolder, 'desktop-config.json'));
  const built = content === undefined || isRecord(content) ? content : {};
  const oidcApiOrigin = parseHttpOrigin(built ? built.oidcApiOrigin : env.BUILD_API_URL);
  return {
    appId: 'com.zuno.suilan',
    name: '穗澜',
    updaterApiUrl: readUpdaterApiUrl(built, env),
    updaterCodeSigningTeamId: trimmed(built?.desktopUpdateSigningTeamId) || trimmed(env.DESKTOP_UPDATE_SIGNING_TEAM_ID),
    updaterWindowsPublisherName:
      trimmed(built?.desktopUpdateWindowsPublisherName) || trimmed(env.DESKTOP_UPDATE_WINDOWS_PUBLISHER_NAME),
    oidcApiOrigin,
    oidcEndSessionOrigins: new Set([...readEndSessionOrigins(built, env), ...toOrigins([oidcApiOrigin])]),
  };
}

function trimmed(value: unknown): string {
  return textOf(value).trim();
}

function readUpdaterApiUrl(built: BuiltFile, env: Environment): string | undefined {
  // A file without the key switches updates off; only a blank value asks for the fallbacks.
  if (built && typeof built.desktopUpdaterApiUrl !== 'string') return undefined;
  const serviceOrigin = parseHttpOrigin(env.BUILD_API_URL);
  const address =
    trimmed(built?.desktopUpdaterApiUrl) ||
    env.BUILD_DESKTOP_UPDATER_API_URL ||
    env.DESKTOP_UPDATER_API_URL ||
    (serviceOrigin && serviceOrigin + DEFAULT_DESKTOP_UPDATER_API_PATH);
  try {
    return address ? normalizeUpdaterApiBaseUrl(address) : undefined;
  } catch {
    return undefined;
  }
}

function readEndSessionOrigins(built: BuiltFile, env: Environment): string[] {
  const list = built?.oidcEndSessionOrigins;
  const fromFile = Array.isArray(list) && list.every((entry) => typeof entry === 'string') ? toOrigins(list) : [];
  return fromFile.length > 0 ? fromFile : toOrigins(env.BUILD_OIDC_TRUSTED_ORIGINS?.split(',') ?? []);
}

function toOrigins(addresses: unknown[]): string[] {
  return addresses.map(parseHttpOrigin).filter(isFilledText);
}
