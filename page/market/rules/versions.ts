import type { TextKey } from '@/framework/text/i18n';

export const DEFAULT_CREATE_VERSION = '0.1.0';

const VERSION_PATTERN = /^[0-9]{1,9}(\.[0-9]{1,9}){2}$/;

export function isValidVersion(text: string): boolean {
  return VERSION_PATTERN.test(text.trim());
}

/** Whether the next version stays the same or goes up. After an older free-form label any version may follow. */
export function isVersionForward(current: string | undefined, next: string): boolean {
  const [from, to] = [current?.trim() ?? '', next.trim()];
  if (from === to) return true;
  if (!isValidVersion(to)) return false;
  if (!isValidVersion(from)) return true;
  const [before, after] = [numbersOf(from), numbersOf(to)];
  const decisive = before.findIndex((number, index) => number !== after[index]);
  return decisive < 0 || (after[decisive] ?? 0) > (before[decisive] ?? 0);
}

type VersionErrorKey = Extract<TextKey, `skillMarket.plugin.version${string}`>;

/** The text for a version that may not follow the current one. With `stored`, an older free-form label may be kept. */
export function versionErrorKey(
  current: string | undefined,
  candidate: string,
  stored?: string,
): VersionErrorKey | undefined {
  if (!candidate.trim()) return undefined;
  if (!isValidVersion(candidate) && stored?.trim() !== candidate.trim()) {
    return 'skillMarket.plugin.versionFormatInvalid';
  }
  return isVersionForward(current, candidate) ? undefined : 'skillMarket.plugin.versionMustNotDecrease';
}

/** The version to propose after this one. */
export function nextPatch(version = ''): string {
  if (!isValidVersion(version)) return '1.0.0';
  const [major = 0, minor = 0, patch = 0] = numbersOf(version);
  return [major, minor, patch + 1].join('.');
}

/** The same for an edited skill, whose older free-form label stays as it is. */
export function bumpPatch(version: string): string {
  return isValidVersion(version) ? nextPatch(version) : version;
}

/** The same for a connector or an expert, whose versions were never checked: "v1.2.3-rc" also counts on. */
export function proposedVersion(current = ''): string {
  const parts = current.trim().replace(/^v/i, '').split('.');
  const numbers = parts.map((part) => Number.parseInt(part, 10));
  if (numbers.length !== 3 || numbers.some((number) => !(number >= 0))) return '1.0.0';
  const [major, minor, patch = 0] = numbers;
  return [major, minor, patch + 1].join('.');
}

const numbersOf = (version: string): number[] => version.trim().split('.').map(Number);
