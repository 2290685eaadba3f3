import { isoTime } from '../domain/time';
import type { Plugin } from './plugins';
import { invalidInput } from './refusals';

const VERSION = /^(\d{1,9})\.(\d{1,9})\.(\d{1,9})$/;

const numbersOf = (version: string) => VERSION.exec(version)?.slice(1).map(Number);

function isLower(version: string, current: string): boolean {
  const [wanted, stored] = [numbersOf(version), numbersOf(current)];
  if (!wanted || !stored) return false;
  const place = wanted.findIndex((number, index) => number !== stored[index]);
  return place >= 0 && Number(wanted[place]) < Number(stored[place]);
}

/** The version that a save stores. An older free label such as "2024-beta" may stay, but not be chosen. */
export function versionToSave(current: string, wanted = ''): string {
  const version = wanted.trim();
  return !version || version === current ? current : versionToSubmit(current, version);
}

/** The version under which a plugin is put up for review. */
export function versionToSubmit(current: string, wanted = ''): string {
  const version = wanted.trim() || current;
  if (!VERSION.test(version)) throw invalidInput('版本号格式为 1.0.1（三段数字）', 'A version looks like 1.0.1.');
  if (isLower(version, current)) throw invalidInput('版本号只能保持不变或递增', 'A version never goes down.');
  return version;
}

/** To be called whenever something new is listed. */
export function recordVersion(plugin: Plugin): void {
  const { version, changelog, ownerUid, versions } = plugin;
  if (versions[0]?.version === version && versions[0].changelog === changelog) return;
  versions.unshift({ version, changelog, createdBy: ownerUid, createdAt: isoTime() });
}
