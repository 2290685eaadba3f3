// The tasks made in this client. The end of one is announced even when no page ever saw it unfinished.
import { isJsonObject } from '@/imClient/frames';
import { readStoredList, writeStoredList } from './storedList';

const STORAGE_KEY = 'summary-group-tip-agent-eligible:v1';
const MAX_TASKS = 100;
const LIFETIME_MS = 600_000;

interface EligibleTask {
  id: number;
  /** When it was marked. */
  ts: number;
}

/** One page announces a task once, also where nothing can be stored. */
const consumed = new Set<number>();

const isTaskId = (id: unknown): id is number => Number.isInteger(id) && Number(id) > 0;

export function markAgentSummaryNotificationEligible(taskId: number): void {
  if (!isTaskId(taskId)) return;
  const others = readEligibleTasks().filter(({ id }) => id !== taskId);
  writeStoredList(STORAGE_KEY, [...others, { id: taskId, ts: Date.now() }].slice(-MAX_TASKS));
}

/** Answers whether the task may be announced, which this ends. */
export function consumeAgentSummaryNotificationEligibility(taskId: number): boolean {
  const eligible = readEligibleTasks();
  const others = eligible.filter(({ id }) => id !== taskId);
  if (others.length === eligible.length || consumed.has(taskId)) return false;
  consumed.add(taskId);
  writeStoredList(STORAGE_KEY, others);
  return true;
}

function readEligibleTasks(): EligibleTask[] {
  const now = Date.now();
  const isValid = (entry: unknown): entry is EligibleTask =>
    isJsonObject(entry) && isTaskId(entry.id) && Number(entry.ts) <= now && now - Number(entry.ts) <= LIFETIME_MS;
  return readStoredList(STORAGE_KEY).filter(isValid);
}
