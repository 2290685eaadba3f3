// What a list asks the page of a task to do as soon as it has opened and loaded.

export type SummaryDetailAction = 'schedule' | 'regenerate' | 'retry' | 'edit';

const LIFETIME_MS = 120_000;

/** One for each task and space; a newer wish takes the place of an older one. */
const pendingByTask = new Map<string, { action: SummaryDetailAction; expiresAt: number }>();

const keyOf = (taskId: number, spaceId: string | undefined) => `${spaceId ?? ''}:${taskId}`;

export function requestSummaryDetailAction(
  taskId: number,
  spaceId: string | undefined,
  action: SummaryDetailAction,
): void {
  pendingByTask.set(keyOf(taskId, spaceId), { action, expiresAt: Date.now() + LIFETIME_MS });
}

/** Takes the action, so that it happens once. One that isn't accepted waits on. */
export function consumeSummaryDetailAction(
  taskId: number,
  spaceId: string | undefined,
  accepts: (action: SummaryDetailAction) => boolean = () => true,
): SummaryDetailAction | undefined {
  const key = keyOf(taskId, spaceId);
  const pending = pendingByTask.get(key);
  if (!pending) return undefined;
  const isExpired = pending.expiresAt <= Date.now();
  if (!isExpired && !accepts(pending.action)) return undefined;
  pendingByTask.delete(key);
  return isExpired ? undefined : pending.action;
}

export function requestSummaryScheduleOpen(taskId: number, spaceId: string | undefined): void {
  requestSummaryDetailAction(taskId, spaceId, 'schedule');
}

export function consumeSummaryScheduleOpen(taskId: number, spaceId: string | undefined): boolean {
  return consumeSummaryDetailAction(taskId, spaceId, (action) => action === 'schedule') !== undefined;
}
