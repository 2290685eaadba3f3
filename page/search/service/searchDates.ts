// The search in a conversation counts days by the local calendar, the search of everything by Shanghai's.
import { dateFormat } from '@/framework/format/time';
import type { DateFilter, DatePreset } from './searchRecords';

const DAY_SECONDS = 86_400;
/** Shanghai's clocks never change. */
const CN_OFFSET_SECONDS = 8 * 3600;

/** Today included. */
const PRESET_DAYS: Record<DatePreset, number> = { today: 1, last_7_days: 7, last_30_days: 30 };

export function toSeconds(date: Date): number {
  return Math.floor(date.getTime() / 1000);
}

/** No date is better than one in 1970, which a time in seconds would show as. */
export function plausibleMillis(value: unknown): number | null {
  return typeof value === 'number' && value > 1e11 && value < 1e14 ? value : null;
}

/** `2026-03-04`, the local day. */
export function secondsToDateOnly(seconds: number): string {
  return dateFormat(new Date(seconds * 1000), 'yyyy-MM-dd');
}

export function secondsToDateOnlyCN(seconds: number): string {
  return new Date((seconds + CN_OFFSET_SECONDS) * 1000).toISOString().slice(0, 10);
}

/** `2026-03`, the local month. */
export function monthLabel(seconds: number): string {
  return dateFormat(new Date(seconds * 1000), 'yyyy-MM');
}

/** Counted in calendar days, since the day on which the clocks change hasn't 24 hours. */
export function startOfDay(date: Date, daysLater = 0): number {
  return toSeconds(new Date(date.getFullYear(), date.getMonth(), date.getDate() + daysLater));
}

export function endOfDay(date: Date): number {
  return startOfDay(date, 1) - 1;
}

export function localDatePresetRange(datePreset: DatePreset, now = new Date()): Required<DateFilter> {
  return { datePreset, startAt: startOfDay(now, 1 - PRESET_DAYS[datePreset]), endAt: endOfDay(now) };
}

export function cnDatePresetRange(datePreset: DatePreset, now = new Date()): Required<DateFilter> {
  const today = Math.floor((toSeconds(now) + CN_OFFSET_SECONDS) / DAY_SECONDS);
  const tomorrowAt = (today + 1) * DAY_SECONDS - CN_OFFSET_SECONDS;
  return { datePreset, startAt: tomorrowAt - PRESET_DAYS[datePreset] * DAY_SECONDS, endAt: tomorrowAt - 1 };
}
