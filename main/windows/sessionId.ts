import { randomBytes } from 'node:crypto';
import { join } from 'node:path';
import { readJsonFile, writeJsonFile } from '../jsonFile';
import { isRecord } from '../values';

export function getRandomSid(): string {
  return [...randomBytes(3)].map((byte) => byte.toString(36).padStart(2, '0')).join('');
}

/** The page stores its login under the session id, so the main window keeps its id and the user stays signed in. */
export function mainWindowSid(userData: string): string {
  const file = join(userData, 'main-window.json');
  const stored = readJsonFile(file);
  if (isRecord(stored) && typeof stored.sid === 'string' && /^[0-9a-z]{6}$/.test(stored.sid)) return stored.sid;

  const sid = getRandomSid();
  try {
    writeJsonFile(file, { sid });
  } catch (error) {
    console.warn('[window] the session id will not outlast this run:', error);
  }
  return sid;
}
