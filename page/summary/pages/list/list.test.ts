/*
 * Checks what a card shows and offers, and how the list's view model loads, pages, polls and
 * follows events from elsewhere. The card tests hand partial tasks straight to readCard. The list
 * tests run the view model against a stubbed service that cuts its pages from the shared `tasks`
 * array, under fake timers, so that polls come only when a test moves the time. A test changes
 * `tasks` or sets `answer`, then looks at the rows, the error and the number of requests.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { bus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import {
  clearSummaryAttentionBadge,
  commitSummaryAttentionBadge,
  getSummaryAttentionBadge,
} from '../../attention/badge';
import { taskOf } from '../../detail/testing/task';
import { sendSummaryEvent } from '../../events';
import { type SummaryTask, TaskStatus, TriggerType } from '../../service/records';
import { envelope, stubSummary } from '../../service/testing/stubSummary';
import { readCard } from './cardRules';
import { SummaryListVM } from './SummaryListVM';

const { PENDING, WAITING_CONFIRM, PROCESSING, COMPLETED, FAILED, CANCELLED } = TaskStatus;
/**
 * Only Ann's status varies. Left out, it makes her someone who is still asked, while team(1)
 * doesn't.
 */
const team = (own?: 0 | 1 | 2) => [
  { user_id: 'ann', status: own },
  { user_id: 'bo', status: 1 as const },
];

describe('a card', () => {
  // The viewer is Ann, and taskOf fills in the rest: a finished task of her own, as the rows below
  // without a status or creator show.
  const card = (change: Partial<SummaryTask>, uid = 'ann') => readCard(taskOf(change), uid);

  // The last two columns are the title and the topic. The topic is undefined where it already
  // serves as the title.
  it.each<[string, Partial<SummaryTask>, string, string | undefined]>([
    ['the topic', { title: 'T', topic: 'The launch' }, 'The launch', undefined],
    ['an agent’s title', { trigger_type: TriggerType.AGENT, title: 'T', topic: 'The launch' }, 'T', 'The launch'],
    ['an agent’s number', { trigger_type: TriggerType.AGENT, title: '', topic: 'The launch' }, 'S1007', 'The launch'],
  ])('is headed by %s', (_, change, title, topic) => {
    expect(card(change)).toMatchObject({ title, topic });
  });

  it('of a team waits for whoever is asked, and only for them', () => {
    const task = { status: PROCESSING, creator_id: 'bo' };
    expect(card({ ...task, participants: team() })).toMatchObject({
      status: PENDING,
      isInvited: true,
      isGenerating: false,
    });
    expect(card({ ...task, participants: team(1) })).toMatchObject({
      status: PROCESSING,
      isInvited: false,
      isGenerating: true,
    });
    expect(card({ ...task, participants: [{ user_id: 'ann' }] })).toMatchObject({ isInvited: false });
    // Here the flag alone makes the card pending, so isInvited stays false although the status
    // shown is PENDING.
    const submitting = card({ ...task, participants: team(1), has_pending_submission: true });
    expect(submitting).toMatchObject({ status: PENDING, isInvited: false, isGenerating: false });
  });

  // The actions are joined into one string, so their order is checked along with their presence.
  it.each<[string, Partial<SummaryTask>, string]>([
    ['a running one', { status: PROCESSING }, 'cancel delete'],
    ['one that waits for people', { status: WAITING_CONFIRM }, 'cancel delete'],
    ['a failed one', { status: FAILED }, 'retry edit delete'],
    ['a cancelled one', { status: CANCELLED }, 'delete'],
    ['a finished one', { status: COMPLETED }, 'regenerate edit schedule delete'],
    ['one that can be quoted', { referenceable: true }, 'continue regenerate edit schedule delete'],
    ['a finished one of a team', { participants: team(1) }, 'regenerate edit delete'],
    ['one that the user takes part in', { creator_id: 'bo', participants: team(1) }, 'leave'],
    ['one of others', { creator_id: 'bo' }, ''],
  ])('offers for %s what is allowed', (_, change, actions) => {
    expect(card(change).actions.join(' ')).toBe(actions);
  });
});

