/*
 * Works out which tasks want something from a person: a finished text not yet read, an invitation
 * not yet answered, or a report not yet submitted. `tasksOf` selects the visible tasks of a space,
 * `attentionCounts` sums up `attentionTo` over such a list, and `markSeen` clears the unread state
 * by writing to the task's `seen`.
 */
import type { Service } from '../service';
import {
  Answer,
  findMember,
  isActive,
  isTeam,
  mainVersions,
  maySee,
  type Task,
  TaskStatus,
  tasks,
  Worker,
} from './tasks';

/** What of a task waits for this person. */
export function attentionTo(task: Task, uid: string) {
  const member = findMember(task, uid);
  const [newest] = mainVersions(task);
  const canAct = isActive(task) && isTeam(task) && member !== undefined;
  // Somebody who has never opened the task has no entry in `seen`, which differs from the version
  // id and so counts as unread. A newer version makes it unread again.
  const is_unread = task.status === TaskStatus.completed && newest !== undefined && task.seen[uid] !== newest.id;
  const has_pending_invitation = canAct && member.answer === Answer.pending;
  // A report that is still being written doesn't wait for its owner; it must be finished first.
  const has_pending_submission =
    canAct && member.answer === Answer.accepted && member.worker === Worker.finished && !member.submittedAt;
  const needs_attention = is_unread || has_pending_invitation || has_pending_submission;
  return { needs_attention, is_unread, has_pending_invitation, has_pending_submission };
}

/** A person's tasks in one space. */
export function tasksOf(service: Service, uid: string, spaceId: string): Task[] {
  return [...tasks(service).values()].filter((task) => task.spaceId === spaceId && maySee(task, uid));
}

export function attentionCounts(own: Task[], uid: string) {
  const all = own.map((task) => attentionTo(task, uid));
  // The first number counts tasks, not reasons, so a task with two reasons adds one to it.
  return {
    attention_count: all.filter((one) => one.needs_attention).length,
    unread_count: all.filter((one) => one.is_unread).length,
    pending_invitation_count: all.filter((one) => one.has_pending_invitation).length,
    pending_submission_count: all.filter((one) => one.has_pending_submission).length,
  };
}

/** An older version than the newest leaves the task unread. */
export function markSeen(task: Task, uid: string, versionId: number): void {
  if (mainVersions(task)[0]?.id === versionId) task.seen[uid] = versionId;
}
