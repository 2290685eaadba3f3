/*
 * Checks the page's rules by building a whole state for each case and comparing what a rule
 * derives from it. The cases start from a finished task and change only what the rule should react
 * to, so a row that fails points at one condition. The small builders below layer changes over the
 * shared fixtures, and the user who looks at the page is 'ann' throughout. Editing, versions, team
 * results, invitations, submissions, stages and schedule instructions are covered in turn.
 */
import { describe, expect, it, test } from 'vitest';
import {
  type ScheduleItem,
  SourceType,
  SummaryMode,
  type SummaryTask,
  type SummaryVersion,
  TaskStatus,
  TriggerType,
  WorkerStatus,
} from '../../service/records';
import { reportOf, stateOf, TEAM, taskOf } from '../testing/task';
import {
  buildScheduleParticipants,
  canStartMainEdit,
  getActiveVersionContext,
  isInvited,
  needsScheduleConfirm,
  shouldShowMySubmit,
  showsTeamSummary,
  sortReports,
  taskHeading,
} from './detailRules';
import { appendInstruction, defaultScheduleInstruction, scheduleInstructionForConfig } from './scheduleInstruction';
import type { DetailState } from './state';
import { progressWith, stageStates } from './workflowProgress';

/**
 * The task's own result is emptied here, so the personal report is the only text unless a case
 * puts a result back.
 */
const BY_PERSON = { summary_mode: SummaryMode.BY_PERSON, result: null };
/**
 * The change is spread last and not merged deeply: a case that passes its own detail replaces the
 * whole task, which is why such cases spread BY_PERSON again.
 */
const own = (change: Partial<DetailState> = {}): DetailState =>
  stateOf({ detail: taskOf(BY_PERSON), personalResult: reportOf(), ...change });
/**
 * The cast allows partial items. Without a confirm_policy in the change, the item asks nobody for
 * confirmation.
 */
const schedule = (change: Partial<ScheduleItem>) => ({ schedule_id: 3, is_active: true, ...change }) as ScheduleItem;
/**
 * Entries are written oldest first and stored newest first, as getActiveVersionContext expects
 * when it reads versions[0] as the latest. Two empty entries become version 2 with result_id 1,
 * then version 1 with result_id 0.
 */
const versions = (...entries: Partial<SummaryVersion>[]) => ({
  versions: entries.map((entry, place) => ({ result_id: place, version: place + 1, ...entry })).reverse(),
});

describe('editing the main result', () => {
  // The refused row guards the use of ?? in the permission check: an explicit false for
  // can_edit_personal must win over a general can_edit of true, while a missing one falls back to
  // it. The team row fails although the report is finished, because a report in a team is not the
  // main result.
  it.each<[string, DetailState, boolean]>([
    ['a finished result by chat', stateOf(), true],
    ['while the record is loaded', stateOf({ loading: true }), false],
    ['while a refinement writes over it', stateOf({ refinement: { target: 'summary' } }), false],
    ['of a failed task by chat', stateOf({ detail: taskOf({ status: TaskStatus.FAILED }) }), false],
    ['one’s own report', own(), true],
    [
      'one’s own report, whose right only the general one grants',
      own({ detail: taskOf({ ...BY_PERSON, permissions: { can_edit: true } }) }),
      true,
    ],
    [
      'one’s own report, refused',
      own({ detail: taskOf({ ...BY_PERSON, permissions: { can_edit: true, can_edit_personal: false } }) }),
      false,
    ],
    [
      'one’s own report while it is written',
      own({ personalResult: reportOf({ worker_status: WorkerStatus.WORKING }) }),
      false,
    ],
    ['a report of a team', own({ detail: taskOf({ ...BY_PERSON, participants: TEAM }) }), false],
  ])('%s', (_case, state, expected) => expect(canStartMainEdit(state)).toBe(expected));
});

test('a team’s page offers the team’s versions, and one’s own page one’s own', () => {
  const histories = { versions: versions({}, {}), personalVersions: versions({}, {}, {}) };
  const lengthOf = (state: DetailState) => getActiveVersionContext(state)?.versions.length;
  expect(lengthOf(own(histories))).toBe(3);
  // The task's result has to be put back, since a history is offered only where the text it
  // belongs to exists; BY_PERSON would leave it null.
  expect(
    lengthOf(own({ ...histories, detail: taskOf({ ...BY_PERSON, result: taskOf().result, participants: TEAM }) })),
  ).toBe(2);
  // One version leaves nothing to compare or restore, so the limit is two.
  expect(lengthOf(stateOf({ versions: versions({}) }))).toBeUndefined();
  const edit = { target: 'result', baseResultId: 1, initialContent: '', content: '', isSaving: false } as const;
  // The same three personal versions that were offered above disappear while an edit is open.
  expect(lengthOf(own({ ...histories, edit }))).toBeUndefined();
});

