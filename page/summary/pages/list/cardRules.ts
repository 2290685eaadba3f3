// What a card says of its task, and what it offers to whom.
import { isCreator, isInvited, isRunning, ownParticipation, taskHeading } from '../../detail/model/detailRules';
import { canCancel, isReferenceable } from '../../service/labels';
import { type SummaryTask, TaskStatus, TriggerType } from '../../service/records';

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
  const viewed = { detail: task, uid };
  // A missing list counts as empty, and one participant alone doesn't make a team.
  const isTeam = (task.participants?.length ?? 0) > 1;
  const hasInvitation = isInvited(viewed);
  // A pending submission counts in a team only, while an invitation is enough by itself. A team's
  // task in PROCESSING with has_pending_submission is thus shown as PENDING and not as generating.
  const waitsForMe = Boolean(task.has_pending_invitation || (isTeam && task.has_pending_submission)) || hasInvitation;

  // An empty heading gives way to the task's number.
  const title = taskHeading(task) || task.task_no;
  const topic = task.topic?.trim();
  const isOwn = isCreator(viewed);
  return {
    title,
    topic: topic === title ? undefined : topic || undefined,
    isOwn,
    isBot: task.trigger_type === TriggerType.BOT || Boolean(task.creator_bot_name),
    status: waitsForMe ? TaskStatus.PENDING : task.status,
    isGenerating: !waitsForMe && isRunning(viewed),
    isInvited: hasInvitation,
    actions: isOwn ? actionsOfCreator(task, { isTeam, waitsForMe }) : ownParticipation(viewed) ? ['leave'] : [],
  };
}

/**
 * Cancelling depends on whether the task waits for the user, but the other checks look at the
 * task's real status and not at the PENDING that the card may show. A finished team task that
 * waits for its creator still offers 'regenerate' and 'edit'.
 */
function actionsOfCreator(task: SummaryTask, { isTeam, waitsForMe }: { isTeam: boolean; waitsForMe: boolean }) {
  const actions: CardAction[] = [];
  if (!waitsForMe && canCancel(task.status)) actions.push('cancel');
  if (task.status === TaskStatus.FAILED) actions.push('retry', 'edit');
  if (task.status === TaskStatus.COMPLETED) {
    if (isReferenceable(task)) actions.push('continue');
    actions.push('regenerate', 'edit');
    if (!isTeam) actions.push('schedule');
  }
  // Added whatever the status, so a creator's list is never empty and ends with 'delete'.
  return [...actions, 'delete' as const];
}
