// What a list asks the page of a task to do as soon as it has opened and loaded.
import type { SummaryTaskId } from './records';

export type SummaryDetailAction = 'schedule' | 'regenerate' | 'retry' | 'edit';

const LIFETIME_MS = 120_000;

/** One for each task and space; a newer wish takes the place of an older one. */
const pendingByTask = new Map<string, { action: SummaryDetailAction; expiresAt: number }>();

const keyOf = (taskId: SummaryTaskId, spaceId: string | undefined) => `${spaceId ?? ''}:${taskId}`;

/** Whoever only opens the task wants nothing of it. */
export function requestSummaryDetailAction(
  taskId: SummaryTaskId,
  spaceId: string | undefined,
  action: SummaryDetailAction | undefined,
): void {
  const key = keyOf(taskId, spaceId);
  if (action) pendingByTask.set(key, { action, expiresAt: Date.now() + LIFETIME_MS });
  else pendingByTask.delete(key);
}

/** For the page that opens. From then on the wish is its own, and ends with it. */
export function consumeSummaryDetailAction(
  taskId: number,
  spaceId: string | undefined,
): SummaryDetailAction | undefined {
  const key = keyOf(taskId, spaceId);
  const pending = pendingByTask.get(key);
  pendingByTask.delete(key);
  return pending && pending.expiresAt > Date.now() ? pending.action : undefined;
}