describe('a team’s summary shows', () => {
  const result = { content: 'Ours [P1]', version: 1, team_citations: [{ index: 1, user_id: 'bo', user_name: 'Bo' }] };
  // The detail comes after the state, so the task always carries the team's result and
  // participants unless the first argument changes them. Bo has accepted but not submitted, so the
  // member list alone gives no reason to show the text.
  const team = (change: Partial<SummaryTask>, state: Partial<DetailState> = {}) =>
    own({
      members: [{ user_id: 'bo', user_name: 'Bo', status: 'accepted' }],
      ...state,
      detail: taskOf({ ...BY_PERSON, result, participants: TEAM, ...change }),
    });
  // TEAM.slice(1) leaves one participant, so the task no longer counts as a team's and another
  // branch decides: the text shows only if it has team_citations and no version is previewed. With
  // the full team, an empty member list or a task that failed or was cancelled is enough.
  it.each<[string, DetailState, boolean]>([
    ['not before anybody has submitted', team({}), false],
    ['before its people are known', team({}, { members: [] }), true],
    ['after a repetition that has failed', team({ status: TaskStatus.FAILED }), true],
    ['after a repetition that was cancelled', team({ status: TaskStatus.CANCELLED }), true],
    ['to the last who is left', team({ participants: TEAM.slice(1) }), true],
    [
      'not where an older version of their own report is in view',
      team({ participants: TEAM.slice(1) }, { versionPreview: {} }),
      false,
    ],
    [
      'not for a text that was never a team’s',
      team({ participants: TEAM.slice(1), result: { content: 'Mine', version: 1 } }),
      false,
    ],
  ])('%s', (_case, state, expected) => expect(showsTeamSummary(state)).toBe(expected));
});

// The two shapes of participant_config read in opposite ways: a plain list names those who still
// have to confirm, while the object form names everybody with a confirmed flag.
it.each<[string, ScheduleItem, boolean]>([
  ['listed as missing', schedule({ confirm_policy: 1, participant_config: ['ann'] }), true],
  ['not listed', schedule({ confirm_policy: 1, participant_config: ['bo'] }), false],
  [
    'unconfirmed',
    schedule({ confirm_policy: 1, participant_config: { participants: [{ user_id: 'ann', confirmed: false }] } }),
    true,
  ],
  [
    'confirmed',
    schedule({ confirm_policy: 1, participant_config: { participants: [{ user_id: 'ann', confirmed: true }] } }),
    false,
  ],
  ['of a schedule that is off', schedule({ confirm_policy: 1, participant_config: ['ann'], is_active: false }), false],
  ['without a policy', schedule({ participant_config: ['ann'] }), false],
])('whether the user must confirm a schedule: %s', (_case, scheduleItem, expected) => {
  expect(needsScheduleConfirm(stateOf({ scheduleItem }))).toBe(expected);
  // Each row runs a second time with a document as source, which must switch the confirmation off
  // even where the first run expects true.
  const document = taskOf({ sources: [{ source_type: SourceType.DOCUMENT, source_id: 'd' }] });
  expect(needsScheduleConfirm(stateOf({ scheduleItem, detail: document }))).toBe(false);
});

test('only one of several people can be invited, and not once the task was cancelled', () => {
  // Status 0 is the pending one. Alone, 'ann' has nobody to be invited by, so a second participant
  // is what turns the answer to true.
  const pending = { user_id: 'ann', status: 0 as const };
  expect(isInvited(stateOf({ detail: taskOf({ participants: [pending] }) }))).toBe(false);
  expect(isInvited(stateOf({ detail: taskOf({ participants: [pending, { user_id: 'bo' }] }) }))).toBe(true);
  const cancelled = { participants: [pending, { user_id: 'bo' }], status: TaskStatus.CANCELLED };
  expect(isInvited(stateOf({ detail: taskOf(cancelled) }))).toBe(false);
});

test('one’s own report comes first, and isn’t missed while it can still be submitted', () => {
  const member = (user_id: string, change: object) => ({
    user_id,
    user_name: user_id,
    status: 'accepted' as const,
    ...change,
  });
  // 'di' has a submission date but an empty text, and a report counts as submitted only with both,
  // so 'di' belongs to the waiting.
  const members = [
    member('bo', { content: 'B', submitted_at: '2025-01-06' }),
    member('chen', { status: 'declined' }),
    member('ann', {}),
    member('di', { submitted_at: '2025-01-06', content: '' }),
  ];
  const team = own({ members, detail: taskOf({ ...BY_PERSON, participants: TEAM }) });
  expect(shouldShowMySubmit(team)).toBe(true);
  const ids = ({ submitted, waiting, declined }: ReturnType<typeof sortReports>) =>
    [submitted, waiting, declined].map((list) => list.map(({ user_id }) => user_id));
  // 'ann' is in none of the lists: her finished report gets the row for submitting, which takes
  // her out of the waiting.
  expect(ids(sortReports(team))).toEqual([['bo'], ['di'], ['chen']]);
  const handedIn = {
    ...team,
    members: members.map((each) => (each.user_id === 'ann' ? { ...each, content: 'A', submitted_at: 'x' } : each)),
  };
  const edit = { target: 'report', baseResultId: 1, initialContent: '', content: 'Mine', isSaving: false } as const;
  // A new round has taken the report back while it was edited, and the editor needs a place.
  expect([team, handedIn].map((state) => sortReports({ ...state, edit }).hasOwnRow)).toEqual([true, false]);
  // 'ann' stands third in the member list, yet moves ahead of 'bo' once her report is submitted.
  expect(ids(sortReports({ ...handedIn, personalResult: reportOf({ submitted_at: 'x' }) }))[0]).toEqual(['ann', 'bo']);
});

