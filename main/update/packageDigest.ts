/*
 * Chooses the digest that a package must have, along with the algorithm and encoding for computing
 * it, and compares the two once the download is complete.
 */
import { DesktopUpdateError } from './updateError';
import type { UpdateInfo } from './updatePayload';

export interface HashConfig {
  algorithm: 'sha256' | 'sha512';
  encoding: 'hex' | 'base64';
  expected: string;
}

/** The stronger digest wins when the service gives both. */
export function getHashConfig({ sha256, sha512 }: UpdateInfo): HashConfig {
  // 128 hex digits are the 64 bytes of a SHA-512, which take only 88 characters in base64, so the
  // two forms can't be confused.
  if (sha512)
    return { algorithm: 'sha512', encoding: /^[0-9a-f]{128}$/i.test(sha512) ? 'hex' : 'base64', expected: sha512 };
  if (sha256) return { algorithm: 'sha256', encoding: 'hex', expected: sha256 };
  throw new Error('Updater response is missing package checksum');
}

export function verifyDownloadedPackageHash(expected: string, actual: string, encoding: HashConfig['encoding']): void {
  // Case carries no meaning in hex, but in base64 it does.
  const matches = encoding === 'hex' ? expected.toLowerCase() === actual.toLowerCase() : expected === actual;
  if (!matches) {
    throw new DesktopUpdateError('Downloaded update package checksum mismatch', 'package-verification-failed');
  }
}
