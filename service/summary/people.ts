import { isInSpace } from '../domain/spaces';
import { isoTime } from '../domain/time';
import { users } from '../domain/users';
import type { Service } from '../service';
import { rowKey, table } from '../store/table';
import { RefusalCode, refusal } from './envelope';
import { endStreams } from './eventStreams';
import { reopen, settle } from './rounds';
import { startRun, stopRun } from './runs';
import type { SourceRef } from './sources';
import { Answer, findMember, isActive, type Member, Mode, type Task, Worker } from './tasks';

/** Somebody was invited, and may turn out to be away: see `absentPeople.ts`. */
export interface Invitation {
  taskId: number;
  uid: string;
  /** When an absent person does the next thing, in milliseconds. */
  actsAt: number;
}

export const ABSENT_PERSON_WAITS_MS = 3000;

export const invitations = table<Invitation>('summaryInvitations');

export function newMember(uid: string, answer: number = Answer.pending): Member {
  return { uid, answer, worker: Worker.waiting, stage: '', versions: [] };
}

/** Those of the named people who can be invited: others of the space, and no bots. */
export function invitablePeople(service: Service, spaceId: string, inviter: string, uids: string[]): string[] {
  const others = [...new Set(uids)].filter((uid) => uid !== inviter);
  if (others.some((uid) => !isInSpace(service, spaceId, uid) || users(service).get(uid)?.robot))
    throw refusal(RefusalCode.invalid, '参与人必须是组织成员', 'Participants must be people of this organization.');
  return others;
}

/** Takes an ended task up again. Checks no rights. */
export function invite(service: Service, task: Task, uids: string[]): void {
  if (task.mode === Mode.byChat)
    throw refusal(RefusalCode.conflict, '按群聊总结没有参与人', 'A summary by chat has no participants.');
  const newcomers = uids.filter((uid) => !findMember(task, uid));
  if (newcomers.length === 0) return;
  task.members.push(...newcomers.map((uid) => newMember(uid)));
  reopen(service, task);
  settle(service, task);
  for (const uid of newcomers) {
    const actsAt = Date.now() + ABSENT_PERSON_WAITS_MS;
    invitations(service).set(rowKey(task.id, uid), { taskId: task.id, uid, actsAt });
  }
}

function getInvited(task: Task, uid: string): Member {
  const member = findMember(task, uid);
  if (member?.answer === Answer.pending && isActive(task)) return member;
  throw refusal(RefusalCode.conflict, '该邀请已失效', 'This invitation is no longer open.');
}

/** With sources of their own, or else with those of the task that they can read. */
export function accept(service: Service, task: Task, uid: string, sources?: SourceRef[]): void {
  const member = getInvited(task, uid);
  Object.assign(member, { answer: Answer.accepted, answeredAt: isoTime(), sources });
  startRun(service, task, uid, { operation: 'generate', note: task.round.note });
  settle(service, task);
}

export function decline(service: Service, task: Task, uid: string): void {
  Object.assign(getInvited(task, uid), { answer: Answer.declined, answeredAt: isoTime() });
  settle(service, task);
}

/** Somebody leaves or is removed. The creator stays. */
export function dropMember(service: Service, task: Task, uid: string): void {
  if (uid === task.creatorUid) throw refusal(RefusalCode.conflict, '创建者不能退出', 'The creator cannot leave.');
  if (!findMember(task, uid)) throw refusal(RefusalCode.notFound, '成员不存在', 'This member does not exist.');
  stopRun(service, task, uid);
  task.members = task.members.filter((member) => member.uid !== uid);
  endStreams(service, task.id, 'error', { message: '' }, uid);
  settle(service, task);
}
