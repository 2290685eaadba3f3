/*
 * Manages the schedules by which summaries recur, and works out how an event describes their
 * rhythm. Creating and updating take the same way: the event's properties are built from the
 * fields, the sources are converted, and the request is sent. Each schedule that comes back passes
 * through `normalizeScheduleItem`, so callers can rely on a boolean switch whichever call they
 * used.
 */
import { apiPath } from '@/framework/rest/apiPath';
import { isJsonObject } from '@/imClient/frames';
import { del, get, post, put } from '../httpClient';
import type { ScheduleFields, ScheduleItem, SummaryTaskId } from '../records';
import { DAYS_PER_WEEK, type ScheduleConfig } from '../scheduleRules';
import { toSourceRefs } from '../sources';

/** The rhythm as the editor had it, which the event names before the request's own fields. */
type EditorRhythm = Partial<Pick<ScheduleConfig, 'unit' | 'every'>>;

export async function getSchedule(scheduleId: number): Promise<ScheduleItem> {
  return normalizeScheduleItem(await get<ScheduleItem>(apiPath`summary-schedules/${scheduleId}`));
}

export async function listSchedules(): Promise<ScheduleItem[]> {
  const schedules = await get<unknown>('summary-schedules');
  // An answer that isn't a list counts as no schedules instead of failing.
  return Array.isArray(schedules) ? schedules.map(normalizeScheduleItem) : [];
}

export async function createSchedule(fields: ScheduleFields, editorConfig?: EditorRhythm): Promise<ScheduleItem> {
  const props = buildScheduleTrackProps(fields, editorConfig);
  const path = 'summary-schedules';
  return normalizeScheduleItem(await post(path, withSourceRefs(fields), 'smart_summary_timer_configured', props));
}

/** Fields that it doesn't name stay. */
export async function updateSchedule(
  scheduleId: number,
  fields: ScheduleFields,
  editorConfig?: EditorRhythm,
): Promise<ScheduleItem> {
  const props = buildScheduleTrackProps(fields, editorConfig);
  const path = apiPath`summary-schedules/${scheduleId}`;
  return normalizeScheduleItem(await put(path, withSourceRefs(fields), 'smart_summary_timer_configured', props));
}

export async function deleteSchedule(scheduleId: number): Promise<void> {
  await del(apiPath`summary-schedules/${scheduleId}`);
}

export async function toggleSchedule(
  scheduleId: number,
  isActive: boolean,
  summaryId?: SummaryTaskId,
): Promise<ScheduleItem> {
  // Only switching off names an event; switching on passes none.
  const event = isActive ? undefined : 'smart_summary_timer_disabled';
  const path = apiPath`summary-schedules/${scheduleId}/toggle`;
  return normalizeScheduleItem(await put(path, { is_active: isActive }, event, { summary_id: summaryId }));
}

/** Takes part in every later run of the schedule. */
export async function confirmSchedule(scheduleId: number, summaryId?: SummaryTaskId): Promise<void> {
  const event = 'smart_summary_recurring_participation_confirmed';
  await post(apiPath`summary-schedules/${scheduleId}/confirm`, undefined, event, { summary_id: summaryId });
}

/** The service writes the switch in several ways. */
function normalizeScheduleItem(item: ScheduleItem): ScheduleItem {
  // An answer that isn't an object goes back untouched, since reading the switch of a null would
  // throw.
  if (!isJsonObject(item)) return item;
  const isActive: unknown = item.is_active;
  // Compared value by value because `Boolean('0')` would be true. Whatever isn't listed, a missing
  // field included, counts as off.
  return { ...item, is_active: isActive === true || isActive === 1 || isActive === '1' };
}

export function buildScheduleTrackProps(fields: ScheduleFields, editorConfig?: EditorRhythm): Record<string, unknown> {
  return {
    has_gen_prompt: Boolean(fields.generation_instruction?.trim()),
    ...('day_of_week' in fields && { weekday: fields.day_of_week }),
    ...(fields.run_time && { time: fields.run_time }),
    ...frequencyOf(fields, editorConfig),
  };
}

function frequencyOf(
  { interval_months, interval_days, day_of_week, day_of_month }: ScheduleFields,
  { unit, every }: EditorRhythm = {},
) {
  const frequency = (frequency_unit: ScheduleConfig['unit'], count: number) => ({ frequency_unit, frequency_n: count });
  // The editor's unit wins over anything derived from the fields. The count becomes a whole number
  // of at least 1: 2.7 gives 2, while 0, -3 or a missing value gives 1.
  if (unit) return frequency(unit, Math.max(1, Math.trunc(every || 1)));
  if (interval_months) return frequency('month', interval_months);
  // Weeks are stored as days, so this case must come before the plain days. With a weekday, 14
  // days are reported as 2 weeks; 10 days, or 14 without a weekday, stay days.
  if (interval_days && interval_days % DAYS_PER_WEEK === 0 && day_of_week) {
    return frequency('week', interval_days / DAYS_PER_WEEK);
  }
  if (interval_days) return frequency('day', interval_days);
  // A day of the month without any interval means every month. An update that touches no rhythm
  // reports no frequency at all.
  return day_of_month ? frequency('month', 1) : {};
}

function withSourceRefs(fields: ScheduleFields): ScheduleFields {
  // Without sources the fields pass unchanged, so an update doesn't mention them. An empty list is
  // truthy and is still sent.
  return fields.sources ? { ...fields, sources: toSourceRefs(fields.sources) } : fields;
}
