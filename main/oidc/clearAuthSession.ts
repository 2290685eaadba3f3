/*
 * Removes the cookies of the configured sign-out origins and then the authentication cache when
 * the page asks for it. The cookies of one origin are listed, reduced to distinct ones and removed
 * one by one. A failed step is logged and marks the result as partial, while the count covers
 * successful removals only.
 */
import type { BrowsingSession, Cookie } from '@platform/types';
import { IPC_OIDC_CLEAR_AUTH_SESSION } from '@shared/channels';
import type { ClearAuthSessionResult } from '@shared/desktopRecords';
import type { Shell } from '../shell';

function warn(what: string, error: unknown): void {
  console.warn(`[oidc] ${what}: ${(error instanceof Error && error.message) || 'unknown error'}`);
}

/** The address alone misses cookies with a longer path, the domain alone those of a parent domain. */
async function listCookies(session: BrowsingSession, origin: string): Promise<Cookie[]> {
  const found = [
    ...(await session.cookies({ address: origin })),
    ...(await session.cookies({ domain: new URL(origin).hostname })),
  ];
  // Both lookups can return the same cookie, which would then be removed and counted twice. Name,
  // domain and path together identify it.
  const distinct = new Map(found.map((cookie) => [JSON.stringify([cookie.name, cookie.domain, cookie.path]), cookie]));
  // Without a domain there is no host from which to build the removal address.
  return [...distinct.values()].filter((cookie) => cookie.domain);
}

function removalUrl({ secure, domain, path }: Cookie): string {
  return `${secure ? 'https' : 'http'}://${domain.replace(/^\./, '')}${path || '/'}`;
}

/** Goes on after a failed step: as much as possible of the session must go. */
async function clearAuthSessionCookies(
  session: BrowsingSession,
  origins: ReadonlySet<string>,
): Promise<ClearAuthSessionResult> {
  let cleared = 0;
  let partial = false;

  async function attempt(failure: string, step: () => Promise<void>): Promise<void> {
    try {
      await step();
    } catch (error) {
      partial = true;
      warn(failure, error);
    }
  }

  for (const origin of origins) {
    // The attempts are nested: a failed listing skips this origin only, a failed removal that one
    // cookie only.
    await attempt(`could not list the cookies of ${origin}`, async () => {
      for (const cookie of await listCookies(session, origin)) {
        await attempt(`could not remove the cookie ${cookie.name} of ${origin}`, async () => {
          await session.removeCookie(removalUrl(cookie), cookie.name);
          cleared++;
        });
      }
    });
  }
  await attempt('could not clear the authentication cache', () => session.clearAuthCache());
  return partial ? { ok: true, cleared, partial } : { ok: true, cleared };
}

export function setUpAuthSessionClearing({ platform, channels, config }: Shell): void {
  channels.handle(
    IPC_OIDC_CLEAR_AUTH_SESSION,
    () =>
      clearAuthSessionCookies(platform.session, config.oidcEndSessionOrigins).catch((error) => {
        warn('could not clear the session', error);
        return { ok: false, code: 'internal-error' } as const;
      }),
    () => ({ ok: false, code: 'untrusted-sender' }),
  );
}
