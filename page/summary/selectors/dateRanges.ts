import { DAY_IN_MS, startOfLocalDay } from '../service/timeRanges';

/** What two date fields hold, of which each may be empty. */
export interface PickedDays {
  first?: Date;
  last?: Date;
}

/** The calendar days of a range, both ends counted. A change of the clocks makes a day an hour longer or shorter. */
export function countDays(first: Date, last: Date): number {
  return Math.round((startOfLocalDay(last).getTime() - startOfLocalDay(first).getTime()) / DAY_IN_MS) + 1;
}
