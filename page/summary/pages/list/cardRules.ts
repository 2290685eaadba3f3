// What a card says of its task, and what it offers to whom.
import { canCancel, isReferenceable } from '../../service/labels';
import { ParticipantStatus, type SummaryTask, TaskStatus, TriggerType } from '../../service/records';
import { deriveSummaryDisplayContent } from '../../service/requestTexts';

export type CardAction = 'cancel' | 'retry' | 'continue' | 'regenerate' | 'edit' | 'schedule' | 'delete' | 'leave';

export interface CardState {
  title: string;
  /** Only where it says more than the title. */
  topic?: string;
  isOwn: boolean;
  isBot: boolean;
  /** Pending for as long as the task waits for this very person. */
  status: TaskStatus;
  isGenerating: boolean;
  /** The user can accept or reject. */
  isInvited: boolean;
  actions: readonly CardAction[];
}

export function readCard(task: SummaryTask, uid: string): CardState {
  const { participants = [], status, trigger_type } = task;
  const isTeam = participants.length > 1;
  const self = participants.find(({ user_id }) => user_id === uid);
  const isInvited =
    isTeam && self !== undefined && (self.status ?? ParticipantStatus.PENDING) === ParticipantStatus.PENDING;
  const waitsForMe = Boolean(task.has_pending_invitation || (isTeam && task.has_pending_submission)) || isInvited;

  const title = titleOf(task);
  const topic = task.topic.trim();
  const isOwn = uid !== '' && task.creator_id === uid;
  return {
    title,
    topic: topic === title ? undefined : topic || undefined,
    isOwn,
    isBot: trigger_type === TriggerType.BOT || Boolean(task.creator_bot_name),
    status: waitsForMe ? TaskStatus.PENDING : status,
    isGenerating: !waitsForMe && (status === TaskStatus.PENDING || status === TaskStatus.PROCESSING),
    isInvited,
    actions: isOwn ? actionsOfCreator(task, { isTeam, waitsForMe }) : self ? ['leave'] : [],
  };
}

function titleOf({ trigger_type, title, topic, task_no }: SummaryTask): string {
  return deriveSummaryDisplayContent((trigger_type !== TriggerType.AGENT && topic) || title || task_no);
}

function actionsOfCreator(task: SummaryTask, { isTeam, waitsForMe }: { isTeam: boolean; waitsForMe: boolean }) {
  const actions: CardAction[] = [];
  if (!waitsForMe && canCancel(task.status)) actions.push('cancel');
  if (task.status === TaskStatus.FAILED) actions.push('retry', 'edit');
  if (task.status === TaskStatus.COMPLETED) {
    if (isReferenceable(task)) actions.push('continue');
    actions.push('regenerate', 'edit');
    if (!isTeam) actions.push('schedule');
  }
  return [...actions, 'delete' as const];
}
