/*
 * Adds routes under `__control` that steer the summary service from outside: they change its
 * settings, move runs forward, break open streams, fill the list with tasks and repeat a schedule
 * on demand. The settings are shared through `settingsOf`, so a change here affects what other
 * code reads from them later, such as the next stream. The work itself is left to the modules that
 * do it otherwise.
 */
import { spacesOf } from '../domain/spaces';
import { getUser } from '../domain/users';
import type { Api, OpenCall } from '../http/api';
import { changeCapabilities } from './agent/capabilities';
import { forgetConversations } from './agent/conversations';
import { saveFinishedTask } from './creation';
import { RefusalCode, refusal } from './envelope';
import { streamsOpen } from './eventStreams';
import { takeStep } from './heartbeat';
import { allRuns } from './runs';
import { getSchedule, repeat } from './schedules';
import { settingsOf } from './settings';
import { getTask, TaskStatus } from './tasks';

const MAX_TASKS = 20_000;

export function controlRoutes(api: Api): void {
  api.site.post('__control/summary', (call) => {
    const { service, body } = call;
    const settings = settingsOf(service);
    // A field that is left out keeps its present value, so a request can change one setting alone.
    settings.paceMs = body.count('paceMs', settings.paceMs);
    // The next stream to open takes this number and clears it, so it cuts one stream only. With 3,
    // that stream ends after its third event.
    settings.cutStreamAfter = body.optionalCount('cutStreamAfter') ?? settings.cutStreamAfter;
    for (const name of ['hold', 'failNext', 'samplePeopleAnswer'] as const)
      if (body.has(name)) settings[name] = body.optionalFlag(name) === 1;
    if (body.has('capabilities')) changeCapabilities(service, body.record('capabilities'));
    if (body.optionalFlag('forgetSessions')) forgetConversations(service);
    // Moves every run on by one step, after the settings of the same request have taken effect.
    if (body.optionalFlag('step')) for (const run of allRuns(service)) takeStep(service, run);
    if (body.has('errorOnStreams')) failStreams(call);
  });
  api.site.post('__control/summary/tasks', addTasks);
  api.site.post('__control/summary/run-schedule', ({ service, body }) => {
    const schedule = getSchedule(service, body.text('schedule_id'));
    repeat(service, schedule, getTask(service, schedule.taskId));
  });
}

/** Sends "error" on all open streams, or on those of one task, or of one scope of it. */
function failStreams({ service, body }: OpenCall): void {
  // The value true sets no condition; otherwise the record may name a task, a scope or both.
  const wanted = body.all.errorOnStreams === true ? {} : body.record('errorOnStreams');
  for (const stream of streamsOpen(service)) {
    const { taskId, uid } = stream.subject ?? {};
    const scope = uid ? 'personal' : 'team';
    // A condition that is left out is compared with itself and so fits. With task 7 and scope
    // "team", a stream on somebody's own report in task 7 is passed over.
    if ((wanted.task_id ?? taskId) !== taskId || (wanted.scope ?? scope) !== scope) continue;
    // Must come before the end, as an ended stream sends nothing.
    stream.send('error', { code: 50_000, message: 'The stream has failed.', transient: false });
    stream.end();
  }
}

/** Fills the list quickly. Nothing works on these tasks, whatever their status says. */
function addTasks({ service, body }: OpenCall) {
  const creatorUid = getUser(service, body.text('uid')).uid;
  const [count, status] = [body.count('count'), body.count('status', TaskStatus.completed)];
  // Without a given space, the first one of the creator is used; if there is none, the request is
  // refused.
  const spaceId = body.optionalText('space_id') ?? spacesOf(service, creatorUid)[0]?.id;
  // Checked before the first task is made, so a refused request leaves nothing behind.
  if (count > MAX_TASKS || status > TaskStatus.cancelled || !spaceId)
    throw refusal(RefusalCode.invalid, '参数有误', 'Too many tasks, an unknown status or no space.');
  const text = { title: '', abstract: '', content: 'Nothing but a line.', citations: [], team_citations: [] };
  const task_ids = Array.from({ length: count }, (_, index) => {
    const title = `Filler ${index + 1}`;
    const task = saveFinishedTask(service, { spaceId, creatorUid, title, topic: title, language: 'en-US' }, text, 1);
    // `saveFinishedTask` always sets the status to completed, so the wanted one is put in its
    // place afterwards. The text and the completion time stay.
    task.status = status;
    return task.id;
  });
  return { task_ids };
}
