/*
 * Drives the page's model, and the actions built on it, against a stubbed service, then checks the
 * state they leave and the requests they sent. A test mostly begins with `open()`, which mounts a
 * model for task 7 and waits for its first loads. Calling `createDetailActions(vm)` again acts as
 * a newly opened page: the new parts share the model and the kept drafts, but none of the former
 * dialogs' state. Answers may change while a test runs, so a reload can see other data than the
 * first load did.
 */
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { toast } from '@/framework/controls/toast';
import { toastStack } from '@/framework/controls/toastStack';
import { webOrigin } from '@/framework/navigation/docLink';
import { EndpointID } from '@/framework/registry/endpointKeys';
import { resetApp } from '@/framework/testing/testApp';
import { listenToSummaryEvent } from '../events';
import { SourceType, SummaryMode, type SummaryTask, TriggerType } from '../service/records';
import { envelope, streamed, stubSummary } from '../service/testing/stubSummary';
import { createDetailActions } from './createDetailActions';
import { forwardedText } from './export/ExportVM';
import { addMemberTarget } from './members/AddMember';
import { runQueuedAction } from './model/queuedAction';
import { SummaryDetailVM } from './model/SummaryDetailVM';
import { messaging, reportOf, stateOf, TEAM, taskOf } from './testing/task';

/**
 * Newest first: version 2 has result 70 and version 1 has result 69, hence the paths with
 * `versions/69` below.
 */
const VERSIONS = { keep_limit: 3, versions: [2, 1].map((version) => ({ version, result_id: 68 + version })) };

/**
 * Unmounts the page that is open now. It starts as a no-op for tests that open none, and a test
 * that mounts a second model itself has to set it again.
 */
let close = () => {};
afterEach(() => {
  close();
  resetApp();
});

/** A loaded page. The service answers each path as `answers` says, and any other with plain success. */
async function open(task: Partial<SummaryTask>, answers: Record<string, () => Response | Promise<Response>> = {}) {
  // The key is the method and the whole path with its query, as in `GET
  // summaries/7/versions?limit=3`. It is looked up at each request, so a test can add or replace
  // an answer after the page has loaded.
  const requests = stubSummary(({ method, path }) => {
    const answer = answers[`${method} ${path}`];
    if (answer) return answer();
    if (path === 'summaries/7') return envelope(taskOf(task));
    // The question mark limits this to the list; `versions/69` falls through to plain success
    // unless a test answers it.
    if (path.includes('versions?')) return envelope(VERSIONS);
    return path.endsWith('/personal')
      ? envelope(reportOf({ version: 2 }))
      : envelope({ members: [], participants: [] });
  });
  const vm = new SummaryDetailVM(() => ({ taskId: 7 }), messaging);
  vm.didMount();
  close = () => vm.didUnMount();
  // The bodies of the matching requests in the order sent. Those made while the page opened count
  // too, so a reload shows as a second entry.
  const sent = (method: string, path: string) =>
    requests.filter((request) => request.method === method && request.path === path).map(({ body }) => body);
  // Only the history is sure to be there now. A test that needs the report, the schedule or a
  // finished reload waits for that itself.
  await vi.waitFor(() => expect(vm.state.versions.versions).toHaveLength(2));
  return { vm, sent, actions: createDetailActions(vm) };
}

/**
 * One server-sent event; the blank line ends it.
 */
const event = (fields: object) => `data: ${JSON.stringify(fields)}\n\n`;

