import { isSecretKey } from '../../rules/secrets';

/** An environment variable or a request header. */
export interface KvEntry {
  key: string;
  value: string;
  /** Each user types the value; what stands here is never published. */
  userSupplied: boolean;
}

export const BLANK_ENTRY: KvEntry = { key: '', value: '', userSupplied: false };

export function entriesFromWire(
  values: Readonly<Record<string, string>> = {},
  userSupplied: readonly string[] = [],
): KvEntry[] {
  return Object.entries(values).map(([key, value]) => ({ key, value, userSupplied: userSupplied.includes(key) }));
}

/** Of two rows with one name the later one gives the value. */
export function entriesToWire(entries: readonly KvEntry[]) {
  const named = entries.map((entry) => ({ ...entry, key: entry.key.trim() })).filter(({ key }) => key !== '');
  // Names come from outside, and an assigned "__proto__" would be lost.
  const values = Object.fromEntries(named.map(({ key, value }) => [key, value]));
  return { values, userSupplied: [...new Set(named.filter((entry) => entry.userSupplied).map(({ key }) => key))] };
}

/** A name that looks like a secret's is left to the users, unless a value stands there already. */
export function renameEntry(entry: KvEntry, key: string): KvEntry {
  return { ...entry, key, userSupplied: entry.userSupplied || (entry.value === '' && isSecretKey(key)) };
}

/** The names whose value will be published although they look like secrets. */
export function sharedSecretKeys(entries: readonly KvEntry[]): string[] {
  const shared = entries.filter(({ key, value, userSupplied }) => !userSupplied && value !== '' && isSecretKey(key));
  return shared.map(({ key }) => key.trim()).filter(Boolean);
}
