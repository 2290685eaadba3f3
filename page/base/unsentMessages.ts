import { eraseKeptDrafts } from '@/conversation/drafts/keptDrafts';
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { UnsentStore } from '@/im/conversation/sending/unsentStore';
import { pageScope } from '@/im/model/imScope';
import { TaskStatus } from '@/imClient/messageTask';

/**
 * Stores what the user has sent and the server hasn't, and brings back what an earlier page left. A session that
 * expires leaves them for the next sign-in; only signing out removes them.
 */
export function keepUnsentMessages(): void {
  const { uid } = pageScope;
  if (!uid) return;
  const store = new UnsentStore(pageScope);
  void store.start();
  window.addEventListener('pagehide', store.flush);
  // A local file can't be stored, so the user is asked before its upload ends with the page.
  window.addEventListener('beforeunload', (event) => {
    if (isUploading() && !ZERuv.shared.isLoggingOut) event.preventDefault();
  });
  subscribeBus('vz:signing-out', () => store.erase());
  subscribeBus('vz:signing-out', () => eraseKeptDrafts(uid));
}

function isUploading(): boolean {
  const tasks = [...pageScope.im.taskManager.taskMap.values()];
  return tasks.some(({ status }) => status === TaskStatus.waiting || status === TaskStatus.processing);
}