// The first PUT fails with 500, the second with 409, and later ones would succeed. A failure keeps
// the editor open, whereas a conflict closes it and leaves the text only as a kept draft.
it('saves an edit once, gives way to a newer one, and keeps a refused text until it is copied', async () => {
  const refusals = [() => Response.json({ code: 50000, message: 'Busy' }, { status: 500 })];
  refusals.push(() => Response.json({ code: 40900, message: 'Stale' }, { status: 409 }));
  const { vm, actions, sent } = await open({}, { 'PUT summaries/7/edit': () => refusals.shift()?.() ?? envelope({}) });
  const shown = vi.spyOn(toastStack, 'show');
  actions.editing.start('result');
  actions.editing.type('Mine');
  // The first call sets `isSaving` before it waits for anything, so the second returns at once and
  // a single PUT goes out.
  await Promise.all([actions.editing.save(), actions.editing.save()]);
  expect([vm.state.edit?.content, vm.state.edit?.isSaving]).toEqual(['Mine', false]);
  expect(sent('PUT', 'summaries/7/edit')).toEqual([{ content: 'Mine', base_result_id: 70 }]);

  // The new `EditingVM` finds the kept draft as soon as the task is known and puts it back on the
  // page.
  const reopened = createDetailActions(vm);
  expect(vm.state.edit?.content).toBe('Mine');
  await reopened.editing.save();
  expect([vm.state.edit, shown.mock.lastCall?.[1]]).toEqual([
    undefined,
    'Content has changed; the page has been refreshed.',
  ]);

  // A conflict starts a reload that `save()` doesn't wait for. It has to settle before the editor
  // is opened again.
  await vi.waitFor(() => expect([vm.state.loading, vm.state.personalLoading]).toEqual([false, false]));
  reopened.editing.start('result');
  expect(vm.state.edit?.content).toBe('Mine');
  // This empties the page only. The kept draft remains, and only copying it through the message's
  // button lets it go.
  vm.patch({ edit: undefined });
  const copied = vi.spyOn(navigator.clipboard, 'writeText');
  const success = vi.spyOn(toast, 'success');
  shown.mock.lastCall?.[2]?.action?.onClick();
  expect(copied).toHaveBeenCalledWith('Mine');
  // The draft is forgotten just before this message, so once it has been shown the next page must
  // find nothing.
  await vi.waitFor(() => expect(success).toHaveBeenCalled());
  createDetailActions(vm);
  expect(vm.state.edit).toBeUndefined();
});

it.each([
  ['result', {}],
  ['report', { summary_mode: SummaryMode.BY_PERSON, participants: TEAM }],
] as const)(
  'begins the next edit of a %s from the saved text, also where the page can’t be loaded again',
  async (target, task) => {
    // As a submitted member, Ann has her text in the member list too, so a saved report must
    // change both places.
    const own = { user_id: 'ann', user_name: 'Ann', status: 'submitted', submitted_at: '2025-01-06', content: 'Mine' };
    const answers: Parameters<typeof open>[1] = { 'GET summaries/7/members': () => envelope({ members: [own] }) };
    const { vm, actions } = await open(task, answers);
    // From here on reloads fail, so “Newer” can only come from what `save()` wrote into the state
    // itself.
    answers['GET summaries/7'] = () => new Response('', { status: 500 });
    actions.editing.start(target);
    actions.editing.type('Newer');
    await actions.editing.save();
    await vi.waitFor(() => expect(vm.state).toMatchObject({ loading: false, edit: undefined }));
    actions.editing.start(target);
    expect(vm.state.edit?.content).toBe('Newer');
    if (target === 'report') expect(vm.state.members[0]?.content).toBe('Newer');
  },
);

// The editor begins from “Mine” and “My words” is typed. The save goes through if the stored text
// is still the first or already equals the second; “Newer” is neither, so no PUT may be sent.
it.each([
  ['result', 'Mine', 'Saved'],
  ['report', 'My words', 'Saved'],
  ['report', 'Newer', 'Content has changed; the page has been refreshed.'],
  ['draft', 'Newer', 'Content has changed; the page has been refreshed.'],
] as const)('saves an own text (%s) where by now “%s” is stored: %s', async (target, content, said) => {
  // Without participants, a task by person has its own report as the result, so even the target
  // `result` is sent to `personal-edit`.
  const people = target === 'result' ? [] : TEAM;
  const answers: Parameters<typeof open>[1] = {};
  const { vm, actions, sent } = await open({ summary_mode: SummaryMode.BY_PERSON, participants: people }, answers);
  // `start()` copies the report as the text to compare with later. Before it has loaded, that
  // would be empty and every stored text would look changed.
  await vi.waitFor(() => expect(vm.state.personalResult?.content).toBe('Mine'));
  const shown = vi.spyOn(toastStack, 'show');
  actions.editing.start(target);
  actions.editing.type('My words');
  // Set after the editor has opened, so only the check within `save()` meets the other text.
  answers['GET summaries/7/personal'] = () => envelope(reportOf({ content }));
  await actions.editing.save();
  expect(shown.mock.lastCall?.[1]).toBe(said);
  const path = `summaries/7/personal-${target === 'draft' ? 'draft' : 'edit'}`;
  expect(sent('PUT', path)).toEqual(said === 'Saved' ? [{ content: 'My words' }] : []);
  createDetailActions(vm);
  expect(vm.state.edit?.content).toBe(said === 'Saved' ? undefined : 'My words');
});

