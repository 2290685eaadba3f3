import type { PlatformWindow } from '@platform/types';
import { SHELL_DOCUMENT_URL } from '@shared/shellDocument';
import { safeFailureText } from '../addresses';

/** A failure is only logged: whoever can do something about it listens to the window's `loadFailed`. */
export function loadPage(window: PlatformWindow, address: string, failure = '[window] load failed:'): void {
  if (window.isDestroyed()) return;
  window.contents.load(address).catch((error) => console.error(failure, safeFailureText(error, address)));
}

export function shellPageUrl(query: Record<string, string>, documentUrl = SHELL_DOCUMENT_URL): string {
  const url = new URL(documentUrl);
  url.search = new URLSearchParams(query).toString();
  return url.href;
}
