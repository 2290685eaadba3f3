import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { type ToastHandle, toast } from '@/framework/controls/toast';
import { vzConfirm } from '@/framework/controls/vzConfirm';
import { extractErrorMsg } from '@/framework/rest/normalizeApiError';
import { t } from '@/framework/text/i18n';
import type { ThreadRecord } from '@/im/sources/sourceRecords';
import {
  type ArchiveAction,
  archiveQuestion,
  deriveArchiveAction,
  STATUS_AFTER,
  sendArchiveAction,
} from '@/im/threads/archiveAction';
import { syncThreadArchiveState } from '@/im/threads/archiveState';
import { type Cancel, type Clock, systemClock } from '@/imClient/clock';
import type { ThreadListVM } from './ThreadListVM';
import type { ThreadPanelVM } from './ThreadPanelVM';

const ARCHIVE_UNDO_DURATION_S = 5;

/** For one thread, since the buttons of several can be pressed one after another. Answers how to tell of a failure. */
function beginArchiving(action: ArchiveAction, { short_id }: ThreadRecord): (error: unknown) => void {
  const complain = beginDeed(`base.module.thread.${action}FailedRetry`, short_id);
  return (error) => complain(undefined, { description: extractErrorMsg(error) || undefined });
}

/** From the menu: asks first, changes nothing before the service has answered, and has no undo. */
export function confirmArchiving(shown: ThreadPanelVM, thread: ThreadRecord, action: ArchiveAction): void {
  vzConfirm({
    ...archiveQuestion(action, thread.name),
    async onOk() {
      const complain = beginArchiving(action, thread);
      try {
        await sendArchiveAction(action, thread);
      } catch (error) {
        return complain(error);
      }
      const fresh = await ZERuv.dataSource.channelDataSource
        .threadGet(thread.group_no, thread.short_id)
        .catch((error: unknown) => console.warn('[ThreadPanel] reading the thread back failed', error));
      if (fresh && fresh.status !== STATUS_AFTER[action]) syncThreadArchiveState(fresh.channel_id, fresh.status);
      shown.update(fresh ?? { status: STATUS_AFTER[action] });
      toast.success(t(`base.module.thread.${action}Success`));
      void shown.list.load();
    },
  });
}

/** The button on a row: the row moves at once, and archiving can be undone for a few seconds. */
export class RowArchiving {
  readonly #list: ThreadListVM;
  readonly #clock: Clock;
  readonly #undoWindows = new Map<string, { notice: ToastHandle; cancelReload: Cancel }>();
  #running = false;

  constructor(list: ThreadListVM, clock = systemClock) {
    this.#list = list;
    this.#clock = clock;
  }

  /** Answers the stop, which ends every offer to undo. */
  start(): () => void {
    this.#running = true;
    return () => {
      this.#running = false;
      for (const shortId of this.#undoWindows.keys()) this.#closeUndoWindow(shortId);
    };
  }

  async toggle(thread: ThreadRecord): Promise<void> {
    const action = deriveArchiveAction(thread);
    if (!action || !(await this.#move(action, thread)) || !this.#running) return;
    this.#closeUndoWindow(thread.short_id);
    if (action === 'archive') return this.#offerUndo(thread);
    toast.success(t('base.module.thread.unarchiveSuccess'));
    await this.#list.load();
  }

  #offerUndo(thread: ThreadRecord): void {
    // With the name, two such notices can be told apart.
    const notice = toast.info(t('base.module.thread.archiveSuccess'), {
      description: thread.name,
      duration: ARCHIVE_UNDO_DURATION_S,
      action: { label: t('base.module.thread.archiveUndo'), onClick: () => void this.#undo(thread) },
    });
    const cancelReload = this.#clock.after(ARCHIVE_UNDO_DURATION_S * 1000, () => void this.#list.load());
    this.#undoWindows.set(thread.short_id, { notice, cancelReload });
  }

  async #undo(thread: ThreadRecord): Promise<void> {
    this.#closeUndoWindow(thread.short_id);
    if (await this.#move('unarchive', thread)) await this.#list.load();
  }

  #closeUndoWindow(shortId: string): void {
    const undo = this.#undoWindows.get(shortId);
    this.#undoWindows.delete(shortId);
    undo?.notice.close();
    undo?.cancelReload();
  }

  /** False when it failed, or the row is still busy with the last wish. */
  async #move(action: ArchiveAction, thread: ThreadRecord): Promise<boolean> {
    if (this.#list.isChanging(thread.short_id, 'status')) return false;
    const complain = beginArchiving(action, thread);
    try {
      await this.#list.change(thread.short_id, { status: STATUS_AFTER[action] }, () =>
        sendArchiveAction(action, thread),
      );
      return true;
    } catch (error) {
      complain(error);
      return false;
    }
  }
}
