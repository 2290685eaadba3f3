/*
 * Exercises the thread list, archiving on a row and the choice of a category, with promises in
 * place of server answers. `mountList` collects the list's loads in the order they were asked for,
 * and a test settles them by index, so it decides which answer comes first. The archiving tests
 * build on that with a held-back request and fake timers. The category tests are plain calls with
 * a table of inputs.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { toast } from '@/framework/controls/toast';
import { toastStack } from '@/framework/controls/toastStack';
import { notifyCurrentImChannelInfoListeners, setCurrentImChannelInfoCache } from '@/framework/im/currentImChannels';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { resetApp } from '@/framework/testing/testApp';
import { buildThreadStub, ThreadStatus } from '@/im/model/threads';
import { threadToChannelInfo } from '@/im/sources/callbacks/channelInfoRecords';
import { ChannelDataSource } from '@/im/sources/channelDataSource';
import { threadChannel } from '@/im/threads/archiveState';
import { Channel } from '@/imClient/records';
import { RowArchiving } from './archiving';
import { categoryToMoveTo } from './following';
import { type ListedThread, ThreadListVM } from './ThreadListVM';

// Runs after each test, since fake timers and application state would otherwise carry over into
// the next one.
afterEach(() => {
  vi.useRealTimers();
  resetApp();
});

/**
 * The name also serves as the short id: `thread('a')` is found by `find('a')` and has the channel
 * id `g____a`. Fields given by the test come last and win over the stub's.
 */
const thread = (name: string, fields: Partial<ListedThread> = {}): ListedThread => ({
  ...buildThreadStub(name, 'g', `g____${name}`, name),
  is_followed: false,
  ...fields,
});

/**
 * A promise settled from outside. The executor runs synchronously, so the empty functions in
 * `settle` are replaced before the return spreads them.
 */
function deferred<Value>() {
  let settle = { resolve: (_: Value) => {}, reject: (_: unknown) => {} };
  const promise = new Promise<Value>((resolve, reject) => {
    settle = { resolve, reject };
  });
  return { promise, ...settle };
}

/** A mounted list whose loads the test answers. */
function mountList() {
  const loads: ReturnType<typeof deferred<ListedThread[]>>[] = [];
  const list = new ThreadListVM('g', () => {
    const load = deferred<ListedThread[]>();
    loads.push(load);
    return load.promise;
  });
  // Mounting asks for the first load, so index 0 belongs to it and a later `load()` gets index 1.
  list.didMount();
  // Waiting on the promise just settled lets handlers attached earlier run before the test reads
  // the list.
  const answer = async (index: number, ...threads: ListedThread[]) => {
    loads[index]?.resolve(threads);
    await loads[index]?.promise;
  };
  return { list, loads, answer };
}

describe('the list', () => {
  // Load 1 is answered before load 0, whose late answer must be dropped. In the order, `written`
  // counts by its message of 3 January and not its update of 1 January, `created` falls back to 2
  // January, and `undated` goes last.
  it('shows the newest load, latest activity first, whichever answers last', async () => {
    const { list, answer } = mountList();
    void list.load();
    await answer(
      1,
      thread('undated'),
      thread('created', { created_at: '2026-01-02' }),
      thread('written', { last_message_at: '2026-01-03', updated_at: '2026-01-01' }),
    );
    await answer(0, thread('outdated'));
    expect(list.threads?.map(({ name }) => name)).toEqual(['written', 'created', 'undated']);
  });

  // Load 1 begins before the change, so its answer, not followed, is older and the star stays.
  // Load 2 begins after it, so the same answer now counts and the star goes.
  it('keeps a change over an answer that was on its way, and yields to a later one', async () => {
    const { list, answer } = mountList();
    await answer(0, thread('a'));
    void list.load();
    await list.change('a', { is_followed: true }, async () => {});
    await answer(1, thread('a'));
    expect(list.find('a')?.is_followed).toBe(true);

    void list.load();
    await answer(2, thread('a'));
    expect(list.find('a')?.is_followed).toBe(false);
  });

  // The number is the count of loads: 1 is the one from mounting, 2 means the announcement brought
  // another.
  it.each([
    ['is still the same', {}, 1],
    ['has another name', { name: 'b' }, 2],
    ['is archived', { status: ThreadStatus.Archived }, 2],
  ])('asks once for a thread and again only if it is announced otherwise: %s', async (_, fields, count) => {
    const { loads, answer } = mountList();
    await answer(0, thread('a'));
    const info = threadToChannelInfo(thread('a', fields), threadChannel('g____a'));
    setCurrentImChannelInfoCache(info);
    notifyCurrentImChannelInfoListeners(info);
    expect(loads).toHaveLength(count);
  });
});

