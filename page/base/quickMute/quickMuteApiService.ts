/*
 * Reads, sets and lifts the account's notification pause over REST, and gives each answer an
 * estimate of the service's clock offset.
 */
import { APIClient } from '@/framework/rest/apiClient';
import { clockOffset, type NotificationPause, type PauseRecord, toState } from './quickMuteState';

const PATH = '/user/notification-pause';

export interface QuickMuteRequest {
  duration: 'manual' | '30m' | '1h' | 'custom';
  /** Milliseconds; for "custom". */
  endAt?: number;
}

export const QuickMuteApiService = {
  getState: () => measured(() => APIClient.shared.get(PATH)),
  setMute: (request: QuickMuteRequest) => measured(() => APIClient.shared.put(PATH, bodyOf(request))),
  resume: () => measured(() => APIClient.shared.delete(PATH)),
};

/** Takes the service to have answered halfway between sending and receiving. */
async function measured(call: () => Promise<PauseRecord>): Promise<NotificationPause> {
  const sentAt = Date.now();
  const record = await call();
  // Sent at 1000 and received at 1400, the answer is dated 1200; a server time of 6200 then gives
  // an offset of 5000. An unreadable time gives 0.
  return toState(record, clockOffset(record.server_time, (sentAt + Date.now()) / 2) ?? 0);
}

function bodyOf({ duration, endAt = 0 }: QuickMuteRequest): object {
  if (duration === 'manual') return { mode: 'manual' };
  if (duration !== 'custom') return { duration };
  // A missing `endAt` is 0 and fails here too. `measured` turns the throw into a rejection.
  if (!Number.isFinite(endAt) || endAt <= Date.now()) throw new Error('A future notification pause time is required');
  return { paused_until: new Date(endAt).toISOString() };
}
