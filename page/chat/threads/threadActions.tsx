// What the menu of the shown thread does, apart from archiving.

import { createRef } from 'react';
import { updateChannelSettingThreadName } from '@/contacts/operations/settingOperations';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { vzConfirm } from '@/framework/controls/vzConfirm';
import type { ShowConversationOptions } from '@/framework/navigation/conversationOpener';
import { extractErrorMsg } from '@/framework/rest/normalizeApiError';
import { t } from '@/framework/text/i18n';
import { THREAD_NAME_MAX_LENGTH, ThreadStatus } from '@/im/model/threads';
import type { ThreadRecord } from '@/im/sources/sourceRecords';
import { threadChannel } from '@/im/threads/archiveState';
import { ThreadNameInput } from './ThreadNameInput';
import type { ThreadPanelVM } from './ThreadPanelVM';

/** The thread's page takes the place of the group's, and the panel goes with that. */
export function openFullView({ channel_id }: ThreadRecord, options?: ShowConversationOptions): void {
  // Showing it in the panel has counted as opening it. The user may still refuse to leave, so the note waits.
  const onCommitted = () => {
    ZERuv.shared.pendingSubchannelOpenTracked = channel_id;
  };
  const complain = beginDeed('base.threadPanel.openFailedRetry');
  try {
    ZERuv.endpoints.showConversation(threadChannel(channel_id), { ...options, onCommitted });
  } catch (error) {
    // The notice below is raised without the error, so the console is where its details go.
    console.error('[ThreadPanel] opening the full view failed', error);
    complain();
  }
}

/**
 * The typed text is read through the ref when saving starts. `rename` checks and sends it, and
 * rejects whenever nothing was saved, which both ways of confirming rely on.
 */
export function askForNewName(shown: ThreadPanelVM, thread: ThreadRecord): void {
  const field = createRef<HTMLInputElement>();
  let saving: Promise<void> | undefined;
  // Enter in the field and the button share one request. A rejection keeps the dialog open.
  const save = () => {
    // Clearing in `finally` lets the user try again after a refusal. That callback runs in a later
    // microtask even for a name refused at once, so it can't come before this assignment and leave
    // a settled promise behind. Without a mounted field the old name is sent.
    saving ??= rename(shown, thread, field.current?.value ?? thread.name).finally(() => {
      saving = undefined;
    });
    return saving;
  };
  // Enter bypasses `onOk`, so its handler closes the dialog itself. It drops the rejection because
  // `rename` has already told the user.
  const dialog = vzConfirm({
    title: t('base.threadPanel.editNameTitle'),
    okText: t('base.threadPanel.save'),
    content: (
      <ThreadNameInput
        ref={field}
        threadId={thread.channel_id}
        defaultValue={thread.name}
        onEnter={() => save().then(dialog.destroy, () => {})}
      />
    ),
    onOk: save,
  });
}

async function rename(shown: ThreadPanelVM, thread: ThreadRecord, typed: string): Promise<void> {
  const name = typed.trim();
  const complain = beginDeed('base.module.thread.saveFailedRetry', thread.short_id);
  // The limit counts the text as typed, spaces included, so a name exactly at the limit with one
  // more space after it is refused. Three spaces trim to nothing and ask for a name, as does any
  // blank text, however long.
  if (!name || typed.length > THREAD_NAME_MAX_LENGTH) {
    if (name) complain(t('base.threadCreate.nameMaxLength'), { tone: 'warning' });
    else complain(t('base.threadPanel.nameRequired'));
    throw new Error('The thread name was refused');
  }
  try {
    const ids = { groupNo: thread.group_no, shortId: thread.short_id };
    await updateChannelSettingThreadName(threadChannel(thread.channel_id), ids, name);
  } catch (error) {
    complain(error);
    throw error;
  }
  toast.success(t('base.threadPanel.updateSuccess'));
  // The panel shows the new name at once. The list's reload isn't awaited, so it doesn't hold up
  // the closing of the dialog.
  shown.update({ name });
  void shown.list.load();
}

export function confirmDeleting(shown: ThreadPanelVM, thread: ThreadRecord, onDeleted: () => void): void {
  vzConfirm({
    title: t('base.threadPanel.deleteConfirmTitle', { values: { name: thread.name } }),
    content: t('base.threadPanel.deleteConfirmContent'),
    okText: t('base.threadPanel.delete'),
    okType: 'danger',
    async onOk() {
      // A failure is reported and then returned, not thrown again, so `onOk` resolves here where a
      // refused rename rejects. An empty server message becomes undefined, which leaves the notice
      // without a description.
      const complain = beginDeed('base.threadPanel.deleteFailedRetry', thread.short_id);
      try {
        await ZERuv.dataSource.channelDataSource.threadDelete(thread.group_no, thread.short_id);
      } catch (error) {
        return complain(undefined, { description: extractErrorMsg(error) || undefined });
      }
      toast.success(t('base.threadPanel.deleteSuccess'));
      // The status changes before the callback runs, so whatever `onDeleted` does finds the thread
      // marked as deleted.
      shown.update({ status: ThreadStatus.Deleted });
      onDeleted();
    },
  });
}
