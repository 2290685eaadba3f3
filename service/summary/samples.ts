/*
 * Fills a service with ready-made summaries, covering finished, failed, cancelled, scheduled and
 * unanswered ones. It drives the ordinary functions for creating, inviting, accepting, submitting
 * and cancelling, and runs the pending writing straight away where a sample needs its result.
 * Those steps stamp the present time, so only after all tasks exist are their times moved back to
 * when each was supposedly created, and their newest versions marked as seen. The order of the
 * calls matters, since each step checks the state that the one before it left.
 */
import { documents } from '../domain/documents';
import { threadChannelId } from '../domain/threads';
import { isoTime, nowInSeconds } from '../domain/time';
import { SAMPLE_BOT, SAMPLE_DOCUMENTS, SAMPLE_GROUPS, SAMPLE_SPACES, SAMPLE_THREADS } from '../sample/sampleIds';
import type { Service } from '../service';
import { createTask, type NewTask } from './creation';
import { finishRuns } from './heartbeat';
import { addLibrarySamples } from './library/librarySamples';
import { accept, invitations, invite } from './people';
import { cancel, submit } from './rounds';
import { addSchedule, RangeType, type ScheduleSettings, switchSchedule } from './schedules';
import { settingsOf } from './settings';
import { SourceType } from './sources';
import { refine } from './summariser/refine';
import { Mode, mainVersions, type Task, Trigger, tasks } from './tasks';
import { addVersion } from './versions';

const WEEK_HOURS = 7 * 24;

const DESIGN = [{ type: SourceType.group, id: SAMPLE_GROUPS.design }];
const LAUNCH = [{ type: SourceType.group, id: SAMPLE_GROUPS.launch }];

/**
 * The type leaves out title and sources, so each use has to give its own. With a blank instruction
 * a repetition falls back on the task's requirement or topic, and with policy 0 it waits for
 * nobody's agreement.
 */
const WEEKLY: Omit<ScheduleSettings, 'title' | 'sources'> = {
  rhythm: { cron: '', days: 7, months: 0, dayOfWeek: 1, dayOfMonth: 0, time: '09:00' },
  rangeType: RangeType.week,
  instruction: '',
  confirmPolicy: 0,
};

/** Acme's summaries, written by the same steps as all others, but at once. Their ids count from 1. */
export function addSamples(service: Service): void {
  // Read once, so that all samples are dated from the same moment.
  const now = nowInSeconds();
  const hoursAgo = (hours: number) => isoTime(now - hours * 3600);

  /** A task as somebody asked for it so many hours ago. */
  function begin(creatorUid: string, hours: number, title: string, fields: Partial<NewTask>): Task {
    // The fields come last and so win over the defaults, even when one is given as undefined: that
    // is how a sample gets no range at all. Otherwise the range is the week up to the creation,
    // for 55 hours from 223 to 55 hours ago.
    return createTask(service, {
      spaceId: SAMPLE_SPACES.acme,
      creatorUid,
      title,
      topic: title,
      language: 'en-US',
      createdAt: hoursAgo(hours),
      range: { start: hoursAgo(hours + WEEK_HOURS), end: hoursAgo(hours) },
      ...fields,
    });
  }
  function add(...task: Parameters<typeof begin>): Task {
    // Creation and writing are separate, because the cancelled sample below needs a task that has
    // not ended yet.
    const begun = begin(...task);
    finishRuns(service, begun);
    return begun;
  }

  const decisions = add('ann', 55, 'Route card decisions', { trigger: Trigger.agent, sources: DESIGN });
  // Each refinement builds on the newest version, so the second starts from the text that the
  // first produced.
  for (const feedback of ['Start with the climb', 'Say more about the maps'])
    addRefinement(service, decisions, feedback);
  addSchedule(service, decisions, { ...WEEKLY, title: decisions.title, sources: DESIGN });

  const threads = [SAMPLE_THREADS.releaseNotes, SAMPLE_THREADS.pressKit].map((shortId) => ({
    type: SourceType.thread,
    id: threadChannelId({ groupNo: SAMPLE_GROUPS.launch, shortId }),
  }));
  const byBot = { mode: Mode.byChat, trigger: Trigger.bot, botUid: SAMPLE_BOT };
  const launch = add('ann', 25, 'Launch status', { ...byBot, sources: [...LAUNCH, ...threads] });
  // With days and months both 0 the rhythm goes by its cron text, here 9:00 from Monday to Friday.
  // The empty time does no harm, since it is only checked and read for rhythms by days or months.
  const paused = addSchedule(service, launch, {
    ...WEEKLY,
    title: launch.title,
    sources: launch.sources,
    rhythm: { cron: '0 9 * * 1-5', days: 0, months: 0, dayOfWeek: 0, dayOfMonth: 0, time: '' },
  });
  // Switching off also clears the next time, so this schedule stays in place without ever coming
  // due.
  switchSchedule(service, paused, false);

  // Nobody answers for these two here, unlike in the team below.
  invite(service, add('bo', 4, 'Weekly report', { sources: DESIGN }), ['ann', 'chen']);

  const feedback = add('ann', 20, 'Beta feedback', { sources: DESIGN });
  const team = ['bo', 'chen'];
  invite(service, feedback, team);
  // Each from the own chat with Ann, or all three would quote the same.
  for (const uid of team) accept(service, feedback, uid, [{ type: SourceType.direct, id: 'ann' }]);
  // A report can only be submitted once it has a version and no run is writing it, so the members'
  // reports are finished first.
  finishRuns(service, feedback);
  // Each submission settles the task, but only the last finds that everybody has submitted and
  // starts the run of the team's text. The second finishing below writes that text.
  for (const uid of ['ann', ...team]) submit(service, feedback, uid);
  finishRuns(service, feedback);

  // The next run to start takes this flag over and resets it, so it has to stand directly before
  // the sample that is meant to fail. That run gives up at its fourth stage.
  settingsOf(service).failNext = true;
  add('ann', 40, 'Press coverage', { sources: LAUNCH });
  // Only begun, since cancelling refuses a task that has ended.
  cancel(service, begin('ann', 45, 'Old notes', { sources: LAUNCH }));

  add('chen', 54, 'Interview notes', { sources: [{ type: SourceType.direct, id: 'ann' }] });
  const withBo = [{ type: SourceType.direct, id: 'bo' }];
  add('ann', 1, 'Beta numbers', { trigger: Trigger.agent, sources: withBo, range: undefined, requirement: '' });
  // Stored before the summary that names it as its source is written.
  addGuide(service, hoursAgo(24 * 30));
  const guide = [{ type: SourceType.document, id: SAMPLE_DOCUMENTS.onboardingGuide }];
  add('ann', 10, 'Onboarding guide', { sources: guide, range: undefined });

  // Has to follow all the steps above, as any later one would stamp the present time again. One
  // task is left out of the marking and so keeps its newest version unseen.
  for (const task of tasks(service).values()) {
    moveToItsTime(task);
    if (task !== launch) markSeenByAll(task);
  }
  invitations(service).clear();
  addLibrarySamples(service);
}