// The PUT stays unanswered until `answer()` is called, which leaves time to replace the page in
// the middle of a save.
it('closes the editor of the next page too when a save gets through that was under way', async () => {
  let answer = () => {};
  const saved = new Promise<Response>((resolve) => {
    answer = () => resolve(envelope({}));
  });
  const { vm, actions, sent } = await open({}, { 'PUT summaries/7/edit': () => saved });
  actions.editing.start('result');
  actions.editing.type('Mine');
  void actions.editing.save();
  vm.patch({ edit: undefined });
  // The new `EditingVM` finds the draft marked as under way and calls `save()` itself. The single
  // PUT below shows that it joins the running request and doesn't send the text again.
  createDetailActions(vm);
  expect(vm.state.edit).toMatchObject({ content: 'Mine', isSaving: true });
  answer();
  await vi.waitFor(() => expect(vm.state.edit).toBeUndefined());
  expect(sent('PUT', 'summaries/7/edit')).toHaveLength(1);
  createDetailActions(vm);
  expect(vm.state.edit).toBeUndefined();
});

// Drafts are kept under the id in the loaded task, not under the address. `S1007` is answered with
// the same task, so both the edit and the instruction turn up there.
it('keeps what was typed for the task by whichever address it is opened', async () => {
  const { actions } = await open({}, { 'GET summaries/S1007': () => envelope(taskOf()) });
  actions.editing.start('result');
  actions.editing.type('Mine');
  actions.regenerate.open();
  actions.regenerate.type('shorter');
  close();
  const vm = new SummaryDetailVM(() => ({ taskId: 'S1007' }), messaging);
  // Made before the model mounts, so the drafts can only be read once the load has made the id
  // known.
  const { regenerate } = createDetailActions(vm);
  vm.didMount();
  close = () => vm.didUnMount();
  await vi.waitFor(() => expect(vm.state.edit?.content).toBe('Mine'));
  regenerate.open();
  expect(regenerate.text).toBe('shorter');
});

// The first stream ends without `done` and must leave the old text alone. In the second, `content`
// replaces what the deltas had built up: “Sho” becomes “Short”, not “ShoShort”.
it('lays a refinement over the old text, and replaces that only by a whole outcome', async () => {
  const bodies = [
    [event({ type: 'delta', delta: 'Half' })],
    [
      event({ type: 'delta', delta: 'Sho' }),
      event({ type: 'delta', content: 'Short' }),
      event({ type: 'done', result_id: 72, version: 3 }),
    ],
  ];
  const { vm, actions, sent } = await open(
    {},
    { 'POST summaries/7/refine/stream': () => streamed(...(bodies.shift() ?? [])) },
  );
  const success = vi.spyOn(toast, 'success');

  // Each mode keeps its own text. “All of it” is typed for `full` and must still be there after
  // the refinement has used up “shorter”.
  actions.regenerate.open('full');
  actions.regenerate.type('All of it');
  actions.regenerate.open();
  // Input is cut at 2000 characters, so 2500 leave 2000.
  actions.regenerate.type('x'.repeat(2500));
  expect(actions.regenerate.textLength).toBe(2000);
  actions.regenerate.type('shorter');
  // Not awaited yet, since the next lines need a refinement in progress: the editor must refuse to
  // open, and the old result must still be shown.
  const broken = actions.regenerate.confirm();
  actions.editing.start('result');
  expect([vm.state.edit, vm.state.detail?.result?.content]).toEqual([undefined, 'On time [1].']);
  await broken;
  expect(vm.state).toMatchObject({ refinement: undefined, detail: { result: { content: 'On time [1].' } } });
  // One load from opening the page and one after the broken stream.
  expect(sent('GET', 'summaries/7')).toHaveLength(2);

  const { regenerate } = createDetailActions(vm);
  regenerate.open();
  expect(regenerate.text).toBe('shorter');
  await regenerate.confirm();
  expect(vm.state.detail).toMatchObject({ result_id: 72, result: { content: 'Short', version: 3 } });
  expect(success).toHaveBeenLastCalledWith('Refinement successful, updated to version 3');
  expect(sent('POST', 'summaries/7/refine/stream')).toHaveLength(2);
  const next = createDetailActions(vm).regenerate;
  next.open();
  expect(next.text).toBe('');
  next.chooseMode('full');
  expect(next.text).toBe('All of it');
  // An emptied field stays empty while the dialog is open. Opening the mode again fills in “Launch
  // status” in place of the empty text.
  next.type('');
  expect(next.text).toBe('');
  next.open('full');
  expect(next.text).toBe('Launch status');
});

