import { isJsonObject } from '@/imClient/frames';

/** What a pause silences on this device. With "sound" the tone still plays, and only the pop-up stays away. */
export type QuickMuteScope = 'sound' | 'sound-and-popup';

/** A pause of notifications, as the service keeps it for all devices of the account. */
export interface NotificationPause {
  active: boolean;
  mode?: 'manual' | 'timed';
  /** Milliseconds, on the service's clock. */
  endAt?: number;
  revision: number;
  serverTime?: string;
  /** The service's clock minus this device's, in milliseconds. */
  serverOffset?: number;
}

export interface QuickMuteState extends NotificationPause {
  scope: QuickMuteScope;
}

export interface PauseRecord {
  paused?: boolean;
  mode?: 'manual' | 'timed';
  paused_until?: string;
  revision?: number;
  server_time?: string;
}

/** Whether a timed pause has ended is left to the store: only it knows the service's clock for a pushed record. */
export function toState(record: PauseRecord, serverOffset?: number): NotificationPause {
  const paused = record.paused === true;
  const endAt = Date.parse(record.paused_until ?? '') || undefined;
  const impliedMode = endAt ? 'timed' : paused ? 'manual' : undefined;
  return {
    active: paused,
    mode: record.mode ?? impliedMode,
    endAt,
    revision: record.revision ?? 0,
    serverTime: record.server_time,
    serverOffset,
  };
}

export function parseQuickMuteCMD(param: unknown): NotificationPause | undefined {
  const isRecord = isJsonObject(param) && typeof param.revision === 'number' && typeof param.paused === 'boolean';
  return isRecord ? toState(param) : undefined;
}

export function isInForce({ active, mode, endAt }: NotificationPause, serverNow: number): boolean {
  return active && (mode === 'manual' || (endAt ?? 0) > serverNow);
}

/** Nothing when the service named no time that can be read. */
export function clockOffset(serverTime: string | undefined, localTime: number): number | undefined {
  const offset = Date.parse(serverTime ?? '') - localTime;
  return Number.isFinite(offset) ? offset : undefined;
}
