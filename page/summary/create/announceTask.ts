import { bus } from '@/framework/app/bus';
import { toast } from '@/framework/controls/toast';
import { t } from '@/framework/text/i18n';
import type { Channel } from '@/imClient/records';
import { sendSummaryEvent } from '../events';
import { openSummaryTask } from '../pages/rightPane';
import { markAgentSummaryNotificationEligible } from '../port/agentEligibility';
import type { SummaryTaskReference } from '../service/records';

/** How the page was opened, and what its host does with a new task. */
export interface CreationSetting {
  /** The conversation beside which the page is open. It is the first source, and the task's origin. */
  channel?: Channel;
  /** Where the user came from, for the usage events. */
  source?: 'summary_home' | 'summary_list' | 'chat_aside' | 'detail_optimize';
  /** A summary to refine, in a new chat with the agent. */
  derivedFromTask?: SummaryTaskReference;
  /** In the place of the right pane, where the task opens otherwise. */
  onSubmit?(taskId: number): void;
}

interface NewTask {
  taskId: number;
  /** The chat whose button then shows that it has summaries. */
  channelId: string;
  text: 'summary.create.success' | 'summary.create.agentSummaryCreated';
}

/** Tells the rest of the client of a new task, and opens it unless the user has gone elsewhere meanwhile. */
export function announceTask(task: NewTask, { onSubmit }: CreationSetting, isPageOpen: boolean): void {
  const { taskId, channelId, text } = task;
  markAgentSummaryNotificationEligible(taskId);
  toast.success(t(text));
  sendSummaryEvent('chat-summary-created', { taskId, channelId });
  // A host that is told refreshes its own list.
  if (!onSubmit || !isPageOpen) bus.emit('summary-list-refresh-requested');
  if (isPageOpen) (onSubmit ?? openSummaryTask)(taskId);
}

/** What the usage events say of where a task was made. */
export function originProperties({ channel, source }: CreationSetting) {
  return { object_id: channel?.channelID, source, entry_point: source, entry_source: source };
}
