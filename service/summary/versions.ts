/*
 * Keeps the short history of a text as an array with the newest version first. Adding changes that
 * array in place, and the two lookups throw a refusal instead of returning nothing.
 */
import { isoTime } from '../domain/time';
import type { Service } from '../service';
import { nextNumber } from '../store/table';
import { RefusalCode, refusal } from './envelope';
import { KEPT_VERSIONS, type Version } from './tasks';

export type NewVersion = Omit<Version, 'id' | 'number' | 'writtenAt'> & { writtenAt?: string };

/** Numbers go on counting when old versions drop out. */
export function addVersion(service: Service, versions: Version[], fields: NewVersion): Version {
  const id = nextNumber(service, 'summaryResult');
  // The order of the spread matters: a given writtenAt replaces the present time, while id and
  // number come last and can't be overridden. An empty list starts at number 1.
  const version = { writtenAt: isoTime(), ...fields, id, number: (versions[0]?.number ?? 0) + 1 };
  versions.unshift(version);
  // Cuts in place to the first three, since callers hold this same array.
  versions.splice(KEPT_VERSIONS);
  return version;
}

/** The newest version, if it is the one that the caller has seen. */
export function requireNewest(versions: Version[], id: number, number = versions[0]?.number): Version {
  // An empty list has no newest version and is refused like an outdated id.
  const [newest] = versions;
  if (newest?.id === id && newest.number === number) return newest;
  throw refusal(RefusalCode.conflict, '内容已更新，请刷新后重试', 'The content has changed meanwhile. Please refresh.');
}

export function getVersion(versions: Version[], id: string): Version {
  const version = versions.find((one) => String(one.id) === id);
  if (!version) throw refusal(RefusalCode.notFound, '该版本已不存在', 'This version is no longer kept.');
  return version;
}
