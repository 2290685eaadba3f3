/*
 * Shows the threads of a group as two collapsible groups, active and archived, with a button for a
 * new thread above them and a skeleton or a failure in place of the active group until a first
 * answer has come. The rows are derived on each render from the list model's threads. Opening a
 * row goes to the host, while archiving and following go through helpers that are given that same
 * model, so a change comes back as new rows. Creating a thread inserts no row but asks the model
 * to load again.
 */
import { ChevronRight, Plus } from 'lucide-react';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { Zoz } from '@/framework/analytics/zoz';
import { afterDialogs } from '@/framework/controls/afterDialogs';
import { Skeleton } from '@/framework/controls/Skeleton';
import { toast } from '@/framework/controls/toast';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { ThreadStatus } from '@/im/model/threads';
import type { ThreadRecord } from '@/im/sources/sourceRecords';
import { deriveArchiveAction } from '@/im/threads/archiveAction';
import { createThreadByNameAndNotify } from '@/im/threads/threadService';
import { stripSpacePrefix } from '@/imClient/channelIds';
import { RowArchiving } from './archiving';
import { toggleFollow } from './following';
import { ThreadCreateDialog } from './ThreadCreateDialog';
import type { ThreadListVM } from './ThreadListVM';
import { ThreadRow } from './ThreadRow';
import { ThreadsFailure } from './ThreadsFailure';
import type { GroupRights } from './useGroupRights';
import './ThreadList.css';

interface ThreadListProps {
  list: ThreadListVM;
  rights: GroupRights;
  onOpen(thread: ThreadRecord): void;
}

export function ThreadList({ list, rights, onOpen }: ThreadListProps) {
  const { t } = useI18n();
  // Built once and kept in state, because it remembers the open undo windows by thread id; a new
  // one on each render would lose them.
  const [archiving] = useState(() => new RowArchiving(list));
  // What start() returns becomes the effect's cleanup: on unmount the undo notices close and their
  // delayed reloads are cancelled.
  useEffect(() => archiving.start(), [archiving]);

  const { threads, failure } = list;
  // Filtering keeps the model's order, latest activity first. Absent threads give no rows, and a
  // thread with any other status lands in neither group. Without the right to edit, archiveAction
  // is undefined and the row has no archive button.
  const rowsWith = (status: number) =>
    (threads ?? [])
      .filter((thread) => thread.status === status)
      .map((thread) => (
        <ThreadRow
          key={thread.short_id}
          thread={thread}
          archiveAction={rights.canEditThread(thread) ? deriveArchiveAction(thread) : undefined}
          onOpen={() => onOpen(thread)}
          onToggleArchive={() => void archiving.toggle(thread)}
          onToggleFollow={() => void toggleFollow(list, thread)}
        />
      ));
  const active = rowsWith(ThreadStatus.Active);
  const archived = rowsWith(ThreadStatus.Archived);

  // A failure is shown only while there are no threads at all, so when a later load fails the rows
  // stay. The archived group has no children, so it is missing until it has a row.
  return (
    <div className="vz-thread-list">
      {rights.isMember && <NewThread list={list} disbanded={rights.disbanded} />}
      {!threads && failure === undefined && <Skeleton label={t('base.threadPanel.loading')} rows={4} face={0} />}
      {!threads && failure !== undefined && <ThreadsFailure reason={failure} onRetry={() => void list.load()} />}
      {threads && (
        <ThreadGroup title={t('base.module.thread.status.active')} startsOpen rows={active}>
          <p className="vz-thread-list__empty">{t('base.threadPanel.noActiveThreads')}</p>
        </ThreadGroup>
      )}
      <ThreadGroup title={t('base.module.thread.status.archived')} rows={archived} />
    </div>
  );
}

function NewThread({ list, disbanded }: { list: ThreadListVM; disbanded: boolean }) {
  const { t } = useI18n();
  const button = useRef<HTMLButtonElement>(null);
  // Each opening has its number, so that the late answer to a dialog that was closed can't close the next one.
  const [opening, setOpening] = useState({ number: 0, open: false });
  // It compares with the number of the render it was made in. A close made during opening 1 finds
  // number 2 after the next opening and returns the state untouched.
  const close = () => setOpening((now) => (now.number === opening.number ? { ...now, open: false } : now));

  function open() {
    Zoz.shared.track('channel_subchannel_create_dialog_opened', { channel_id: stripSpacePrefix(list.groupNo) });
    setOpening({ number: opening.number + 1, open: true });
  }

  // When the service rejects, the error leaves through the promise given to the dialog, and
  // neither the blur, the toast nor the reload happens.
  async function create(name: string) {
    await createThreadByNameAndNotify(list.groupNo, name);
    // Whoever types on would press it again with the first blank.
    afterDialogs(() => button.current?.blur());
    toast.success(t('base.module.createThread.success'));
    void list.load();
  }

  return (
    <div className="vz-thread-list__new">
      <VZButton ref={button} block icon={<Plus />} disabled={disbanded} onClick={open}>
        {t('base.threadPanel.newThread')}
      </VZButton>
      {disbanded && <p className="vz-thread-list__hint">{t('base.conversation.disband.threadCreateDisabled')}</p>}
      {opening.open && !disbanded && <ThreadCreateDialog groupNo={list.groupNo} onSubmit={create} onClose={close} />}
    </div>
  );
}

interface ThreadGroupProps {
  title: string;
  startsOpen?: boolean;
  rows: ReactNode[];
  /** Stands in for the rows when there are none. Without it an empty group isn't shown. */
  children?: ReactNode;
}

function ThreadGroup({ title, startsOpen = false, rows, children }: ThreadGroupProps) {
  // startsOpen is only the first value. The state also outlives an empty spell, since returning
  // null below doesn't unmount the group.
  const [open, setOpen] = useState(startsOpen);
  if (rows.length === 0 && !children) return null;
  return (
    <div className="vz-thread-list__group">
      <button type="button" className="vz-thread-list__heading" aria-expanded={open} onClick={() => setOpen(!open)}>
        <ChevronRight size={14} />
        {title}
      </button>
      {open && (rows.length > 0 ? <ul aria-label={title}>{rows}</ul> : children)}
    </div>
  );
}
