import { isSameDocument, SHELL_DOCUMENT_URL } from '@shared/shellDocument';
import { loadPage } from '../navigation/loadPage';

const PAGE_ANSWERS_WITHIN_MS = 10_000;

let initialShellDocumentUrl = globalThis.location?.href ?? '';

/** Keeps the address that the page was loaded with. The router calls this before it removes the session id. */
export function captureShellDocumentUrl(): void {
  initialShellDocumentUrl = location.href;
}

/** Whether this is the shell's packaged document: one file, whose path says nothing about the route. */
export function isShellDocument(address: string = globalThis.location?.href ?? ''): boolean {
  return isSameDocument(address, SHELL_DOCUMENT_URL);
}

/** The base document with the given query and the window's session id, and without a fragment. */
export function buildShellDocumentUrl(base: string, current: string, query = ''): string {
  const url = new URL(base);
  const sid = new URL(current).searchParams.get('sid') || url.searchParams.get('sid');
  url.search = query;
  if (sid && !url.searchParams.has('sid')) url.searchParams.append('sid', sid);
  url.hash = '';
  return url.href;
}

/** The address that loads the page afresh. Outside the packaged document it is the present one, as it is. */
export function getShellDocumentUrl(query?: string): string {
  const initial = initialShellDocumentUrl;
  const current = globalThis.location?.href ?? initial;
  return isShellDocument(initial) ? buildShellDocumentUrl(initial, current, query) : current;
}

/**
 * Rejects while a reload would not bring the page. Ask before one that the user could do without: a browser puts its own
 * error page in the page's place. The shell has its document at hand.
 */
export async function reachPage(): Promise<void> {
  if (isShellDocument()) return;
  const signal = AbortSignal.timeout(PAGE_ANSWERS_WITHIN_MS);
  // A proxy that wants the user to sign in again leads elsewhere, and only a reload gets there.
  // The browser's own copy is renewed too, or that reload would bring the old release back.
  const { status } = await fetch(getShellDocumentUrl(), { cache: 'reload', redirect: 'manual', signal });
  if (status >= 404) throw new Error(`The page answers with status ${status}`);
}

/** The one way to reload the page. */
export function replaceWithShellDocument(): void {
  if (globalThis.location) loadPage(getShellDocumentUrl(), 'replace');
}

/** The shell's sign-on session is cleared only once the page has forgotten its own. */
export async function runLogoutCleanup(
  clearLocalState: () => Promise<void>,
  clearShellSession: () => Promise<void>,
): Promise<void> {
  await clearLocalState();
  await clearShellSession();
}
