import { useEffect, useRef } from 'react';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import type { ThreadRecord } from '@/im/sources/sourceRecords';
import { Pane } from '../layout/Pane';
import { PanelHeader } from './PanelHeader';
import { ThreadDetail, type ThreadDetailHost } from './ThreadDetail';
import { ThreadList } from './ThreadList';
import { ThreadListVM } from './ThreadListVM';
import { useGroupRights } from './useGroupRights';
import './ThreadPanel.css';

interface ThreadPanelProps extends ThreadDetailHost {
  groupNo: string;
  /** The thread to show, of which only the ids count. Without one the panel shows its list. */
  thread: ThreadRecord | undefined;
  onThreadSelect(thread: ThreadRecord | undefined): void;
  /** Takes the place of the way back to the list. */
  onBackFromThread?(): void;
}

/** The threads of one group, and one of them on top of that list. The host says which. */
export function ThreadPanel({ groupNo, thread, onThreadSelect, onBackFromThread, ...host }: ThreadPanelProps) {
  const { t } = useI18n();
  const list = useViewModel(() => new ThreadListVM(groupNo));
  const rights = useGroupRights(groupNo);
  const showsThread = thread !== undefined;
  const back = onBackFromThread
    ? { label: t('base.common.back'), onClick: onBackFromThread }
    : { label: t('base.threadPanel.backToAll'), onClick: () => onThreadSelect(undefined) };

  // Reading and answering a thread has changed its row.
  const showedThread = useRef(showsThread);
  useEffect(() => {
    if (showedThread.current && !showsThread) void list.load();
    showedThread.current = showsThread;
  }, [list, showsThread]);

  return (
    <aside className="vz-threads" aria-label={t('base.threadPanel.title')}>
      <Pane covered={showsThread}>
        <PanelHeader title={t('base.threadPanel.title')} onClose={host.onClose} />
        <ThreadList list={list} rights={rights} onOpen={onThreadSelect} />
      </Pane>
      {thread && (
        <ThreadDetail
          key={thread.short_id}
          list={list}
          shortId={thread.short_id}
          rights={rights}
          back={back}
          {...host}
        />
      )}
    </aside>
  );
}