describe('the list', () => {
  let tasks: SummaryTask[];
  let vm: SummaryListVM;
  // While set, it is asked before the ordinary list. If it returns undefined the ordinary list
  // answers after all, so it can also be used just to change `tasks` at each request.
  let answer: (() => Response | undefined) | undefined;
  let requests: ReturnType<typeof stubSummary>;

  const ids = () => vm.items.map(({ task_id }) => task_id);
  // Moving the time by nothing lets answers under way arrive without bringing the next poll
  // closer.
  const settle = () => vi.advanceTimersByTimeAsync(0);
  // Highest id first: countdown(3) has the ids 3, 2, 1. So countdown(131) is countdown(130) with
  // one new row on top.
  const countdown = (from: number) => Array.from({ length: from }, (_, index) => taskOf({ task_id: from - index }));

  // One answer serves list requests and state requests alike, as it carries both the page's items
  // and the states of all tasks. Page 2 at size 20 is cut from index 20 up to, but not including,
  // 40.
  function answerList(path: string): Response {
    const query = new URLSearchParams(path.split('?')[1]);
    const [page, size] = [Number(query.get('page')), Number(query.get('page_size'))];
    const items = tasks.slice((page - 1) * size, page * size);
    const states = tasks.map(({ task_id, status }) => ({ id: task_id, status }));
    return envelope({ items, total: tasks.length, attention_count: 3, tasks: states });
  }

  async function openList(count: number, channelId?: string) {
    tasks = countdown(count);
    answer = undefined;
    // `answer` is looked up at each request, so a test can switch it after the list has opened.
    requests = stubSummary(({ path }) => answer?.() ?? answerList(path));
    vm = new SummaryListVM(() => ({ channelId }));
    vm.didMount();
    await settle();
  }

  beforeEach(() => {
    vi.useFakeTimers();
  });
  afterEach(() => {
    vm.didUnMount();
    clearSummaryAttentionBadge();
    resetApp();
  });

  it('is read again when it has moved under the reader, and gives up when that goes on', async () => {
    await openList(130);
    for (const _ of Array(3)) await vm.loadMore();
    // 80 rows are shown by now, down to id 51. The new row on top pushes 51 to the start of page
    // 5, where it would appear twice, so the first 100 rows have to be read anew.
    tasks = countdown(131);
    await vm.loadMore();
    expect(ids()).toEqual(
      countdown(131)
        .slice(0, 100)
        .map(({ task_id }) => task_id),
    );

    // More rows than come in one answer can't be read while each answer finds another list.
    answer = () => {
      tasks = countdown(tasks.length + 1);
      return undefined;
    };
    // 120 rows are wanted now, which takes two requests of at most 100 each. Every request finds a
    // longer list, so the totals of the two never agree and fetchSummaryListPrefix throws after
    // its third attempt. The 100 rows already shown stay.
    await vm.loadMore();
    expect([vm.error, ids().length]).toEqual(['Failed to load', 100]);
    const asked = requests.length;
    // Straight after giving up, a further call must not send anything.
    await vm.loadMore();
    expect(requests).toHaveLength(asked);

    answer = undefined;
    // This moves the clock without firing timers, so it is the time gone by that lets loading go
    // on.
    vi.setSystemTime(Date.now() + 3001);
    while (vm.hasMore) await vm.loadMore();
    // The set drops duplicates, so its size matches only if every task has been read.
    expect([vm.error, new Set(ids()).size]).toEqual([undefined, tasks.length]);
  });

  it('says that there are none only after an answer to the same words', async () => {
    await openList(0);
    // The same query is asked again, so the known total of 0 may stand meanwhile. Other words make
    // it unknown at once, before any answer.
    vm.renew();
    expect(vm.total).toBe(0);
    vm.search('plan');
    expect(vm.total).toBeUndefined();
  });

  it.each([
    ['an outage', () => vm.renew()],
    ['a change of a task', () => bus.emit('summary-list-refresh-requested')],
    ['a change of the menu’s number', () => commitSummaryAttentionBadge(4, Date.now())],
  ])('is read once, and as far as it is shown, after %s', async (_, happen) => {
    await openList(50);
    await vm.loadMore();
    // Two pages of 20 are shown when a row goes. A single request has to bring all 40 rows and the
    // new total of 49, not one request for each page.
    tasks = countdown(49);
    const before = requests.length;
    happen();
    await settle();
    expect([ids().length, vm.total, requests.length - before]).toEqual([40, 49, 1]);
  });

  it('goes on with the next page that a change elsewhere has overtaken or held up', async () => {
    await openList(70);
    // Not awaited, so that the next page and the reload are under way together. Neither may
    // swallow the other: 20 rows become 40 here and 60 below.
    void vm.loadMore();
    commitSummaryAttentionBadge(4, Date.now());
    await settle();
    expect(ids()).toHaveLength(40);
    vm.renew();
    void vm.loadMore();
    await settle();
    expect(ids()).toHaveLength(60);
  });

  it('shows no row of another space, even when the new one’s list fails', async () => {
    await openList(3);
    answer = () => envelope(null, 50000, 'Try later');
    ZERuv.shared.currentSpaceId = 'lab';
    bus.emit('summary-space-changed');
    // Looked at before any answer can arrive: the old rows have to go with the event itself.
    expect([ids(), vm.total]).toEqual([[], undefined]);
    await settle();
    expect([ids(), vm.error]).toEqual([[], 'Try later']);
  });

  it.each([
    ['that of all', undefined, 'summary'],
    ['a chat’s own', 'design', 'chat'],
  ])('%s asks for the state of unfinished tasks only while its menu is shown', async (_, channelId, menuId) => {
    ZERuv.currentMenuId = menuId;
    await openList(1, channelId);
    tasks = [taskOf({ status: PROCESSING })];
    await vm.load();
    const pollsIn = async (ms: number) => {
      const before = requests.length;
      await vi.advanceTimersByTimeAsync(ms);
      return requests.length - before;
    };
    // Two requests in 4000 ms, so one every 2 seconds.
    expect(await pollsIn(4000)).toBe(2);
    const show = (shownId: string) => {
      ZERuv.currentMenuId = shownId;
      bus.emit('vz:active-menu-changed', { menuId: shownId });
    };
    show('contacts');
    // With another menu shown there is no request, and no timer is left waiting either.
    expect([await pollsIn(4000), vi.getTimerCount()]).toEqual([0, 0]);
    show(menuId);
    expect(await pollsIn(2000)).toBe(1);
  });

  it('looks once whether a running task is still there when the service has no state for it', async () => {
    ZERuv.currentMenuId = 'summary';
    await openList(2);
    const [gone, other] = countdown(2).map((task) => ({ ...task, status: PROCESSING }));
    if (!gone || !other) throw new Error('Two tasks are needed');
    tasks = [gone, other];
    await vm.load();
    // The service now has neither a row nor a state for the first task. The poll after 2 seconds
    // notices that, and reading the list again removes the row.
    tasks = [other];
    await vi.advanceTimersByTimeAsync(2000);
    expect(ids()).toEqual([other.task_id]);

    // A service that never says anything isn't asked for the list again and again.
    answer = () => envelope({ items: [other], total: 1, tasks: [] });
    const before = requests.length;
    await vi.advanceTimersByTimeAsync(10_000);
    // Five polls in 10 seconds and one look at the list. A look after every poll would make it
    // ten.
    expect(requests.length - before).toBe(6);
  });

  it('says what has failed, also when a quiet load has overtaken it', async () => {
    await openList(21);
    answer = () => envelope(null, 50000, 'Try later');
    // 20 of the 21 rows are shown, and the last one fails to come. That is told apart from a
    // failure of the list itself, so `error` stays undefined.
    await vm.loadMore();
    expect([vm.hasFailedMore, vm.error]).toEqual([true, undefined]);
    await vm.load({ quietly: true });
    expect(vm.error).toBeUndefined();
    // The plain load is overtaken by the quiet one. Since the reader asked for the first, its
    // failure still has to be shown, and the rows stay.
    void vm.load();
    await vm.load({ quietly: true });
    expect([vm.error, ids()]).toEqual(['Try later', tasks.slice(0, 20).map(({ task_id }) => task_id)]);

    answer = undefined;
    await vm.load();
    vm.retryMore();
    await settle();
    expect([vm.error, ids().length]).toEqual([undefined, 21]);
  });

  it('remembers what was read while a load was on its way', async () => {
    await openList(2);
    tasks = tasks.map((task) => ({ ...task, is_unread: true, needs_attention: true }));
    const load = vm.load();
    // Arrives after the load was started, and the answer still calls task 2 unread. The event has
    // to win for task 2, while task 1 keeps its mark.
    sendSummaryEvent('summary-read', { taskId: 2, isUnread: false, needsAttention: false });
    await load;
    expect(vm.items.map(({ needs_attention }) => needs_attention)).toEqual([false, true]);
  });

  it('feeds the badge, unless it is that of a chat', async () => {
    await openList(1, 'launch');
    // The service reports an attention count of 3 here as well, but a chat's list must leave the
    // badge at 0.
    expect([requests[0]?.path, getSummaryAttentionBadge()]).toEqual([
      'summaries?origin_channel_id=launch&page=1&page_size=50',
      0,
    ]);
    // afterEach unmounts only the latest view model, so the first one is unmounted here.
    vm.didUnMount();
    await openList(1);
    expect(getSummaryAttentionBadge()).toBe(3);
  });
});
