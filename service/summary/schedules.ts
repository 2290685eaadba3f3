/*
 * Keeps the schedules by which tasks are written again, and starts the repetitions that are due.
 * Adding, changing and switching all end in planning the next time, which a pass over the
 * schedules compares with the present. A due repetition either begins a new round of the task or,
 * if the team has yet to agree, marks the task as waiting; later passes then begin it once the
 * agreement is complete. Switching off or removing a schedule calls off such a wait.
 */
import { isDeepStrictEqual } from 'node:util';
import type { Service } from '../service';
import { nextNumber, table } from '../store/table';
import { RefusalCode, refusal } from './envelope';
import { beginRound, stopWaiting } from './rounds';
import { checkRhythm, nextRunAfter, type Rhythm } from './scheduleTimes';
import { lastDays, type SourceRef, SourceType } from './sources';
import {
  Answer,
  findTask,
  getTask,
  isActive,
  isTeam,
  mainVersions,
  type Task,
  TaskStatus,
  type TimeRange,
} from './tasks';

/** What each repetition covers. */
export const RangeType = { day: 1, week: 2, month: 3, sinceLast: 4 } as const;

export interface ScheduleSettings {
  title: string;
  rhythm: Rhythm;
  rangeType: number;
  sources: SourceRef[];
  /** What each repetition is asked to write; if blank, what the task was. */
  instruction: string;
  /** 1: everybody in the team has to agree once before the first repetition. */
  confirmPolicy: number;
}

/** Repeats a task. Each has at most one. */
export interface Schedule extends ScheduleSettings {
  id: number;
  taskId: number;
  isActive: boolean;
  /** The rhythm counts from here; in milliseconds, as the next time. */
  since: number;
  /**
   * Missing while the schedule is off, or if no day within the search fits the rhythm; it then
   * never counts as due.
   */
  nextAt?: number;
  /** Those who have agreed. */
  confirmed: string[];
}

/**
 * Keyed by the id as text, the form in which a request path gives it.
 */
export const schedules = table<Schedule>('summarySchedules');

/**
 * Returns undefined where getSchedule throws, so that adding can test for an existing one.
 */
export function findSchedule(service: Service, task: Task): Schedule | undefined {
  return [...schedules(service).values()].find(({ taskId }) => taskId === task.id);
}

export function getSchedule(service: Service, id: string): Schedule {
  const schedule = schedules(service).get(id);
  if (!schedule) throw refusal(RefusalCode.notFound, '定时任务不存在', 'This schedule does not exist.');
  return schedule;
}

export function addSchedule(service: Service, task: Task, settings: ScheduleSettings): Schedule {
  if (findSchedule(service, task))
    throw refusal(RefusalCode.conflict, '该总结已有定时更新', 'This summary has a schedule already.');
  const id = nextNumber(service, 'summarySchedule');
  const schedule = {
    ...settings,
    id,
    taskId: task.id,
    isActive: true,
    since: Date.now(),
    confirmed: [task.creatorUid],
  };
  // Checks the settings and plans the first run before the schedule is stored, so a refusal leaves
  // nothing in the table, though its number is used up.
  changeSchedule(service, schedule, settings);
  schedules(service).set(String(id), schedule);
  return schedule;
}

export function changeSchedule(service: Service, schedule: Schedule, settings: ScheduleSettings): void {
  checkRhythm(settings.rhythm);
  const task = getTask(service, schedule.taskId);
  // The task's present sources count too: a summary of a document cannot be scheduled by naming
  // other sources.
  if ([...settings.sources, ...task.sources].some(({ type }) => type === SourceType.document))
    throw refusal(RefusalCode.invalid, '文档总结暂不支持定时更新', 'Document summaries cannot run on a schedule.');
  // Has to precede the assignment, after which both rhythms would be equal. Changing only the
  // title keeps the count: a fortnightly run due on the 22nd stays on the 22nd.
  if (!isDeepStrictEqual(schedule.rhythm, settings.rhythm)) schedule.since = Date.now();
  Object.assign(schedule, settings);
  planNext(schedule);
}

export function switchSchedule(service: Service, schedule: Schedule, isActive: boolean): void {
  schedule.isActive = isActive;
  // The start of the rhythm is kept. A fortnightly schedule from 8 January, switched on again on
  // the 15th, next runs on the 22nd.
  planNext(schedule);
  if (!isActive) stopWaiting(getTask(service, schedule.taskId));
}

export function removeSchedule(service: Service, schedule: Schedule): void {
  schedules(service).delete(String(schedule.id));
  // The task may be gone already, and then there is no wait to call off.
  const task = findTask(service, schedule.taskId);
  if (task) stopWaiting(task);
}

export function confirmSchedule(schedule: Schedule, uid: string): void {
  if (!schedule.confirmed.includes(uid)) schedule.confirmed.push(uid);
}

function planNext(schedule: Schedule): void {
  const { rhythm, since } = schedule;
  // Counts on from the present, so times missed in between are not made up: after three missed
  // weeks there is one repetition.
  schedule.nextAt = schedule.isActive ? nextRunAfter(rhythm, since, Date.now()) : undefined;
}

export function runDueSchedules(service: Service, now: number): void {
  for (const schedule of schedules(service).values()) {
    const task = findTask(service, schedule.taskId);
    if (!task) continue;
    if (schedule.nextAt !== undefined && schedule.nextAt <= now) {
      // Planned before repeating, because repeat may skip a busy task. The time would otherwise
      // stay due and be tried again at each pass.
      planNext(schedule);
      // The other branch serves a repetition that came due earlier and was held up, and begins it
      // without waiting for another due time.
      repeat(service, schedule, task);
    } else if (task.awaitsConfirmation && isAgreed(schedule, task)) repeat(service, schedule, task);
  }
}

/** Skips a task that is being written or waits for an answer to an invitation. */
export function repeat(service: Service, schedule: Schedule, task: Task): void {
  if (isActive(task) && !task.awaitsConfirmation) return;
  service.store.saveSoon();
  // Sources and range stay untouched while waiting, so calling the repetition off leaves the task
  // with those it had.
  if (!isAgreed(schedule, task)) {
    Object.assign(task, { status: TaskStatus.waiting, awaitsConfirmation: true });
    return;
  }
  // The range is reckoned when writing begins, not when it was due, so a late agreement still
  // gives recent messages.
  Object.assign(task, { sources: schedule.sources, range: rangeOf(schedule, task) });
  const note = schedule.instruction.trim() || task.requirement || task.topic;
  // As the operation is not 'generate', a team's reports are submitted by themselves and its text
  // follows without anybody's help. Beginning also clears the wait, so the next pass does not
  // start it again.
  beginRound(service, task, { operation: 'scheduled_generate', note });
}

function isAgreed({ confirmPolicy, confirmed }: Schedule, task: Task): boolean {
  const people = task.members.filter(({ answer }) => answer === Answer.accepted);
  // Agreements are kept, so each person is asked once. Somebody who accepts an invitation later is
  // missing from the list and holds up the next repetition.
  return confirmPolicy !== 1 || !isTeam(task) || people.every(({ uid }) => confirmed.includes(uid));
}

function rangeOf({ rangeType }: Schedule, task: Task): TimeRange {
  const week = lastDays(7);
  if (rangeType === RangeType.day) return lastDays(1);
  if (rangeType === RangeType.month) return lastDays(30);
  // Only the start is replaced. If the newest version is ten days old, the range reaches back ten
  // days; without any version it stays a week.
  if (rangeType === RangeType.sinceLast) return { ...week, start: mainVersions(task)[0]?.writtenAt ?? week.start };
  return week;
}
