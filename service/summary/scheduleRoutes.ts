/*
 * Offers the schedules of summaries over HTTP. A request is first resolved to a schedule and its
 * task, with openTask deciding on access; whatever alters a schedule also requires the task's
 * creator. The body is then merged with the old settings or the defaults, the change itself is
 * left to the schedule functions, and the result goes back as a flat record. Rhythms are not
 * checked here but when the settings are applied.
 */
import { nameOf } from '../domain/users';
import type { Call } from '../http/api';
import type { Fields } from '../http/Fields';
import type { Service } from '../service';
import { RefusalCode, refusal, type SummaryApi } from './envelope';
import { requireCreator } from './requestedTask';
import {
  addSchedule,
  changeSchedule,
  confirmSchedule,
  getSchedule,
  RangeType,
  removeSchedule,
  type Schedule,
  type ScheduleSettings,
  schedules,
  switchSchedule,
} from './schedules';
import { zonelessTime } from './scheduleTimes';
import { sourceRecord, sourcesIn } from './sources';
import { Answer, getTask, openTask, type Task } from './tasks';

const MAX_INSTRUCTION_LENGTH = 20_000;

export function scheduleRoutes(api: SummaryApi): void {
  // Lists only schedules of the caller's own tasks in this space. A member who can open a task
  // reaches its schedule by id, but does not find it here.
  api.get('summary-schedules', ({ service, uid, spaceId }) =>
    [...schedules(service).values()]
      .map((schedule) => ({ schedule, task: getTask(service, schedule.taskId) }))
      .filter(({ task }) => task.spaceId === spaceId && task.creatorUid === uid)
      .map(({ schedule, task }) => scheduleRecord(service, schedule, task, uid)),
  );
  api.post('summary-schedules', (call) => {
    const { service, uid, spaceId, body } = call;
    const task = requireCreator(openTask(service, uid, spaceId, body.text('task_id')), uid);
    // No old schedule is passed, so whatever is missing comes from the task or the defaults. A
    // task that has a schedule already is refused.
    const schedule = addSchedule(service, task, settingsIn(call, task));
    return scheduleRecord(service, schedule, task, uid);
  });

  api.get('summary-schedules/:id', (call) => {
    const { schedule, task } = scheduleIn(call);
    return scheduleRecord(call.service, schedule, task, call.uid);
  });
  api.put('summary-schedules/:id', (call) => {
    const { schedule, task } = ownScheduleIn(call);
    // The schedule is changed in place, so the record built next shows the new settings and the
    // new next time.
    changeSchedule(call.service, schedule, settingsIn(call, task, schedule));
    return scheduleRecord(call.service, schedule, task, call.uid);
  });
  api.delete('summary-schedules/:id', (call) => removeSchedule(call.service, ownScheduleIn(call).schedule));
  api.put('summary-schedules/:id/toggle', (call) => {
    const { schedule, task } = ownScheduleIn(call);
    // Only the value 1 switches on; any other, or none, switches off.
    switchSchedule(call.service, schedule, call.body.optionalFlag('is_active') === 1);
    return scheduleRecord(call.service, schedule, task, call.uid);
  });
  // Not limited to the creator, since the other members have to agree too. Agreeing starts nothing
  // by itself: the next pass over the schedules notices that everybody has.
  api.post('summary-schedules/:id/confirm', (call) => confirmSchedule(scheduleIn(call).schedule, call.uid));
}

/**
 * A schedule has no access rules of its own. An unknown id is refused first, then the caller must
 * be able to open the task behind it.
 */
function scheduleIn({ service, uid, spaceId, param }: Call): { schedule: Schedule; task: Task } {
  const schedule = getSchedule(service, param('id'));
  return { schedule, task: openTask(service, uid, spaceId, schedule.taskId) };
}

function ownScheduleIn(call: Call): { schedule: Schedule; task: Task } {
  const found = scheduleIn(call);
  requireCreator(found.task, call.uid);
  return found;
}

