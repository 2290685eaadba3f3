/*
 * Keeps each user's notification pause and sends them a command when it is set. Whether a pause
 * still runs is worked out on reading, so one that runs out needs no clean-up and sends nothing.
 */
import type { Service } from '../service';
import { table } from '../store/table';
import { command } from './commands';
import { isoTime } from './time';

/** The end of a pause in milliseconds, "manual" for one without an end, or null for none. */
export type PauseEnd = number | 'manual' | null;

const pauses = table<{ end: PauseEnd; revision: number }>('notificationPauses');

export function pauseRecord(service: Service, uid: string) {
  const { end, revision } = pauses(service).get(uid) ?? { end: null, revision: 0 };
  const common = { revision, server_time: isoTime() };
  if (end === 'manual') return { ...common, paused: true, mode: 'manual' };
  if (end === null || end <= Date.now()) return { ...common, paused: false };
  return { ...common, paused: true, mode: 'timed', paused_until: new Date(end).toISOString() };
}

export function setPause(service: Service, uid: string, end: PauseEnd) {
  // The revision rises with each call, even for null or an unchanged end: 4 becomes 5.
  pauses(service).set(uid, { end, revision: pauseRecord(service, uid).revision + 1 });
  const record = pauseRecord(service, uid);
  command(service, [uid], 'user.notification_pause.changed', record);
  return record;
}
