// Archiving a thread and taking that back, wherever it is offered.
import { ZERuv } from '@/framework/app/ZERuv';
import { t } from '@/framework/text/i18n';
import { ThreadStatus } from '../model/threads';
import type { ThreadRecord } from '../sources/sourceRecords';
import { syncThreadArchiveState } from './archiveState';

export const STATUS_AFTER = { archive: ThreadStatus.Archived, unarchive: ThreadStatus.Active };

export type ArchiveAction = keyof typeof STATUS_AFTER;

export function deriveArchiveAction({ status }: ThreadRecord): ArchiveAction | undefined {
  if (status === ThreadStatus.Active) return 'archive';
  return status === ThreadStatus.Archived ? 'unarchive' : undefined;
}

export function archiveQuestion(action: ArchiveAction, name: string) {
  return {
    title: t(`base.module.thread.${action}ConfirmTitle`, { values: { name } }),
    content: t(`base.module.thread.${action}ConfirmContent`),
    okText: t(action === 'archive' ? 'base.module.thread.archiveOk' : 'base.module.thread.unarchive'),
  };
}

/** The rest of the client learns of the change even when the view that asked for it has closed meanwhile. */
export async function sendArchiveAction(action: ArchiveAction, thread: ThreadRecord): Promise<void> {
  const { group_no, short_id, channel_id } = thread;
  const source = ZERuv.dataSource.channelDataSource;
  await (action === 'archive' ? source.threadArchive(group_no, short_id) : source.threadUnarchive(group_no, short_id));
  syncThreadArchiveState(channel_id, STATUS_AFTER[action]);
}
