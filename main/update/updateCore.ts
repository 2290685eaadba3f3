import type { SystemName } from '@platform/types';

const PACKAGE_EXTENSIONS: Record<SystemName, readonly string[]> = {
  macos: ['.zip'],
  windows: ['.exe'],
  linux: ['.appimage', '.deb', '.rpm'],
};

const LOCAL_HOSTS = new Set(['localhost', '127.0.0.1', '[::1]']);

/** Plain http is acceptable only where it never leaves the machine. */
export function isLocalhostHttpUrl(url: URL): boolean {
  return url.protocol === 'http:' && LOCAL_HOSTS.has(url.hostname);
}

/** The service's base address with a trailing slash. Throws for an address that updates must not come from. */
export function normalizeUpdaterApiBaseUrl(value: string): string {
  const url = new URL(value);
  if (url.protocol !== 'https:' && !isLocalhostHttpUrl(url)) {
    throw new Error('Updater API URL must be https, or http on localhost');
  }
  if (url.search || url.hash) throw new Error('Updater API URL must not include query or hash');
  // A bare "?" or "#" reads as empty, yet would stay in the text and swallow the path that is appended to it.
  url.search = '';
  url.hash = '';
  return url.href.endsWith('/') ? url.href : `${url.href}/`;
}

export function buildUpdaterCheckUrl(options: {
  updaterApiUrl: string;
  version: string;
  platform: SystemName;
}): string {
  const { updaterApiUrl, version, platform } = options;
  return `${normalizeUpdaterApiBaseUrl(updaterApiUrl)}${platform}/${encodeURIComponent(version)}`;
}

export function isAllowedUpdaterPackageUrl(url: URL, platform: SystemName): boolean {
  return findPackageExtension(url, platform) !== undefined;
}

/** The package's extension in lower case. */
export function getUpdaterPackageExtension(url: string, platform: SystemName): string {
  const extension = findPackageExtension(new URL(url), platform);
  if (!extension) throw new Error('Updater package extension does not match current platform');
  return extension;
}

function findPackageExtension(url: URL, platform: SystemName): string | undefined {
  const path = decodePath(url).toLowerCase();
  return PACKAGE_EXTENSIONS[platform].find((extension) => path.endsWith(extension));
}

function decodePath(url: URL): string {
  try {
    return decodeURIComponent(url.pathname);
  } catch {
    throw new Error('Updater response url path is malformed');
  }
}

/** Only plain versions are compared: a pre-release is never offered, and never replaced. */
export function isNewerVersion(candidate: string, current: string): boolean {
  const offered = parsePlainVersion(candidate);
  const running = parsePlainVersion(current);
  if (!offered || !running) return false;
  for (let index = 0; index < Math.max(offered.length, running.length); index++) {
    const difference = (offered[index] ?? 0) - (running[index] ?? 0);
    if (difference !== 0) return difference > 0;
  }
  return false;
}

function parsePlainVersion(text: string): number[] | undefined {
  const digits = /^v?(\d+(?:\.\d+){0,3})$/i.exec(text.trim())?.[1];
  return digits?.split('.').map(Number);
}
