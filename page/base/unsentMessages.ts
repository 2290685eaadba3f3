import { tellOpenDrafts } from '@/conversation/drafts/ComposerDraft';
import { adoptEarlierDrafts, followOtherWindows, hasDraftsHereOnly } from '@/conversation/drafts/ownDrafts';
import { composeRecoveryKey } from '@/conversation/recovery/composeKey';
import {
  eraseForgottenFiles,
  eraseKeptFiles,
  hasKeptFiles,
  keepFiles,
  lookForKeptFiles,
} from '@/conversation/recovery/keptFiles';
import { sentFiles } from '@/conversation/recovery/sentFiles';
import { subscribeBus } from '@/framework/app/bus';
import { CHOICE, eraseKeptDrafts, keptDraftKeys } from '@/framework/leaving/kept/keptDrafts';
import { wholePage } from '@/framework/leaving/places';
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
  store.start();
  window.addEventListener('pagehide', store.flush);
  // Noted as it is sent, because the user may have changed to another space by the time it is needed.
  const localFiles = new WeakMap<Message, readonly [file: File, channelKey: string]>();
  pageScope.im.chatManager.addMessageListener((message) => {
    const { content, channel } = message;
    if (content instanceof UploadContent && content.file) {
      localFiles.set(message, [content.file, composeRecoveryKey(channel)]);
    }
  });
  // A local file isn't stored with its message.
  wholePage.hold({
    name: 'base.leaving.uploads',
    isUnfinished: () => unfinishedUploads().length > 0,
    keep: () =>
      Promise.all(
        unfinishedUploads().map(({ id, message }) => {
          const [file, channelKey] = localFiles.get(message) ?? [];
          if (!file || !channelKey) return undefined;
          // What lies in the composer again must not arrive as well.
          pageScope.im.taskManager.remove(id);
          return keepFiles(channelKey, [file]);
        }),
      ),
  });
  wholePage.hold(sentFiles);
  wholePage.hold({ name: 'base.leaving.messages', isUnfinished: () => store.hasMessages, outlives: 'page' });
  wholePage.hold({
    name: 'base.leaving.window',
    isUnfinished: () => keptDraftKeys(uid).some((key) => !key.startsWith(CHOICE)) || hasDraftsHereOnly(uid),
    outlives: 'page',
  });
  // Of chats that weren't opened since.
  wholePage.hold({ name: 'base.leaving.files', isUnfinished: () => hasKeptFiles(uid), outlives: 'page' });
  adoptEarlierDrafts(uid);
  window.addEventListener('storage', followOtherWindows);
  eraseForgottenFiles()
    .then(lookForKeptFiles)
    .catch(() => {});

  subscribeBus('vz:signing-out', (deeds) => {
    store.erase();
    // Before nothing is left of them here.
    deeds.push(tellOpenDrafts());
    deeds.push(eraseKeptDrafts(uid), eraseKeptFiles(uid));
  });
}

/** A failed one counts too: only this page can send it again. */
function unfinishedUploads(): MessageTask[] {
  const tasks = [...pageScope.im.taskManager.taskMap.values()];
  return tasks.filter(({ status }) => status !== TaskStatus.success && status !== TaskStatus.cancelled);
}
