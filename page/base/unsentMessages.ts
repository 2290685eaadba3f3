import { eraseKeptDrafts } from '@/conversation/drafts/keptDrafts';
import { composeRecoveryKey } from '@/conversation/recovery/composeKey';
import { eraseKeptFiles, keepWatchedFiles, watchFiles } from '@/conversation/recovery/keptFiles';
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { UnsentStore } from '@/im/conversation/sending/unsentStore';
import { pageScope } from '@/im/model/imScope';
import { UploadContent } from '@/imClient/contents';
import { type MessageTask, TaskStatus } from '@/imClient/messageTask';
import type { Message } from '@/imClient/records';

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
  // A local file isn't stored with its message, so the user is asked before it goes with the page.
  window.addEventListener('beforeunload', (event) => {
    if (unfinishedUploads().length > 0 && !ZERuv.shared.isLoggingOut) event.preventDefault();
  });
  // Noted as it is sent, because the user may have changed to another space by the time it is needed.
  const localFiles = new WeakMap<Message, readonly [file: File, channelKey: string]>();
  pageScope.im.chatManager.addMessageListener((message) => {
    const { content, channel } = message;
    if (content instanceof UploadContent && content.file) {
      localFiles.set(message, [content.file, composeRecoveryKey(channel)]);
    }
  });
  // Nobody can be asked when the session has expired.
  watchFiles(() =>
    unfinishedUploads()
      .map(({ message }) => localFiles.get(message))
      .filter((file) => file !== undefined),
  );
  subscribeBus('vz:session-ended', (deeds) => deeds.push(keepWatchedFiles()));
  eraseKeptFiles(uid).catch(() => {});

  subscribeBus('vz:signing-out', (deeds) => {
    store.erase();
    eraseKeptDrafts(uid);
    deeds.push(eraseKeptFiles());
  });
}

/** A failed one counts too: only this page can send it again. */
function unfinishedUploads(): MessageTask[] {
  const tasks = [...pageScope.im.taskManager.taskMap.values()];
  return tasks.filter(({ status }) => status !== TaskStatus.success && status !== TaskStatus.cancelled);
}
