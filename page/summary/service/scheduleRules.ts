// Between a schedule as the service keeps it and the simpler setting that people edit, and the texts for both.
import { t } from '@/framework/text/i18n';
import type { ScheduleItem } from './records';
import { formatNextRunAt } from './times';

export const DAYS_PER_WEEK = 7;
const MAX_INTERVAL_DAYS = 3650;
const MAX_INTERVAL_MONTHS = 120;
const DEFAULT_TIME = '09:00';

export type ScheduleUnit = 'day' | 'week' | 'month';

/** The setting of a schedule's editor. */
export interface ScheduleConfig {
  unit: ScheduleUnit;
  every: number;
  /** "HH:mm". */
  time: string;
  /** Of weeks: 1 Monday to 7 Sunday, 0 for none. */
  dayOfWeek?: number;
  /** Of months, 0 for none. */
  dayOfMonth?: number;
  generationInstruction?: string;
  /** The rule of an older schedule, which saving replaces. */
  legacyCron?: string;
  confirm_policy?: number;
}

/** What a new schedule starts with. */
export const DEFAULT_CONFIG: ScheduleConfig = { unit: 'week', every: 1, time: DEFAULT_TIME };

/** From "00:00" to "23:30". */
export const timeOptions = Array.from({ length: 48 }, (_, index) => {
  const time = `${String(Math.floor(index / 2)).padStart(2, '0')}:${index % 2 === 0 ? '00' : '30'}`;
  return { value: time, label: time };
});

/** A day's value is its place, counted from 1. */
export const WEEKDAY_KEYS = ['mon', 'tue', 'wed', 'thu', 'fri', 'sat', 'sun'] as const;

type IntervalFields = Pick<
  ScheduleItem,
  'cron_expr' | 'interval_days' | 'interval_months' | 'day_of_week' | 'day_of_month' | 'run_time' | 'confirm_policy'
>;

/**
 * Writes the whole rhythm, with 0 for what the unit doesn't use, because scheduleItemToConfig
 * looks at months before days, and a leftover interval_months would hide interval_days. Two weeks
 * on day 3 give interval_days 14 and day_of_week 3. The empty cron_expr is what replaces an older
 * rule.
 */
export function scheduleToParams(config: ScheduleConfig): IntervalFields {
  const { unit, time, dayOfWeek = 0, dayOfMonth = 0, confirm_policy } = config;
  // NaN and 0 fall back to 1 and negative numbers are raised to 1. The upper limits aren't applied
  // here; validateScheduleConfig judges them.
  const every = Math.max(1, Math.trunc(config.every) || 1);
  return {
    cron_expr: '',
    interval_days: unit === 'month' ? 0 : toDays(unit, every),
    interval_months: unit === 'month' ? every : 0,
    day_of_week: unit === 'week' ? dayOfWeek : 0,
    day_of_month: unit === 'month' ? dayOfMonth : 0,
    run_time: time,
    ...(confirm_policy !== undefined && { confirm_policy }),
  };
}

/** The text of the first problem. */
export function validateScheduleConfig({ unit, every }: Pick<ScheduleConfig, 'unit' | 'every'>): string | undefined {
  // Cut in the same way as in scheduleToParams, so the number judged is the number sent: 120.9
  // months pass as 120.
  const count = Math.trunc(every);
  if (!Number.isFinite(count) || count < 1) return t('summary.schedule.config.everyMin');
  if (unit === 'month') {
    const max = MAX_INTERVAL_MONTHS;
    return count > max ? t('summary.schedule.config.everyMaxMonths', { values: { max } }) : undefined;
  }
  const max = MAX_INTERVAL_DAYS;
  return toDays(unit, count) > max ? t('summary.schedule.config.everyMaxDays', { values: { max } }) : undefined;
}

/**
 * Tries months, whole weeks, days and then the cron rule, and the first that is set decides the
 * unit. Weeks come before days, since both are kept in interval_days: a setting of every 7 days is
 * read back as every 1 week.
 */
export function scheduleItemToConfig(item: ScheduleItem): ScheduleConfig {
  const { interval_months, interval_days, day_of_month, day_of_week, cron_expr } = item;
  const common = { time: item.run_time || DEFAULT_TIME, generationInstruction: item.generation_instruction ?? '' };
  if (interval_months > 0) return { ...common, unit: 'month', every: interval_months, dayOfMonth: day_of_month || 0 };
  const weeks = toWeeks(interval_days);
  if (weeks) return { ...common, unit: 'week', every: weeks, dayOfWeek: day_of_week || 0 };
  if (interval_days > 0) return { ...common, unit: 'day', every: interval_days };
  // The setting has no way to express a cron rule, so just its time is carried over into a daily
  // rhythm, and the rule itself goes along in legacyCron.
  if (cron_expr) return { ...common, unit: 'day', every: 1, time: cronToTime(cron_expr), legacyCron: cron_expr };
  return { ...common, unit: 'day', every: 1, time: DEFAULT_TIME };
}

/** Whoever saves a schedule that is off wants it on. */
export function shouldReactivateOnSave(item: ScheduleItem | null | undefined): boolean {
  return item ? !item.is_active : false;
}

// Cron expressions: minute, hour, day of month, month, weekday.