it('follows both texts anew when a team’s summary is regenerated', async () => {
  const { actions, sent } = await open({ summary_mode: SummaryMode.BY_PERSON, participants: TEAM });
  actions.regenerate.open('full');
  actions.regenerate.type('All of it');
  await actions.regenerate.confirm();
  // Both streams are counted from the opening of the page on, so one each means that neither is
  // followed twice.
  const followed = ['personal', 'team'].map((scope) => sent('GET', `summaries/7/stream?scope=${scope}`).length);
  expect(followed).toEqual([1, 1]);
});

it('reads the versions anew when the chosen one is no longer kept', async () => {
  const gone = () => Response.json({ code: 40400, message: 'Gone' }, { status: 404 });
  const { vm, actions, sent } = await open(
    { result: { content: 'New', version: 2 } },
    { 'GET summaries/7/versions/69': gone },
  );
  const [, old] = vm.state.versions.versions;
  if (old) actions.versions.select(old);
  // The first request for the list came from `open()`; the second follows the 404.
  await vi.waitFor(() => expect(sent('GET', 'summaries/7/versions?limit=3')).toHaveLength(2));
});

it('answers an invitation once, also when it is pressed again before the page shows the answer', async () => {
  const { actions, sent } = await open({});
  // Presses again from within the success message, when the service has answered but the page
  // hasn't loaded the new state. The action must still count as busy then.
  vi.spyOn(toast, 'success').mockImplementationOnce(() => {
    actions.task.respond('accept');
    return { close() {} };
  });
  actions.task.respond('accept');
  await vi.waitFor(() => expect(actions.task.isBusy).toBe(false));
  expect(sent('POST', 'summaries/7/respond')).toHaveLength(1);
});

it('holds up no other deed, and rests until the page shows that a report was submitted', async () => {
  let submitted_at: string | undefined;
  const submit = () => {
    submitted_at = '2025-01-06T10:00:00Z';
    return envelope({});
  };
  // The report reads `submitted_at` at each request, so it shows the submission only when loaded
  // after the POST.
  const { vm, actions, sent } = await open(
    { summary_mode: SummaryMode.BY_PERSON, participants: TEAM },
    { 'POST summaries/7/submit': submit, 'GET summaries/7/personal': () => envelope(reportOf({ submitted_at })) },
  );
  const shownAtRest = new Set<unknown>();
  // Notes which submission time the page shows whenever the action is at rest. Resting before the
  // reload would put `undefined` into the set and fail the check below.
  actions.task.addListener(() => actions.task.isBusy || shownAtRest.add(vm.state.personalResult?.submitted_at));
  const toldLists = vi.fn();
  onTestFinished(listenToSummaryEvent('summary-task-regenerated', toldLists));
  actions.task.submitPersonal();
  // Sent while the submission is still under way; its DELETE must go out all the same.
  actions.task.removeMember('bo');
  await vi.waitFor(() => expect(shownAtRest.size).toBe(1));
  expect([...shownAtRest]).toEqual([submitted_at]);
  expect(sent('DELETE', 'summaries/7/members?uid=bo')).toHaveLength(1);
  expect(toldLists).toHaveBeenCalledTimes(2);
});

