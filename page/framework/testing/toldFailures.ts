import { vi } from 'vitest';
import { toastStack } from '../controls/toastStack';

/** The texts in which the user is told from now on that something failed. They show nowhere. */
export function noteToldFailures(): string[] {
  const told: string[] = [];
  vi.spyOn(toastStack, 'show').mockImplementation((tone, text) => {
    if (tone === 'error' || tone === 'warning') told.push(String(text));
    return { close() {} };
  });
  return told;
}
