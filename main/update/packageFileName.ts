import type { SystemName } from '@platform/types';
import { getUpdaterPackageExtension } from './updateCore';

const MAX_NAME_LENGTH = 160;
const DEFAULT_EXTENSIONS: Record<SystemName, string> = { macos: '.zip', windows: '.exe', linux: '.AppImage' };

/** The name to save a package under. The service chooses it, so it is reduced to what can't leave the folder. */
export function getDownloadedUpdateFileName(url: string, version: string, platform: SystemName): string {
  const { name, extension } = readNameAndExtension(url, platform);
  const stem = safeStem(name, extension) || safeStem(`suilan-${version}${extension}`, extension);
  return stem.slice(0, MAX_NAME_LENGTH - extension.length) + extension;
}

function readNameAndExtension(url: string, platform: SystemName): { name: string; extension: string } {
  try {
    const extension = getUpdaterPackageExtension(url, platform);
    return { name: decodeURIComponent(new URL(url).pathname.split('/').at(-1) ?? ''), extension };
  } catch {
    return { name: '', extension: DEFAULT_EXTENSIONS[platform] };
  }
}

/** Empty when nothing usable stands before the extension. */
function safeStem(name: string, extension: string): string {
  const safe = name.replace(/[^\w. -]/g, '_').replace(/^\.+/, '');
  if (!safe.toLowerCase().endsWith(extension.toLowerCase())) return '';
  return safe.slice(0, -extension.length).replace(/[. ]+$/, '');
}