it('loads again soon after others have begun a thread, written in one or deleted it', async () => {
  // The timers are faked before mounting, so that delays the list sets up run on the fake clock.
  vi.useFakeTimers();
  const { list, loads, answer } = mountList();
  const manager = currentImRuntime().conversationManager;
  // Two threads of group `g`, one of group `h` and the group's own channel appear in a burst.
  // Together they lead to a single further load.
  for (const id of ['g____a', 'g____b', 'h____c']) manager.createEmptyConversation(new Channel(id, 5));
  manager.createEmptyConversation(new Channel('g', 2));
  await vi.advanceTimersByTimeAsync(1000);
  // A slow answer isn't overtaken, or a busy group's list would never show.
  expect(loads).toHaveLength(1);
  await answer(0, thread('a'));
  expect(list.threads).toHaveLength(1);
  // No more time has to pass: the reload held back by the slow answer is due as soon as that
  // answer is in.
  await vi.advanceTimersByTimeAsync(0);
  expect(loads).toHaveLength(2);
  // This thread would call for a third load, but the list unmounts before the delay is over. The
  // answer to load 1 then arrives at an unmounted list.
  manager.createEmptyConversation(new Channel('g____d', 5));
  list.didUnMount();
  await answer(1);
  await vi.advanceTimersByTimeAsync(1000);
  expect(loads).toHaveLength(2);
});

describe('archiving on a row', () => {
  // Stops with the archive request under way. The promise of `toggle` is returned inside an
  // object, because an async function returning it directly would wait for it to settle.
  async function archive() {
    vi.useFakeTimers();
    const { list, loads, answer } = mountList();
    await answer(0, thread('a'));
    const request = deferred<unknown>();
    const source = new ChannelDataSource();
    const sent = vi.spyOn(source, 'threadArchive').mockReturnValue(request.promise);
    ZERuv.dataSource.channelDataSource = source;
    const notice = { close: vi.fn() };
    const offered = vi.spyOn(toast, 'info').mockReturnValue(notice);
    const archiving = new RowArchiving(list);
    const stop = archiving.start();
    return { list, loads, request, sent, notice, offered, archiving, stop, done: archiving.toggle(thread('a')) };
  }

  it('moves the row at once, ignores a second click, and puts it back after a failure', async () => {
    const shown = vi.spyOn(toastStack, 'show').mockReturnValue({ close() {} });
    const { list, request, sent, offered, archiving, done } = await archive();
    expect(list.find('a')?.status).toBe(ThreadStatus.Archived);
    // The request is still open here, so this await ends only because the second click returns
    // without joining it.
    await archiving.toggle(thread('a'));
    request.reject({ msg: 'Not yours' });
    await done;

    expect([sent.mock.calls.length, list.find('a')?.status]).toEqual([1, ThreadStatus.Active]);
    expect(shown).toHaveBeenCalledWith('error', expect.any(String), { description: 'Not yours' });
    expect(offered).not.toHaveBeenCalled();
  });

  // With the panel open, the load from mounting and the one after five seconds make 2. Stopping
  // closes the notice and cancels the reload, which leaves 1.
  it.each([
    ['stays open', false, 2],
    ['closes', true, 1],
  ])('reloads after five seconds unless the offer to undo ended: the panel %s', async (_, closes, loadCount) => {
    const { loads, request, notice, stop, done } = await archive();
    request.resolve(undefined);
    await done;
    if (closes) stop();
    vi.advanceTimersByTime(5000);
    expect([loads.length, notice.close.mock.calls.length > 0]).toEqual([loadCount, closes]);
  });

  it('tells the sidebar although the panel has closed', async () => {
    const reload = vi.fn();
    ZERuv.mittBus.on('sidebar-reload', reload);
    const { request, offered, stop, done } = await archive();
    // Stopping comes before the answer: the sidebar event must still go out once, while the offer
    // to undo must not appear.
    stop();
    request.resolve(undefined);
    await done;
    expect([reload.mock.calls.length, offered.mock.calls.length]).toEqual([1, 0]);
  });
});

describe('the group of a starred thread', () => {
  const groups = [{ group_no: 'g' }];
  const hidden = { category_id: 'default', name: '', is_default: true };
  const work = { category_id: 'work', name: 'Work' };

  // In the third case `g` already shows under `later`, so it stays although `work` comes first. In
  // the last one the target is `default`, which holds `g` already, so there is nothing to move.
  it.each([
    ['goes to the first category that shows', [hidden, work], 'work'],
    ['leaves the hidden default category', [{ ...hidden, groups }, work], 'work'],
    ['stays where it shows', [work, { category_id: 'later', name: 'Later', groups }], undefined],
    ['goes to the default category when there is no other', [hidden], 'default'],
    ['is not moved to where it is', [{ ...hidden, groups }], undefined],
  ])('%s', (_, categories, target) => {
    expect(categoryToMoveTo(categories, 'g')).toBe(target);
  });
});
