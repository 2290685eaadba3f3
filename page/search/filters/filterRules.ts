import { endOfDay, startOfDay } from '../service/searchDates';
import type { ChannelSearchFilters, DateFilter, DatePreset } from '../service/searchRecords';

/** Spread over filters, it removes their dates. */
export const NO_DATES: DateFilter = { datePreset: undefined, startAt: undefined, endAt: undefined };

export function hasDates({ datePreset, startAt, endAt }: DateFilter): boolean {
  return Boolean(datePreset || startAt || endAt);
}

/** "Today" is the day of the search, also when it was chosen the day before. Else the filters stay the same object. */
export function withPresentDates<Filters extends DateFilter>(
  filters: Filters,
  rangeOf: (preset: DatePreset) => DateFilter,
): Filters {
  const range = filters.datePreset && rangeOf(filters.datePreset);
  return !range || range.endAt === filters.endAt ? filters : { ...filters, ...range };
}

export function activeChannelSearchFilterCount(filters: ChannelSearchFilters): number {
  return filters.senderUids.length + Number(filters.sort !== 'time_desc') + Number(hasDates(filters));
}

/** Without the value if it is there, else with it at the end. */
export function toggled<Value>(values: readonly Value[], value: Value): Value[] {
  return values.includes(value) ? values.filter((each) => each !== value) : [...values, value];
}

/** A bound set by hand, or removed. It ends the preset, and takes away another bound that would leave no day. */
export function withPickedDay(dates: DateFilter, bound: 'startAt' | 'endAt', day: Date | undefined): DateFilter {
  const picked = { [bound]: day && (bound === 'startAt' ? startOfDay(day) : endOfDay(day)) };
  const { startAt, endAt } = { ...dates, ...picked };
  return startAt && endAt && startAt > endAt ? { ...NO_DATES, ...picked } : { ...NO_DATES, startAt, endAt };
}