function cronToTime(expression: string): string {
  const fields = expression.trim().split(/\s+/);
  if (fields.length !== 5) return DEFAULT_TIME;
  const [minute = '', hour = ''] = fields;
  const parts = [Number.parseInt(hour, 10), Number.parseInt(minute, 10)];
  return parts.some(Number.isNaN) ? DEFAULT_TIME : parts.map((part) => String(part).padStart(2, '0')).join(':');
}

/** A rule that is more than a weekday and a time is given back as it stands. */
export function describeCron(expression = ''): string {
  const fields = expression.trim().split(/\s+/);
  const [minute = '', hour = '', day, month, weekday = ''] = fields;
  if (fields.length !== 5 || day !== '*' || month !== '*') return expression;
  return `${describeWeekdays(weekday)} ${hour.padStart(2, '0')}:${minute.padStart(2, '0')}`;
}

function describeWeekdays(field: string): string {
  if (field === '*') return t('summary.cron.everyDay');
  if (field === '1-5') return t('summary.cron.workdays');
  // Cron counts Sunday as 0 or 7; 0 is falsy and becomes 7, the place of Sunday in WEEKDAY_KEYS. A
  // range such as "3-4" has no name and goes into the fallback as written.
  const name = /^[0-7]$/.test(field) ? weekdayName(Number(field) || DAYS_PER_WEEK) : undefined;
  return name ?? t('summary.cron.weekdayFallback', { values: { day: field } });
}

// Texts

/** The rhythm of a schedule in the list of schedules. */
export function describeSchedule(item: Omit<IntervalFields, 'confirm_policy'>): string {
  const { interval_months, interval_days, day_of_month, day_of_week, run_time, cron_expr } = item;
  const at = run_time ? ` ${run_time}` : '';
  if (interval_months > 0) {
    const day = day_of_month > 0 ? ` ${t('summary.cron.dayOfMonth', { values: { day: day_of_month } })}` : '';
    // The text's own slot for the time stays empty, because the day of the month has to stand
    // before the time. The same holds for weeks below; days have nothing in between and fill the
    // slot.
    return t('summary.cron.everyNMonths', { values: { months: interval_months, at: '' } }) + day + at;
  }
  const weeks = toWeeks(interval_days);
  if (weeks) {
    const weekday = weekdayName(day_of_week);
    return t('summary.cron.everyNWeeks', { values: { weeks, at: '' } }) + (weekday ? ` ${weekday}` : '') + at;
  }
  if (interval_days > 0) return t('summary.cron.everyNDays', { values: { days: interval_days, at } });
  return describeCron(cron_expr);
}

/** The line under a summary's title. */
export function formatScheduleSummary(item: ScheduleItem | null | undefined): string {
  if (!item) return '';
  // Comes before the rhythm, so a schedule that is off shows neither rhythm nor next run.
  if (!item.is_active) return t('summary.detail.scheduleDisabledHint');
  // Missing parts are filtered out before joining, so they leave no stray spaces; if nothing is
  // left, a general label stands in.
  const rhythm =
    [...rhythmOf(item), item.run_time].filter(Boolean).join(' ') || t('summary.detail.scheduleActiveLabel');
  const nextRun = formatNextRunAt(item.next_run_at);
  const next = nextRun ? ` · ${t('summary.detail.scheduleNextRun', { values: { time: nextRun } })}` : '';
  return t('summary.detail.schedulePrefix') + rhythm + next;
}

/**
 * Picks the interval in the same order as describeSchedule, but has separate words for an interval
 * of 1. The time is left to the caller, except that a described cron rule brings its own.
 */
function rhythmOf(item: ScheduleItem): (string | undefined)[] {
  const { interval_months: months, interval_days: days, day_of_month, day_of_week, cron_expr } = item;
  if (months > 0) {
    const every =
      months === 1 ? t('summary.cron.everyMonth') : t('summary.schedule.summary.everyNMonths', { values: { months } });
    return [every, day_of_month > 0 ? t('summary.cron.dayOfMonth', { values: { day: day_of_month } }) : undefined];
  }
  const weeks = toWeeks(days);
  if (weeks) {
    const every =
      weeks === 1 ? t('summary.cron.everyWeek') : t('summary.schedule.summary.everyNWeeks', { values: { weeks } });
    return [every, weekdayName(day_of_week)];
  }
  if (days > 0) {
    return [days === 1 ? t('summary.cron.everyDay') : t('summary.schedule.summary.everyNDays', { values: { days } })];
  }
  return [cron_expr && describeCron(cron_expr)];
}

function weekdayName(isoWeekday: number): string | undefined {
  // A weekday of 0, which means none, looks up place -1 and gives undefined, which the callers
  // leave out.
  const key = WEEKDAY_KEYS[isoWeekday - 1];
  return key && t(`summary.cron.weekdayNames.${key}`);
}

/**
 * Months would pass through unconverted; both callers deal with them first.
 */
const toDays = (unit: ScheduleUnit, every: number) => (unit === 'week' ? every * DAYS_PER_WEEK : every);

/** Nothing for an interval that isn't whole weeks. */
function toWeeks(days: number): number | undefined {
  // 14 gives 2 and 10 gives nothing. 0 divides evenly too, so the check for more than 0 keeps an
  // unset interval from becoming 0 weeks.
  return days > 0 && days % DAYS_PER_WEEK === 0 ? days / DAYS_PER_WEEK : undefined;
}