it('looks at an older version and brings it back once', async () => {
  const { vm, actions, sent } = await open(
    { result: { content: 'New', version: 2 } },
    { 'GET summaries/7/versions/69': () => envelope({ result_id: 69, version: 1, content: 'Old' }) },
  );
  const [, old] = vm.state.versions.versions;
  if (!old) throw new Error('The history is missing');
  actions.versions.select(old);
  await vi.waitFor(() => expect(vm.state.versionPreview?.version?.content).toBe('Old'));
  // Both calls start before either is answered, yet one POST goes out, and the preview closes.
  await Promise.all([actions.versions.restore(old), actions.versions.restore(old)]);
  expect([sent('POST', 'summaries/7/versions/69/restore').length, vm.state.versionPreview]).toEqual([1, undefined]);
});

it('lets an agent’s task be completed before it is scheduled', async () => {
  const agent = { trigger_type: TriggerType.AGENT, generation_requirement: '' };
  const source = { source_id: 'launch', source_type: SourceType.GROUP_CHAT };
  const range = { time_range_start: '2025-01-01T00:00:00Z', time_range_end: '2025-01-02T00:00:00Z' };
  // `saved` is read at each request, not here, so it may be declared below as long as that comes
  // before `open()`. Changing it later alters what the next load returns.
  const answers = { 'GET summaries/7': () => envelope(taskOf({ ...agent, ...saved, sources: [source], ...range })) };
  let saved = {};
  const { actions, sent } = await open({}, answers);
  // With no requirement there is nothing to schedule yet, so the regenerate dialog is used first,
  // and it can't be submitted while its text is empty.
  actions.scheduling.open();
  expect([actions.scheduling.config, actions.regenerate.maySubmit]).toEqual([undefined, false]);
  actions.regenerate.type('The launch');
  saved = { generation_requirement: 'The launch' };
  await actions.regenerate.confirm();
  expect(sent('PUT', 'summaries/7/generation-config')).toEqual([{ topic: 'The launch' }]);
  // Nothing opened the scheduling dialog a second time: it comes up by itself once the requirement
  // is saved.
  expect(actions.scheduling.config?.generationInstruction).toBe('The launch');
});

// The schedule's loads fail, then succeed, then fail from there on. A failed load must not pass
// for a task without a schedule, or saving would create another with a POST.
it('sets up no second schedule beside one that could not be loaded', async () => {
  const schedule = { schedule_id: 3, interval_days: 14, interval_months: 0, is_active: true };
  const down = () => new Response('', { status: 500 });
  const answers = [down(), envelope(schedule)];
  const { vm, actions, sent } = await open(
    { schedule_id: 3 },
    {
      'GET summary-schedules/3': () => answers.shift() ?? down(),
      'PUT summary-schedules/3': () => envelope({ ...schedule, interval_days: 7 }),
    },
  );
  // Opening the dialog has to wait for the schedule. This listener carries out the waiting action
  // once the state allows it; 14 days then show as every 2 weeks.
  vm.addListener(() => runQueuedAction(vm, actions));
  await vi.waitFor(() => expect(vm.state.scheduleLoading).toBe(false));
  actions.scheduling.open();
  expect(actions.scheduling.config).toBeUndefined();
  await vi.waitFor(() => expect(actions.scheduling.config).toMatchObject({ unit: 'week', every: 2 }));

  // This load fails, and the schedule known before stays in place.
  await vm.loadSchedule(3);
  expect(vm.state.scheduleItem?.interval_days).toBe(14);
  await actions.scheduling.save({ unit: 'week', every: 1, time: '09:00' });
  await vi.waitFor(() => expect(vm.state.scheduleLoading).toBe(false));
  // Loads still fail, so the 7 days can't come from a reload.
  expect(vm.state.scheduleItem?.interval_days).toBe(7);
  expect(sent('POST', 'summary-schedules')).toEqual([]);
});

it('sets up a schedule anew once the old one has gone', async () => {
  // Unlike the 500 above, a 404 means that there is no schedule any more, so the dialog opens at
  // once with a weekly default.
  const gone = () => Response.json({ code: 40400, message: 'Gone' }, { status: 404 });
  const source = { source_id: 'launch', source_type: SourceType.GROUP_CHAT };
  const { vm, actions } = await open({ schedule_id: 3, sources: [source] }, { 'GET summary-schedules/3': gone });
  await vi.waitFor(() => expect(vm.state.scheduleLoading).toBe(false));
  actions.scheduling.open();
  expect(actions.scheduling.config).toMatchObject({ unit: 'week', every: 1 });
});

