import { eraseKeptDrafts } from '@/conversation/drafts/keptDrafts';
import { subscribeBus } from '@/framework/app/bus';
import { UnsentStore } from '@/im/conversation/sending/unsentStore';
import { pageScope } from '@/im/model/imScope';

/**
 * Stores what the user has sent and the server hasn't, and brings back what an earlier page left. A session that
 * expires leaves them for the next sign-in; only signing out removes them.
 */
export function keepUnsentMessages(): void {
  if (!pageScope.uid) return;
  const store = new UnsentStore(pageScope);
  void store.start();
  window.addEventListener('pagehide', store.flush);
  subscribeBus('vz:signing-out', () => store.erase());
  subscribeBus('vz:signing-out', eraseKeptDrafts);
}