function addRefinement(service: Service, task: Task, feedback: string): void {
  const versions = mainVersions(task);
  const [newest] = versions;
  // A task that failed or was cancelled before its first version has nothing to refine.
  if (!newest) return;
  const { messageCount, writtenBy } = newest;
  const text = refine(newest.text, feedback, task.language);
  addVersion(service, versions, { operation: 'refine', note: feedback, text, messageCount, writtenBy });
}

/** All that was done to it just now happened when it was created, and each later version an hour after the last. */
function moveToItsTime(task: Task): void {
  const { createdAt, members, versions } = task;
  // Covers the members' own reports as well as the task's versions. Version 1 gets the time of
  // creation; with a creation at 10:00, version 3 gets 12:00. The division turns milliseconds into
  // the seconds that isoTime takes.
  for (const version of [...versions, ...members.flatMap((member) => member.versions)])
    version.writtenAt = isoTime(Date.parse(createdAt) / 1000 + (version.number - 1) * 3600);
  for (const member of members) {
    if (member.answeredAt) member.answeredAt = createdAt;
    // Only a time that is there is moved. Setting a missing one would turn a report that was never
    // handed in into a submitted one.
    if (member.submittedAt) member.submittedAt = createdAt;
  }
  if (task.completedAt) task.completedAt = createdAt;
}

function markSeenByAll(task: Task): void {
  const [newest] = mainVersions(task);
  // A task without versions is passed over. The creator may also be among the members, which
  // merely sets the same value twice.
  if (newest)
    for (const uid of [task.creatorUid, ...task.members.map((member) => member.uid)]) task.seen[uid] = newest.id;
}

function addGuide(service: Service, updatedAt: string): void {
  const text = [
    'Onboarding guide',
    'Everybody new walks one of our hikes in the first week, with the app and without help.',
    'Please write down each moment in which you looked for something.',
    'Your notes go to the design group, where we decide on Thursday what changes.',
    'Ask Bo for a key to the office, and Ann for everything else.',
    'Where are the maps? In the app, also offline.',
  ].join('\n');
  // The key and the id inside must agree. The summary is read in the name of its creator, who is
  // not the owner but one of the readers.
  documents(service).set(SAMPLE_DOCUMENTS.onboardingGuide, {
    id: SAMPLE_DOCUMENTS.onboardingGuide,
    spaceId: SAMPLE_SPACES.acme,
    ownerUid: 'bo',
    readers: ['ann', 'chen', 'liming'],
    kind: 'doc',
    title: 'Onboarding guide',
    text,
    updatedAt,
  });
}