it('forwards the text that the page shows, without its markers', async () => {
  const { vm, actions } = await open({ result: { content: 'Ready [1]. See `a[0]`.', version: 2 } });
  const forward = vi.spyOn(messaging, 'requestForward');
  actions.exporting.forward();
  const request = forward.mock.lastCall?.[0];
  // The marker `[1]` goes together with the space before it, while brackets within code stay.
  expect(request?.content()).toBe('Ready. See `a[0]`.');
  // `content` is a function that reads the page when called, so a text that arrives after the
  // request was made is the one forwarded.
  vm.patchDetail({ result: { content: 'Late.', version: 3 } });
  expect(request?.content()).toBe('Late.');
  // A person alone forwards their own report; with a team it is the shared result. `forwardedText`
  // itself leaves the markers in.
  const alone = { summary_mode: SummaryMode.BY_PERSON };
  expect(forwardedText(stateOf({ detail: taskOf(alone), personalResult: reportOf() }))).toBe('Mine');
  expect(forwardedText(stateOf({ detail: taskOf({ ...alone, participants: TEAM }) }))).toBe('On time [1].');
});

it.each([
  ['shows it in the tab', { docId: 'd1', url: '/d/d1' }, true, 'Document created, redirecting...'],
  ['says that the tab was blocked', { docId: 'd1', url: '/d/d1' }, false, 'The browser blocked the new tab.'],
  [
    'follows no address of another site',
    { docId: 'd1', url: 'https://other.test/d/d1' },
    true,
    'could not be confirmed',
  ],
  ['names one that was made all the same', new Error('late'), true, 'The document was retained.'],
])('makes a document of a result, and %s', async (_, answer, hasTab, said) => {
  const { actions } = await open({});
  ZERuv.remoteConfig.docsOn = true;
  const convert = vi.fn(async () => {
    // The failure carries the document that was created before it, so the message can say that it
    // was kept.
    if (answer instanceof Error) throw Object.assign(answer, { document: { docId: 'd1', url: '/d/d1' } });
    return answer;
  });
  ZERuv.endpointManager.setMethod(EndpointID.docsConvertMarkdown, convert);
  // `opener` starts as this window so that the test can see it being cut, which keeps the opened
  // page from reaching back.
  const tab = { opener: window, closed: false, location: { href: '' }, close: vi.fn() };
  vi.spyOn(window, 'open').mockReturnValue(hasTab ? (tab as unknown as Window) : null);
  const shown = vi.spyOn(toastStack, 'show');

  // The second call comes while the first is running and is dropped: one conversion, one message.
  const twice = [
    actions.exporting.convert('On time [1].', 'team-result'),
    actions.exporting.convert('x', 'team-result'),
  ];
  await Promise.all(twice);
  expect(convert.mock.calls).toEqual([[{ title: 'Launch status', markdown: 'On time .' }]]);
  expect(shown.mock.calls.map(([, text]) => text)).toEqual([expect.stringContaining(said)]);
  const isShown = said.startsWith('Document created');
  expect([tab.opener, tab.location.href]).toEqual(hasTab ? [null, isShown ? `${webOrigin()}/d/d1` : ''] : [window, '']);
  expect(tab.close).toHaveBeenCalledTimes(hasTab && !isShown ? 1 : 0);
});

// The chat where the task began comes first, then a source that is a chat; the document is passed
// over. The two numberings differ: a group chat is source type 1, as in `s1`, but channel type 2.
it.each([
  [
    { origin_channel_id: 'bo', origin_channel_type: SourceType.DIRECT_MESSAGE },
    { channelID: 'bo', channelType: 1 },
  ],
  [
    {
      sources: [SourceType.DOCUMENT, SourceType.GROUP_CHAT].map((type) => ({
        source_id: `s${type}`,
        source_type: type,
      })),
    },
    { channelID: 's1', channelType: 2 },
  ],
  [{}, undefined],
])('offers new members from %j', (task, channel) => expect(addMemberTarget(taskOf(task))).toEqual(channel));
