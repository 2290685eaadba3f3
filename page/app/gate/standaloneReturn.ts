// The way back to a standalone page after signing in.
import { safeSessionStorage } from '@/framework/session/safeStorage';
import { STANDALONE_RETURN_KEY } from '@/login/enterClient';
import { type StandaloneHandler, standalonePages } from './standalonePages';

export function persistStandaloneReturn(): void {
  safeSessionStorage.setItem(STANDALONE_RETURN_KEY, location.pathname + location.search + location.hash);
}

export function clearStandaloneReturn(): void {
  safeSessionStorage.removeItem(STANDALONE_RETURN_KEY);
}

export function consumeStandaloneReturn(handlers: StandaloneHandler[]): string | null {
  const path = safeSessionStorage.getItem(STANDALONE_RETURN_KEY);
  clearStandaloneReturn();
  return path && isSafeReturnPath(path, handlers) ? path : null;
}

/** Only a standalone page of this origin. The address parser drops tabs and line breaks, so they are refused first. */
export function isSafeReturnPath(path: string, handlers: StandaloneHandler[]): boolean {
  if (!path.startsWith('/') || [...path].some(isControlCharacter)) return false;
  const url = URL.parse(path, location.origin);
  if (url?.origin !== location.origin) return false;
  return standalonePages(handlers).some((page) => page.persistReturnOnAnonymous && page.match(url.pathname));
}

const isControlCharacter = (character: string) => character < ' ' || character === '\x7f';