test('an agent’s task is named by its title, any other by its topic', () => {
  const texts = { topic: 'Summary topic: Weekly\nSummary content: What we decided', title: 'Decisions' };
  expect(taskHeading(taskOf(texts))).toBe('What we decided');
  expect(taskHeading(taskOf({ ...texts, trigger_type: TriggerType.AGENT }))).toBe('Decisions');
});

describe('the stages', () => {
  // The index counts from zero and -1 means that no stage has begun, so 2 gives two stages done
  // and the third active or failed.
  const at = (index: number, isRevealed = false) => ({ workflow: { index, isGated: true, isRevealed } });
  const processing = taskOf({ ...BY_PERSON, status: TaskStatus.PROCESSING });
  it.each<[string, DetailState, string]>([
    ['not begun', own({ detail: processing, ...at(-1) }), 'active pending pending pending pending'],
    ['under way', own({ detail: processing, ...at(2) }), 'done done active pending pending'],
    [
      'failed',
      own({ ...at(2), personalResult: reportOf({ worker_status: WorkerStatus.FAILED }) }),
      'done done failed pending pending',
    ],
    ['finished', own(at(4, true)), 'done done done done done'],
    ['finished, but not shown yet', own(at(-1)), 'pending pending pending pending pending'],
  ])('%s', (_case, state, expected) => expect(stageStates(state).join(' ')).toBe(expected));

  // The reported stage stands at index 1. A run already at 3 keeps its 3, whereas a state whose
  // last run was finished and revealed at 4 starts over at 1.
  it('begin anew with a new run, and never go back within one', () => {
    const working = reportOf({ worker_status: WorkerStatus.WORKING, workflow_stage: 'find_relevant_chats' });
    const sameRun = own({ ...at(3), personalResult: working });
    expect(progressWith(sameRun, working).index).toBe(3);
    expect(progressWith(own(at(4, true)), working).index).toBe(1);
  });
});

describe('the instruction of a schedule', () => {
  // These become versions 1 to 4. The regeneration in version 3 cancels the request and the
  // feedback before it, so 'shorter' must not turn up in what is derived from them.
  const history = versions(
    { operation_type: 'generate', operation_note: 'Decisions of Design' },
    { operation_type: 'refine', operation_note: 'shorter' },
    { operation_type: 'regenerate', operation_note: ' Risks ' },
    { operation_type: 'refine', operation_note: 'with owners' },
  );

  it('is the last request with the feedback since', () => {
    expect(defaultScheduleInstruction(stateOf({ versions: history }))).toBe('Risks\nwith owners');
    expect(defaultScheduleInstruction(stateOf())).toBe('Launch status');
    // Feedback that the schedule's own instruction already contains word for word is not added
    // again; the shorter 'Risks' below lacks it and gets the extra line.
    expect(scheduleInstructionForConfig(stateOf({ versions: history }), 'Risks, with owners')).toBe(
      'Risks, with owners',
    );
    expect(scheduleInstructionForConfig(stateOf({ versions: history }), 'Risks')).toBe('Risks\nwith owners');
  });

  it('grows by each new feedback', () => {
    const state = stateOf({ scheduleItem: schedule({ generation_instruction: 'Risks' }) });
    expect(appendInstruction(state, ' shorter ')).toMatchObject({
      pendingScheduleInstruction: 'Risks\nshorter',
      scheduleItem: { generation_instruction: 'Risks\nshorter' },
    });
    // A blank note yields an empty patch, so the stored instruction stays untouched.
    expect(appendInstruction(state, ' ')).toEqual({});
    // With no instruction on a schedule to build on, the base is derived from the versions first,
    // and the new note follows as the last line.
    expect(appendInstruction(stateOf({ versions: history }), 'shorter')).toMatchObject({
      pendingScheduleInstruction: 'Risks\nwith owners\nshorter',
    });
  });

  it('of an agent’s task begins with what was saved for its runs', () => {
    const detail = taskOf({ trigger_type: TriggerType.AGENT, generation_requirement: 'Growth' });
    // The saved requirement takes the place of 'Risks', but the feedback after that request is
    // still appended.
    expect(defaultScheduleInstruction(stateOf({ detail, versions: history }))).toBe('Growth\nwith owners');
  });
});

test('a schedule’s participants are named once each', () => {
  // The empty id is dropped and the second 'ann' collapses into the first, whose name is kept;
  // 'bo' has no name and is passed on by id alone.
  const participants = [{ user_id: 'ann', user_name: 'Ann' }, { user_id: '' }, { user_id: 'bo' }, { user_id: 'ann' }];
  expect(buildScheduleParticipants(stateOf({ detail: taskOf({ participants }) }))).toEqual([
    { user_id: 'ann', user_name: 'Ann' },
    { user_id: 'bo' },
  ]);
});
