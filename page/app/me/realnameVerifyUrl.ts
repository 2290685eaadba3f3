import { isHttpOrigin, resolveWebOrigin } from '@/framework/rest/webOrigin';
import { withVerifiedMark } from './verifiedMark';

const VERIFY_ANCHOR_PATH = '/profile/info?anchor=verification';

type RealnameVerifyUrl =
  { ok: true; url: string } | { ok: false; reason: 'no_login_provider' | 'local_account' | 'no_account_url' };

/** The page of the user's identity provider on which they verify their real name. */
export function resolveRealnameVerifyUrl(
  loginProvider: string | undefined,
  providers: readonly { id: string; accountUrl?: string }[],
  returnTo: string,
): RealnameVerifyUrl {
  if (!returnTo) {
    throw new Error(
      'resolveRealnameVerifyUrl: returnTo is required (non-empty string). A missing return_to breaks the IdP verification round-trip.',
    );
  }
  if (!loginProvider) return { ok: false, reason: 'no_login_provider' };
  if (loginProvider === 'local') return { ok: false, reason: 'local_account' };
  const accountUrl = providers.find(({ id }) => id === loginProvider)?.accountUrl;
  if (!accountUrl) return { ok: false, reason: 'no_account_url' };
  const page = accountUrl.replace(/\/+$/, '') + VERIFY_ANCHOR_PATH;
  return { ok: true, url: `${page}&return_to=${encodeURIComponent(returnTo)}` };
}

/** Back to this page. A browser can't reach the shell's document, so from there it is the service's web client. */
export function realnameReturnAddress(page: Pick<Location, 'origin' | 'pathname' | 'search'>, apiURL: string): string {
  const webOrigin = isHttpOrigin(page.origin) ? '' : resolveWebOrigin(page.origin, apiURL);
  return (webOrigin ? `${webOrigin}/me` : page.origin + page.pathname) + withVerifiedMark(page.search);
}
