// Each group that a summary was made from gets one notice when it is finished, whatever the number of windows, pages and
// reloads that see it finished.
import { CHANNEL_TYPE_GROUP } from '@/imClient/channelIds';
import { Channel } from '@/imClient/records';
import { SourceType, type SummaryTask, TaskStatus } from '../service/records';
import { consumeAgentSummaryNotificationEligibility } from './agentEligibility';
import { readStoredList, writeStoredList } from './storedList';

interface TipRuntime {
  isActive(): boolean;
  isDisbanded(group: Channel): boolean;
  send(group: Channel): Promise<unknown>;
}

/** The tips that this page is sending or has sent. */
const taken = new Set<string>();

const storageKeyOf = (taskId: number) => `summary-group-tip:v1:${taskId}`;

export async function sendGroupSummaryCompletionTips(
  previousStatus: TaskStatus | undefined,
  task: SummaryTask,
  uid: string,
  { isActive, isDisbanded, send }: TipRuntime,
): Promise<void> {
  if (!shouldNotifyGroupSummaryCompletion(previousStatus, task, uid)) return;
  for (const groupId of collectGroupSourceIds(task)) {
    if (!isActive()) return;
    const key = `${task.task_id}:${groupId}`;
    const group = new Channel(groupId, CHANNEL_TYPE_GROUP);
    if (taken.has(key) || readNotifiedGroups(task.task_id).includes(groupId) || isDisbanded(group)) continue;
    taken.add(key);
    // Before the tip, or another window would send it too.
    writeStoredList(storageKeyOf(task.task_id), [...readNotifiedGroups(task.task_id), groupId]);
    try {
      await send(group);
    } catch (error) {
      taken.delete(key);
      if (!isActive()) return;
      const others = readNotifiedGroups(task.task_id).filter((id) => id !== groupId);
      writeStoredList(storageKeyOf(task.task_id), others);
      console.warn('[summaryNotify] send failed', { taskId: task.task_id, channelId: groupId, error });
    }
  }
}

/** The task has just ended: the page saw it unfinished, or it was made here a moment ago. */
function shouldNotifyGroupSummaryCompletion(
  previousStatus: TaskStatus | undefined,
  { task_id, status, creator_id }: SummaryTask,
  uid: string,
): boolean {
  if (status !== TaskStatus.COMPLETED || !uid || creator_id !== uid || previousStatus === status) return false;
  const wasMadeHere = consumeAgentSummaryNotificationEligibility(task_id);
  return previousStatus !== undefined || wasMadeHere;
}

function collectGroupSourceIds({ sources = [], origin_channel_type, origin_channel_id = '' }: SummaryTask): string[] {
  const origin = { source_type: origin_channel_type, source_id: origin_channel_id };
  const ids = (sources.length > 0 ? sources : [origin])
    .filter(({ source_type }) => source_type === SourceType.GROUP_CHAT)
    .map(({ source_id }) => source_id.trim());
  return [...new Set(ids)].filter((id) => id !== '');
}

function readNotifiedGroups(taskId: number): unknown[] {
  return readStoredList(storageKeyOf(taskId));
}
