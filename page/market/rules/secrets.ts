// The values of a connector's environment and headers. One that each user supplies travels as its own placeholder.

/** Stands in a stored package for a secret that was withheld. It is never a value. */
const SECRET_PLACEHOLDER = '__UPVL_PIHYBW_MYBSYARSPVP__';

const PLACEHOLDER_PATTERN = /^\$\{[A-Za-z0-9_]+\}$/;

const SECRET_KEY_PATTERN =
  /(authorization|token|key|secret|password|pwd|cookie|credential|auth|bearer|session|jwt|dsn|access|connection[-_]?string)$|^(passwd|pass|passphrase|pat|credentials|sessionid)$/i;

/** Whether a value under this name is probably a secret. */
export function isSecretKey(key: string): boolean {
  return SECRET_KEY_PATTERN.test(key.trim());
}

export function isPlaceholder(value: string): boolean {
  return PLACEHOLDER_PATTERN.test(value);
}

function placeholderFor(key: string): string {
  return `\${${
    key
      .trim()
      .replace(/[^A-Za-z0-9]/g, '_')
      .toUpperCase() || 'VALUE'
  }}`;
}

/** The map as it is stored. Undefined when there is nothing in it. */
export function placeholderSecretMap(
  values: Readonly<Record<string, string>> = {},
  userSupplied: readonly string[] = [],
): Record<string, string> | undefined {
  const stored = new Map(
    Object.entries(values).map(([key, value]) => [key, value === SECRET_PLACEHOLDER ? '' : value]),
  );
  for (const key of userSupplied) stored.set(key, placeholderFor(key));
  // Names come from outside, and an assigned "__proto__" would be lost.
  return stored.size === 0 ? undefined : Object.fromEntries(stored);
}

export interface SplitValues {
  values: Record<string, string>;
  /** The keys whose value each user supplies; absent when there are none. */
  userSupplied?: string[];
}

/** Reads a stored map back: a key's own placeholder becomes an empty value that the user supplies. */
export function splitUserSupplied(stored: Readonly<Record<string, string>> = {}): SplitValues {
  const userSupplied = Object.keys(stored).filter((key) => stored[key] === placeholderFor(key));
  const isEmpty = (key: string, value: string) => value === SECRET_PLACEHOLDER || userSupplied.includes(key);
  const values = Object.entries(stored).map(([key, value]) => [key, isEmpty(key, value) ? '' : value] as const);
  return { values: Object.fromEntries(values), ...(userSupplied.length > 0 && { userSupplied }) };
}
