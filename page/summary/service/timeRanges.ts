// The periods that a summary may cover. All count local calendar days, so a change of the clocks shifts no bound.

export const DAY_IN_MS = 86_400_000;

/** Offered in this order. */
export const PRESET_DAYS = [7, 15, 30] as const;

/** A longer range takes noticeably longer to read. */
export const LONG_RANGE_WARNING_DAYS = 31;

export interface SummaryTimeRange {
  /** In ISO 8601, like the end. */
  start: string;
  end: string;
  label: string;
  /** Where it was chosen. */
  source: 'picker' | 'default' | 'conversation';
}

export function startOfLocalDay(value: Date | number): Date {
  const day = new Date(value);
  day.setHours(0, 0, 0, 0);
  return day;
}

export function endOfLocalDay(value: Date | number): Date {
  const day = new Date(value);
  day.setHours(23, 59, 59, 999);
  return day;
}

/** The calendar days of a range, both ends counted. A change of the clocks makes a day an hour longer or shorter. */
export function countDays(first: Date, last: Date | number): number {
  return Math.round((startOfLocalDay(last).getTime() - startOfLocalDay(first).getTime()) / DAY_IN_MS) + 1;
}

export function scopeDates(range: Pick<SummaryTimeRange, 'start' | 'end'> | null | undefined): [Date, Date] | null {
  if (!range) return null;
  const start = new Date(range.start);
  const end = new Date(range.end);
  return Number.isNaN(start.getTime()) || Number.isNaN(end.getTime()) ? null : [start, end];
}

/** The last days up to the end of today. 0 and 1 are today alone. */
export function createLastDaysTimeRange(now: Date | number, days: number, label: string): SummaryTimeRange {
  const first = new Date(now);
  first.setDate(first.getDate() - Math.max(0, days - 1));
  return createCustomTimeRange(first, new Date(now), label);
}

/** Whole days, from the first to the last. */
export function createCustomTimeRange(first: Date, last: Date, label: string): SummaryTimeRange {
  return {
    start: startOfLocalDay(first).toISOString(),
    end: endOfLocalDay(last).toISOString(),
    label,
    source: 'picker',
  };
}

/** The preset that covers the same days if it is chosen now. */
export function presetDaysForValue(
  range: Pick<SummaryTimeRange, 'start' | 'end'> | null | undefined,
  now: Date | number,
) {
  const [first, last] = scopeDates(range) ?? [];
  if (!first || !last || countDays(last, now) !== 1) return undefined;
  return PRESET_DAYS.find((days) => days === countDays(first, last));
}
