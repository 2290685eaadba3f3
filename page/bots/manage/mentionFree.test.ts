/*
 * Checks how the mention-free model keeps list, search and switches consistent when replies arrive
 * late, fail or cross each other. List and switch requests are held and settled by index, and the
 * search pause runs on fake timers. The last test goes through the real service with only the HTTP
 * get replaced.
 */
import { expect, it, vi } from 'vitest';
import { APIClient } from '@/framework/rest/apiClient';
import { noteToldFailures } from '@/framework/testing/toldFailures';
import { heldRequests } from '../testing/heldRequests';
import { BotManageService, type GroupsPage } from './botManageService';
import { MentionFreeVM } from './MentionFreeVM';

/**
 * Names serve as group numbers too, so a name repeated across pages is the same group.
 */
const page = (names: string[], next?: string): GroupsPage => ({
  items: names.map((name) => ({ groupNo: name, name, noMention: false, allowNoMention: true })),
  next,
});

function opened() {
  // Only these two functions are faked, so promises settle as usual. loadGroups() below makes list
  // request 0; searches count from 1.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const [lists, switches] = [heldRequests<GroupsPage>(), heldRequests()];
  const vm = new MentionFreeVM('pilot', { listGroups: lists.request, setMentionFree: switches.request });
  vm.loadGroups();
  function search(...typed: string[]) {
    // The texts arrive within one pause, so several of them lead to a single request for the last.
    for (const text of typed) vm.setSearchKeyword(text);
    vi.runAllTimers();
  }
  // Gives the enabled section first and then the others, each as names joined by commas.
  const sections = () => Object.values(vm.visibleGroups()).map((groups) => groups.map(({ name }) => name).join());
  return { vm, lists, switches, search, sections };
}

it.each([
  [404, 'backendMissing'],
  [500, 'loadFailed'],
])('a first page that fails with %i is %s', async (status, state) => {
  const { vm, lists } = opened();
  await lists.fail(0, { status });
  expect(vm.status).toBe(state);
});

// Request 0 is answered after the search and ignored. 'other' is typed but its pause never ends,
// so paging goes on with 'op' and the cursor 'next', twice because the first try fails. 'Ops'
// comes on both pages and is listed once.
it('pages the search that is shown, not what is typed, and asks again for a page that failed', async () => {
  const { vm, lists, search, sections } = opened();
  search('o', ' op ');
  await lists.answer(1, page(['Ops'], 'next'));
  await lists.answer(0, page(['Late']));
  vm.setSearchKeyword('other');
  vm.loadMore();
  await lists.fail(2, { status: 500 });
  vm.loadMore();
  await lists.answer(3, page(['Ops', 'Shop']));
  expect(lists.calls.slice(1).map((call) => call.slice(1).join())).toEqual(['op,', 'op,next', 'op,next']);
  expect(sections()).toEqual(['', 'Ops,Shop']);
});

// During a search a 404 is a failed search, not a missing backend. Leaving restores the empty
// query and asks for its list again as request 2.
it('keeps the list under a failed search, and takes the search back when the page is left', async () => {
  const { vm, lists, search, sections } = opened();
  await lists.answer(0, page(['Ops']));
  search('x');
  await lists.fail(1, { status: 404 });
  expect([vm.status, sections()]).toEqual(['searchFailed', ['', 'Ops']]);
  vm.leave();
  await lists.answer(2, page(['Ops']));
  expect([vm.status, vm.searchKeyword]).toEqual(['ready', '']);
});

// List 1 was asked for before the switch was confirmed, so its old value is overruled. List 2 was
// asked for afterwards and wins, even though it says off.
it('shows a confirmed switch over a list that left the service before it, but not over a later one', async () => {
  const { vm, lists, switches, search, sections } = opened();
  await lists.answer(0, page(['Ops']));
  void vm.toggleMentionFree('Ops', true);
  search('o');
  await switches.answer(0);
  await lists.answer(1, page(['Ops']));
  expect(sections()).toEqual(['Ops', '']);
  search('op');
  await lists.answer(2, page(['Ops']));
  expect(sections()).toEqual(['', 'Ops']);
});

it('tells of a failed switch also after the page was left', async () => {
  const told = noteToldFailures();
  const { vm, lists, switches, sections } = opened();
  await lists.answer(0, page(['Ops']));
  void vm.toggleMentionFree('Ops', true);
  vm.leave();
  await switches.fail(0, new Error('Gone'));
  expect(told).toEqual(['Failed to update, please try again']);
  expect([sections(), vm.busyGroups.size]).toEqual([['', 'Ops'], 0]);
});

// has_more is true but no cursor comes with it, so next stays undefined. The null entry is
// skipped, and the nameless group takes its number as name.
it('keeps a uid in its segment, and takes a page without a cursor for the last', async () => {
  const get = vi.spyOn(APIClient.shared, 'get').mockResolvedValue({ list: [{ group_no: 'g' }, null], has_more: true });
  expect(await BotManageService.listGroups('a/../b', '')).toEqual(page(['g']));
  expect(get.mock.lastCall?.[0]).toBe('robot/a%2F..%2Fb/groups');
});
