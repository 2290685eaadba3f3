import type { Language } from '../domain/Refusal';
import type { Service } from '../service';
import { table } from '../store/table';
import { RefusalCode, refusal } from './envelope';
import type { SourceRef } from './sources';
import type { SummaryText } from './summariser/summarise';

export const TaskStatus = { pending: 0, waiting: 1, processing: 2, completed: 3, failed: 4, cancelled: 5 } as const;
export const Mode = { byChat: 1, byPerson: 2 } as const;
export const Trigger = { manual: 1, scheduled: 2, agent: 3, bot: 4 } as const;
export const Answer = { pending: 0, accepted: 1, declined: 2 } as const;
/** How far a person's report has come. */
export const Worker = { waiting: 0, working: 1, finished: 2, failed: 3 } as const;

/** How a version came about. */
export type Operation = 'generate' | 'regenerate' | 'scheduled_generate' | 'refine' | 'manual_edit' | 'restore';

/** One state of a text. It is never changed: each edit adds another. */
export interface Version {
  /** Unique among all texts of all tasks. */
  id: number;
  /** Counts from 1 within its text. */
  number: number;
  operation: Operation;
  /** The request or the feedback that it answers. */
  note?: string;
  /** Of a restored one: where it was taken from. */
  parentId?: number;
  writtenAt: string;
  writtenBy: string;
  /** How many messages or paragraphs were read for it. */
  messageCount: number;
  text: SummaryText;
}

export interface TimeRange {
  start: string;
  end: string;
}

export interface Round {
  operation: Operation;
  /** The request that the texts answer. */
  note: string;
}

/** Somebody who takes part, with their own report. */
export interface Member {
  uid: string;
  answer: number;
  answeredAt?: string;
  /** Chosen on accepting; else those of the task. */
  sources?: SourceRef[];
  worker: number;
  /** The last stage that the writing of the report reached. */
  stage: string;
  submittedAt?: string;
  /** Newest first. */
  versions: Version[];
}

export interface Task {
  id: number;
  spaceId: string;
  creatorUid: string;
  /** The bot that made the task for its creator. */
  botUid?: string;
  title: string;
  /** The request in the user's words. */
  topic: string;
  /** What a repetition goes by. Empty for what an agent has saved, until somebody completes it. */
  requirement: string;
  language: Language;
  mode: number;
  trigger: number;
  status: number;
  /** None: all chats that a person has in the space. */
  sources: SourceRef[];
  /** None: the last seven days. */
  range?: TimeRange;
  /** The chat in whose panel the task stands. */
  origin?: SourceRef;
  createdAt: string;
  completedAt?: string;
  failure?: string;
  /** A task by person has its creator first; one by chat has nobody. More than one make it a team's. */
  members: Member[];
  /** Those of the text by chat or of the team, newest first. */
  versions: Version[];
  /** What the present or the last round of writing answers. */
  round: Round;
  /** The next round has come, and waits until all have agreed to the schedule. */
  awaitsConfirmation?: boolean;
  /** By uid, the newest version that each has seen. */
  seen: Record<string, number>;
}

export const tasks = table<Task>('summaryTasks');

export const KEPT_VERSIONS = 3;

const NUMBER_BASE = 1000;

/** The short number of links; it opens nothing by itself. */
export function taskNumber({ id }: Pick<Task, 'id'>): string {
  return `S${NUMBER_BASE + id}`;
}

/** By its id or its number. */
export function findTask(service: Service, idOrNumber: string | number): Task | undefined {
  const [, number] = /^S(\d+)$/.exec(String(idOrNumber)) ?? [];
  return tasks(service).get(number ? String(Number(number) - NUMBER_BASE) : String(idOrNumber));
}

/** Of any space unless one is named. */
export function getTask(service: Service, idOrNumber: string | number, spaceId?: string): Task {
  const task = findTask(service, idOrNumber);
  if (task && (spaceId === undefined || task.spaceId === spaceId)) return task;
  throw refusal(RefusalCode.notFound, '总结不存在', 'This summary does not exist.');
}

export function findMember(task: Task, uid: string): Member | undefined {
  return task.members.find((member) => member.uid === uid);
}

export function maySee(task: Task, uid: string): boolean {
  return task.creatorUid === uid || findMember(task, uid) !== undefined;
}

/** A task of the space, for those who made it or take part in it. */
export function openTask(service: Service, uid: string, spaceId: string, idOrNumber: string | number): Task {
  const task = getTask(service, idOrNumber, spaceId);
  if (!maySee(task, uid)) throw refusal(RefusalCode.forbidden, '没有权限查看该总结', 'You cannot see this summary.');
  return task;
}

export function isTeam({ members }: Task): boolean {
  return members.length > 1;
}

export function isActive({ status }: Task): boolean {
  return status < TaskStatus.completed;
}

/** The text that the task is about: the team's or the chat's, or the report of somebody who works alone. */
export function mainVersions(task: Task): Version[] {
  const [first] = task.members;
  return first && !isTeam(task) ? first.versions : task.versions;
}
