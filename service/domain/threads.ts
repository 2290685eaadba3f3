/*
 * Stores threads by their short id and translates between a thread and its channel id. Deleting a
 * thread only sets its status, so the entry stays in the table; the lookups here leave such
 * threads out, whereas reading `threads` directly still finds them.
 */
import type { Service } from '../service';
import { table } from '../store/table';
import type { Note } from './notes';
import { notFound } from './Refusal';

export const ThreadStatus = { active: 1, archived: 2, deleted: 3 } as const;

/** Every member of the group can read and write in its threads; a thread's own members are those who follow it. */
export interface Thread {
  shortId: string;
  groupNo: string;
  name: string;
  creatorUid: string;
  status: number;
  members: string[];
  createdAt: string;
  updatedAt: string;
  sourceMessageId?: string;
  note?: Note;
}

export const threads = table<Thread>('threads');

const SEPARATOR = '____';

export function threadChannelId(thread: Pick<Thread, 'groupNo' | 'shortId'>): string {
  return `${thread.groupNo}${SEPARATOR}${thread.shortId}`;
}

export function findThreadByChannelId(service: Service, channelId: string): Thread | undefined {
  const thread = threads(service).get(channelId.split(SEPARATOR)[1] ?? '');
  // Rebuilding the id checks the group as well: if t9 belongs to g1, "g1____t9" finds it, but
  // "g2____t9" and "g1____t9____x" do not.
  return thread && threadChannelId(thread) === channelId && thread.status !== ThreadStatus.deleted ? thread : undefined;
}

/**
 * Takes the short id alone and throws for a deleted thread just as for an unknown one.
 */
export function getThread(service: Service, shortId: string): Thread {
  const thread = threads(service).get(shortId);
  if (!thread || thread.status === ThreadStatus.deleted) throw notFound('thread');
  return thread;
}

export function threadsOf(service: Service, groupNo: string): Thread[] {
  return [...threads(service).values()].filter(
    (thread) => thread.groupNo === groupNo && thread.status !== ThreadStatus.deleted,
  );
}
