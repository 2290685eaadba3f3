import { getShellDocumentUrl, isShellDocument, replaceWithShellDocument } from '@/framework/desktop/shellDocument';
import { loadPage } from '@/framework/navigation/loadPage';
import { removeSidFromPath } from '@/framework/session/sessionScope';
import { isMailAuthorizePath, resolveMailAuthorizeSearch } from '@/mail/authorize/authorizeLink';
import type { StandaloneHandler } from './standalonePages';
import { isStandaloneSummaryPath } from './standalonePaths';
import { consumeStandaloneReturn } from './standaloneReturn';
import { keepSessionForNextPage } from './standaloneSession';

/** The application's address as seen from this page, with the given query. */
export function buildPostLoginRedirectUrl(query = ''): string {
  return isShellDocument() ? getShellDocumentUrl(query) : `${location.origin}${basePathOf(location.pathname)}/${query}`;
}

/** Loads the application afresh as the present user. The page that is left was only a step, so Back skips it. */
export function enterApplication(query = ''): void {
  keepSessionForNextPage();
  loadPage(buildPostLoginRedirectUrl(query), 'replace');
}

/** Leads from a sign-in to the standalone page that asked for it, else into the application. */
export function redirectAfterLogin(handlers: StandaloneHandler[]): void {
  const returnPath = consumeStandaloneReturn(handlers);
  if (returnPath) {
    keepSessionForNextPage();
    loadPage(removeSidFromPath(returnPath), 'replace');
  } else if (Reflect.get(window, '__POWERED_EXTENSION__')) {
    replaceWithShellDocument();
  } else {
    enterApplication(carriedQuery(location));
  }
}

function basePathOf(path: string): string {
  return path
    .replace(/\/login\/?$/, '')
    .replace(/\/index\.html$/, '')
    .replace(/^\/api(\/v\d+)?(?=\/|$)/, '')
    .replace(/\/+$/, '');
}

/** The query values that say what the user came for. All others end with the sign-in. */
function carriedQuery({ pathname, search }: Location): string {
  const query = new URLSearchParams(search);
  const carried = new URLSearchParams();
  const carry = (names: string[], read = (name: string) => query.get(name) ?? '') => {
    for (const name of names) if (read(name)) carried.set(name, read(name));
  };

  if (query.get('doc')) carry(['doc', 'space', 'folder']);
  if (isStandaloneSummaryPath(pathname)) carry(['sp', 'space']);
  if (isMailAuthorizePath(pathname)) {
    const authorization = new URLSearchParams(resolveMailAuthorizeSearch(pathname, search));
    carry(['code', 'mailbox', 'space_id'], (name) => authorization.get(name)?.trim() ?? '');
  }
  return carried.size > 0 ? `?${carried}` : '';
}
