import { ZERuv } from '@/framework/app/ZERuv';
import { replaceWithShellDocument } from '@/framework/desktop/shellDocument';
import { recoverStorages } from '@/framework/durable/durableStorage';
import { safeLocalStorage } from '@/framework/session/safeStorage';
import { forgetStoredSessions, hasEnded, listStoredSessions } from '@/framework/session/sessionScope';

/** Ends the logins that had ended before the browser brought them back, at the start and whenever it does so again. */
export function watchReturnedLogins(): void {
  void endReturnedLogins(isFromHistory());
  // A browser may keep the page alive and only show it again.
  window.addEventListener('pageshow', ({ persisted }) => persisted && void endReturnedLogins(true));
}

/** A tab that was put away to save memory comes back in the same way, but goes on as after a reload. */
function isFromHistory(): boolean {
  const [navigation] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  return navigation?.type === 'back_forward' && !Reflect.get(document, 'wasDiscarded');
}

/**
 * A browser that was killed may have kept a login that had ended, and a page from a tab's history gets back what the tab
 * had stored. The main window waits for the same recovery, so nothing of it shows.
 */
async function endReturnedLogins(includesOwn: boolean): Promise<void> {
  // The user has come back to a page that only waited for the next one.
  if (ZERuv.shared.isLoggingOut) {
    // They may have left before the logout got that far.
    if (ZERuv.shared.isLogined()) void ZERuv.shared.clearLocalLoginState();
    return replaceWithShellDocument();
  }
  const found = listStoredSessions(safeLocalStorage).map(({ token }) => token);
  const { token } = ZERuv.loginInfo;
  if (includesOwn && token) found.push(token);
  // A sign-in that follows at once has to find the database open.
  const recovered = recoverStorages();
  if (found.length === 0) return;
  await recovered;
  const returned = found.filter(hasEnded);
  forgetStoredSessions(({ token }) => returned.includes(token));
  if (!returned.includes(ZERuv.loginInfo.token ?? '')) return;
  void ZERuv.shared.clearLocalLoginState();
  replaceWithShellDocument();
}