/** What the request leaves out stays as it is, or as it usually is. */
function settingsIn({ service, uid, body }: Call, task: Task, old?: Schedule): ScheduleSettings {
  const rhythm = old?.rhythm;
  const rangeType = body.count('time_range_type', old?.rangeType ?? RangeType.week);
  // The mode may be sent but not changed: a missing one falls back on the task's and passes, a
  // different one is refused. The type argument widens the values to plain numbers, as includes
  // would otherwise not accept the number from the request.
  if (!Object.values<number>(RangeType).includes(rangeType) || body.count('summary_mode', task.mode) !== task.mode)
    throw refusal(RefusalCode.invalid, '时间范围或总结方式无效', 'This period or mode does not fit the summary.');
  // The rhythm is merged field by field, and days or months above 0 take precedence over cron.
  // Sending interval_days 7 to a cron schedule therefore makes it weekly while its cron text stays
  // unused; going back needs both intervals at 0. A new schedule with neither interval nor cron
  // gets through here and is refused by checkRhythm.
  return {
    title: body.optionalText('title') ?? old?.title ?? task.title,
    rhythm: {
      cron: textIn(body, 'cron_expr', rhythm?.cron ?? ''),
      days: body.count('interval_days', rhythm?.days ?? 0),
      months: body.count('interval_months', rhythm?.months ?? 0),
      dayOfWeek: body.count('day_of_week', rhythm?.dayOfWeek ?? 0),
      dayOfMonth: body.count('day_of_month', rhythm?.dayOfMonth ?? 0),
      time: textIn(body, 'run_time', rhythm?.time ?? '09:00'),
    },
    rangeType,
    sources: body.has('sources') ? sourcesIn(service, uid, body) : (old?.sources ?? task.sources),
    instruction: body.optionalText('generation_instruction', MAX_INSTRUCTION_LENGTH) ?? old?.instruction ?? '',
    confirmPolicy: body.count('confirm_policy', old?.confirmPolicy ?? 0),
  };
}

/**
 * Only null or undefined brings in the fallback, so an empty text that was read as such replaces
 * the old value.
 */
const textIn = (body: Fields, name: string, fallback: string) => body.optionalText(name) ?? fallback;

function scheduleRecord(service: Service, schedule: Schedule, task: Task, viewer: string) {
  const { rhythm, confirmPolicy, confirmed, nextAt } = schedule;
  // The same people whose agreement a repetition needs: those invited but undecided do not count.
  const people = task.members.filter(({ answer }) => answer === Answer.accepted).map(({ uid }) => uid);
  // Policy 0 becomes undefined and so drops out of the JSON. The participant_config is an object
  // under policy 1 and an empty array otherwise, so clients have to expect both. The next time is
  // empty while the schedule is off, and otherwise given by the clocks of UTC+8.
  return {
    schedule_id: schedule.id,
    scope: 'task',
    task_id: task.id,
    title: schedule.title,
    summary_mode: task.mode,
    cron_expr: rhythm.cron,
    interval_days: rhythm.days,
    interval_months: rhythm.months,
    day_of_week: rhythm.dayOfWeek,
    day_of_month: rhythm.dayOfMonth,
    run_time: rhythm.time,
    time_range_type: schedule.rangeType,
    sources: schedule.sources.map((source) => sourceRecord(service, task, viewer, source)),
    participants: people.map((uid) => ({ user_id: uid, user_name: nameOf(service, uid) })),
    confirm_policy: confirmPolicy || undefined,
    participant_config:
      confirmPolicy === 1
        ? { participants: people.map((uid) => ({ user_id: uid, confirmed: confirmed.includes(uid) })) }
        : [],
    generation_instruction: schedule.instruction,
    is_active: schedule.isActive,
    next_run_at: nextAt === undefined ? '' : zonelessTime(nextAt),
  };
}
