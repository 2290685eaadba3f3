import { RefusalCode, refusal } from './envelope';

/** When a summary is repeated: every so many days or months, or, in older schedules, by a cron expression. */
export interface Rhythm {
  cron: string;
  days: number;
  months: number;
  /** 1 Monday to 7 Sunday, for whole weeks; 0 for any. */
  dayOfWeek: number;
  /** 0 for that on which the schedule began. */
  dayOfMonth: number;
  /** "HH:mm". */
  time: string;
}

const MAX_DAYS = 3650;
const MAX_MONTHS = 120;
/** Longer than the longest interval, and than the time from one 29 February to the next. */
const DAYS_AHEAD = 4000;
const DAY_MS = 24 * 3600_000;
/** All schedules go by the clocks of UTC+8. Times shifted by this have their clock in the UTC fields of a date. */
const ZONE_MS = 8 * 3600_000;

const TIME = /^([01]\d|2[0-3]):[0-5]\d$/;
const CRON = /^([1-5]?\d) (1?\d|2[0-3])( (\*|\d+(-\d+)?(,\d+(-\d+)?)*)){3}$/;

const isByCron = ({ days, months }: Rhythm) => days === 0 && months === 0;

export function checkRhythm(rhythm: Rhythm): Rhythm {
  const { cron, days, months, dayOfWeek, dayOfMonth, time } = rhythm;
  const isSound = isByCron(rhythm) ? CRON.test(cron) : days <= MAX_DAYS && months <= MAX_MONTHS && TIME.test(time);
  if (!isSound || dayOfWeek > 7 || dayOfMonth > 31)
    throw refusal(RefusalCode.invalid, '定时周期无效', 'This is not a valid schedule.');
  return rhythm;
}

/** The first time after `now` in a rhythm that began at `since`, all in milliseconds. A 30 February never comes. */
export function nextRunAfter(rhythm: Rhythm, since: number, now: number): number | undefined {
  const [start, present] = [since + ZONE_MS, now + ZONE_MS];
  const fits = isByCron(rhythm)
    ? fitsCron(rhythm)
    : rhythm.months > 0
      ? fitsMonths(rhythm, start)
      : fitsDays(rhythm, start);
  for (let day = startOfDay(present); day < present + DAYS_AHEAD * DAY_MS; day += DAY_MS) {
    const time = timeOn(rhythm, day);
    if (time > present && fits(day)) return time - ZONE_MS;
  }
  return undefined;
}

/** "YYYY-MM-DD HH:mm:ss" by the clocks of UTC+8. */
export function zonelessTime(time: number): string {
  return new Date(time + ZONE_MS).toISOString().slice(0, 19).replace('T', ' ');
}

const startOfDay = (time: number) => time - (time % DAY_MS);

function timeOn(rhythm: Rhythm, day: number): number {
  const clock = isByCron(rhythm) ? rhythm.cron.split(' ').slice(0, 2).reverse() : rhythm.time.split(':');
  const [hours = 0, minutes = 0] = clock.map(Number);
  return day + (hours * 60 + minutes) * 60_000;
}

function fitsDays(rhythm: Rhythm, start: number): (day: number) => boolean {
  const weekday = rhythm.days % 7 === 0 ? rhythm.dayOfWeek : 0;
  let first = startOfDay(start);
  while (timeOn(rhythm, first) <= start || (weekday > 0 && new Date(first).getUTCDay() !== weekday % 7))
    first += DAY_MS;
  return (day) => day >= first && (day - first) % (rhythm.days * DAY_MS) === 0;
}

/** In a month that is too short, its last day takes the place of the wanted one. */
function fitsMonths(rhythm: Rhythm, start: number): (day: number) => boolean {
  const began = new Date(start);
  const wanted = rhythm.dayOfMonth || began.getUTCDate();
  const monthOf = (date: Date) => date.getUTCFullYear() * 12 + date.getUTCMonth();
  const isWanted = (date: Date) => {
    const lastDay = new Date(Date.UTC(date.getUTCFullYear(), date.getUTCMonth() + 1, 0)).getUTCDate();
    return date.getUTCDate() === Math.min(wanted, lastDay);
  };
  let first = startOfDay(start);
  while (timeOn(rhythm, first) <= start || !isWanted(new Date(first))) first += DAY_MS;
  return (day) => {
    const date = new Date(day);
    return isWanted(date) && (monthOf(date) - monthOf(new Date(first))) % rhythm.months === 0;
  };
}

function fitsCron({ cron }: Rhythm): (day: number) => boolean {
  const [dayOfMonth = '*', month = '*', dayOfWeek = '*'] = cron.split(' ').slice(2);
  return (day) => {
    const date = new Date(day);
    const weekday = date.getUTCDay();
    return (
      holds(dayOfMonth, date.getUTCDate()) &&
      holds(month, date.getUTCMonth() + 1) &&
      (holds(dayOfWeek, weekday) || (weekday === 0 && holds(dayOfWeek, 7)))
    );
  };
}

/** Whether a field such as "*", "3" or "1-5,7" holds the number. */
function holds(field: string, number: number): boolean {
  if (field === '*') return true;
  return field.split(',').some((part) => {
    const [first = 0, last = first] = part.split('-').map(Number);
    return number >= first && number <= last;
  });
}
