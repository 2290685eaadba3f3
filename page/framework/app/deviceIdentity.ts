/*
 * Names the system and browser from a user agent string, and supplies identifiers for the page and
 * its device. Both names come from one matcher that walks an ordered rule table, where the first
 * match wins. The device id is a generated UUID kept in session storage.
 */
import { safeSessionStorage } from '../session/safeStorage';

type Rule = [pattern: RegExp, name: string];

/**
 * Linux comes last because Android user agents name Linux too.
 */
const SYSTEMS: Rule[] = [
  [/Windows NT (\d+\.\d+)/i, 'Windows'],
  [/Mac OS X (\d+(?:[_.]\d+){1,2})/i, 'MacOS'],
  [/Android (\d+(?:\.\d+)?)/i, 'Android'],
  [/CPU (?:iPhone )?OS (\d+(?:_\d+){1,2})/i, 'iOS'],
  [/Linux/i, 'Linux (version not available)'],
];

// Edge also calls itself Chrome, and Chrome also Safari, so the order matters.
const BROWSERS: Rule[] = [
  [/Edge?\/(\d+)/i, 'Edge'],
  [/Chrome\/(\d+)/i, 'Chrome'],
  [/Firefox\/(\d+)/i, 'Firefox'],
  [/Version\/(\d+).*Safari\/\d/i, 'Safari'],
  [/Safari\/\d/i, 'Safari'],
];

const ownUserAgent = () => globalThis.navigator?.userAgent ?? '';

function describe(userAgent: string, rules: Rule[]): string | undefined {
  for (const [pattern, name] of rules) {
    const match = pattern.exec(userAgent);
    // A rule without a capture group, or a group that took no part, gives the bare name; "17_5_1"
    // becomes "17.5.1".
    if (match) return match[1] ? `${name} ${match[1].replaceAll('_', '.')}` : name;
  }
  return undefined;
}

export function getOSAndVersion(userAgent = ownUserAgent()): string {
  return describe(userAgent, SYSTEMS) ?? 'Unknown OS and version';
}

export function getBrandsFromUserAgent(userAgent = ownUserAgent()): string {
  return describe(userAgent, BROWSERS) ?? 'Unknown browser';
}

/** A version-4 UUID, also on a page served over plain http, which has no `randomUUID`. */
export function generateUUID(): string {
  if (crypto.randomUUID) return crypto.randomUUID();
  const hex = Array.from(crypto.getRandomValues(new Uint8Array(16)), (byte, index) => {
    // The high half of byte 6 is the version, 4. The top two bits of byte 8 are the variant,
    // binary 10, so its first digit is 8, 9, a or b.
    const value = index === 6 ? (byte & 0x0f) | 0x40 : index === 8 ? (byte & 0x3f) | 0x80 : byte;
    return value.toString(16).padStart(2, '0');
  }).join('');
  // The four groups take 20 of the 32 digits; the last 12 follow the final hyphen.
  return hex.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-');
}

/** Each window is a device of its own. */
export function getDeviceIdFromStorage(): string {
  const deviceId = safeSessionStorage.getItem('deviceId') || generateUUID();
  safeSessionStorage.setItem('deviceId', deviceId);
  return deviceId;
}
