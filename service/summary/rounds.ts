import type { Language } from '../domain/Refusal';
import { isoTime } from '../domain/time';
import type { Service } from '../service';
import { RefusalCode, refusal } from './envelope';
import { endStreams } from './eventStreams';
import { advanceRun, findRun, type Run, startRun, stopRun, writeForTeam } from './runs';
import {
  Answer,
  findMember,
  isActive,
  isTeam,
  type Member,
  Mode,
  mainVersions,
  type Round,
  type Task,
  TaskStatus,
  Worker,
} from './tasks';
import { addVersion } from './versions';

// The life of a task: a round of writing begins, its people send in their reports, and it ends.

const CANCELLED: Record<Language, string> = { 'zh-CN': '任务已取消', 'en-US': 'The task was cancelled.' };

/** Writes everything anew. The reports of a repeated round go to the team by themselves. */
export function beginRound(service: Service, task: Task, round: Round): void {
  Object.assign(task, { round, status: TaskStatus.pending, completedAt: undefined, failure: undefined });
  task.awaitsConfirmation = undefined;
  if (task.mode === Mode.byChat) startRun(service, task, '', round);
  for (const { uid, answer } of task.members) {
    if (answer === Answer.accepted) startRun(service, task, uid, round, isTeam(task) && round.operation !== 'generate');
  }
  settle(service, task);
}

/** Lets an ended task go on with the reports that it has; only those that are missing are written. */
export function reopen(service: Service, task: Task): void {
  if (isActive(task)) return;
  Object.assign(task, { status: TaskStatus.processing, completedAt: undefined, failure: undefined });
  for (const { uid, answer, worker } of task.members) {
    if (answer === Answer.accepted && worker !== Worker.finished) startRun(service, task, uid, task.round);
  }
}

/** Brings the status of an active task by person in line with its people and their reports, after any change of them. */
export function settle(service: Service, task: Task): void {
  if (!isActive(task) || task.mode === Mode.byChat) return;
  stopRun(service, task, '');
  const people = task.members.filter(({ answer }) => answer !== Answer.declined);
  const mustWait = task.awaitsConfirmation || people.some(({ answer }) => answer === Answer.pending);

  if (mustWait) task.status = TaskStatus.waiting;
  else if (isTeam(task)) {
    task.status = TaskStatus.processing;
    if (people.every(({ submittedAt }) => submittedAt)) startRun(service, task, '', task.round);
  } else if (people[0]?.worker === Worker.finished) end(service, task, TaskStatus.completed);
  else if (task.status === TaskStatus.waiting) task.status = TaskStatus.processing;
}

/** A repetition that waits for people's agreement is called off. The task stands as it did before. */
export function stopWaiting(task: Task): void {
  if (!task.awaitsConfirmation) return;
  const status = mainVersions(task).length > 0 ? TaskStatus.completed : TaskStatus.cancelled;
  Object.assign(task, { status, awaitsConfirmation: undefined });
}

export function cancel(service: Service, task: Task): void {
  if (!isActive(task)) throw refusal(RefusalCode.conflict, '任务已结束', 'This task has ended already.');
  end(service, task, TaskStatus.cancelled, CANCELLED[task.language]);
}

function end(service: Service, task: Task, status: number, reason = ''): void {
  for (const uid of ['', ...task.members.map((member) => member.uid)]) stopRun(service, task, uid);
  task.status = status;
  task.awaitsConfirmation = undefined;
  if (status === TaskStatus.completed) task.completedAt = isoTime();
  if (status === TaskStatus.failed) task.failure = reason;
  // Before its readers hear of it, since they ask at once.
  service.store.save();
  if (status === TaskStatus.completed) endStreams(service, task.id, 'done', {});
  else endStreams(service, task.id, 'error', { message: reason });
}

/** Takes the next step of a run, with all that follows from its last one. */
export function work(service: Service, task: Task, run: Run): void {
  const outcome = advanceRun(service, task, run);
  const author = findMember(task, run.uid);
  if (outcome === 'going') {
    service.store.saveSoon();
  } else if (outcome !== 'written') {
    end(service, task, TaskStatus.failed, outcome.failure);
  } else if (author) {
    if (run.submits) author.submittedAt = isoTime();
    settle(service, task);
    service.store.save();
    endStreams(service, task.id, 'done', {}, run.uid);
  } else {
    end(service, task, TaskStatus.completed);
  }
}

/** The caller's own report, for those who have accepted. */
export function getReport(task: Task, uid: string): Member {
  const member = findMember(task, uid);
  if (member?.answer === Answer.accepted) return member;
  throw refusal(RefusalCode.notFound, '还没有你的个人总结', 'There is no report of yours yet.');
}

/** A report that can be changed, since nothing is writing it. */
export function getFinishedReport(service: Service, task: Task, uid: string): Member {
  const member = getReport(task, uid);
  if (member.versions.length > 0 && !findRun(service, { taskId: task.id, uid })) return member;
  throw refusal(RefusalCode.conflict, '个人总结尚未生成完成', 'The report is still being written.');
}

export function submit(service: Service, task: Task, uid: string): void {
  const report = getFinishedReport(service, task, uid);
  if (report.submittedAt || !isActive(task) || !isTeam(task))
    throw refusal(RefusalCode.conflict, '当前无法提交', 'There is nothing to submit now.');
  report.submittedAt = isoTime();
  settle(service, task);
}

/** After a member has changed a report: what the team has of it must say the same. */
export function passOnChange(service: Service, task: Task, author: Member): void {
  if (!isTeam(task) || !author.submittedAt) return;
  if (task.status === TaskStatus.completed) {
    const written = writeForTeam(service, task, task.round.note);
    const version = addVersion(service, task.versions, {
      operation: 'manual_edit',
      writtenBy: author.uid,
      ...written,
    });
    task.seen[author.uid] = version.id;
  } else {
    settle(service, task);
  }
}
