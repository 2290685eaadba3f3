/*
 * Tests the contacts view model through its public methods, with the list sources replaced by
 * functions that answer, fail or delay as each case needs. Time is faked, so debounced searches,
 * slow answers and the pause after a refresh are stepped through with `pass`. Most cases mount a
 * view model, act on it and compare the listed names; the last one drives `BotPresence` alone.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { applyImSpaceContext } from '@/chat/store/spaceContext';
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { notifyCurrentImChannelInfoListeners } from '@/framework/im/currentImChannels';
import { APIClient } from '@/framework/rest/apiClient';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import { CommonDataSource } from '@/im/sources/commonDataSource';
import { SpaceService } from '@/im/spaces/spaceService';
import { Channel } from '@/imClient/records';
import { BotPresence } from './BotPresence';
import { ContactsListVM } from './ContactsListVM';
import type { RosterSources } from './RosterLoader';

const members = (...names: string[]) => names.map((name) => ({ uid: name, name, role: 0 }));
/**
 * Answers with the value after a delay on the faked clock, so it settles only when a test lets
 * time pass.
 */
const after = <Value>(ms: number, value: Value) => new Promise<Value>((resolve) => setTimeout(resolve, ms, value));
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);

let vm: ContactsListVM;
/**
 * Undefined means that there is no index yet, which differs from an empty list.
 */
const listed = () => vm.index?.rowsOf('all').map(({ item }) => item.name);

function mount(sources: Partial<RosterSources>) {
  const none = async () => [];
  // Sources that a test doesn't name answer with an empty list, so they neither fail nor add
  // entries.
  const all = { spaceMembers: none, myBots: none, spaceBots: none, myGroups: none, ...sources };
  vm = new ContactsListVM(all, new BotPresence(async () => {}));
  vm.didMount();
}

beforeEach(() => {
  // `performance` is faked along with the timers because `CalmRefresh` measures its second with
  // `performance.now()`. Left real, the clock wouldn't move with `pass`.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  signInApp({ uid: 'ann', token: 't', spaceId: 'old' });
});

afterEach(() => {
  // The last test mounts nothing, so `vm` is unset when it runs alone.
  vm?.didUnMount();
  vi.useRealTimers();
  resetApp();
});

it('keeps nothing of the space before: not its search, its filter, or the bots asked for after a dialog', async () => {
  mount({
    spaceMembers: async (spaceId) => members(`${spaceId} member`),
    spaceBots: (spaceId, fresh) => after(fresh ? 500 : 0, [{ uid: `${spaceId} bot` }]),
  });
  await pass();
  vm.handleFilterChange('bots');
  vm.handleSearchChange('member');
  vm.handleContactClick('old bot', true);
  // Closing the bot's dialog asks for the bots again, and that fresh answer takes 500 ms. It is
  // still on its way when the space changes below.
  vm.closeDialog();

  applyImSpaceContext({ space_id: 'new', name: '' });
  expect(listed()).toBeUndefined();
  // Long enough for the late answer of the old space to arrive. It must not put 'old bot' into the
  // new list.
  await pass(1000);
  expect(listed()).toEqual(['new bot', 'new member']);
  expect(vm).toMatchObject({ keyword: '', results: undefined, filterMode: 'all' });
});

it('says why the members are missing, and searches what was typed once they have come', async () => {
  mount({ spaceMembers: vi.fn().mockRejectedValueOnce({ msg: 'Offline' }).mockResolvedValue(members('Bo', 'Cy')) });
  vm.handleSearchChange('bo');
  // Lets the typed search fall due while there are no members to search. The keyword must survive
  // until the retry.
  await pass(300);
  expect([listed(), vm.loader.failures]).toEqual([undefined, { spaceMembers: 'Offline' }]);

  await vm.loader.load();
  expect(vm.results?.contacts).toMatchObject([{ uid: 'Bo' }]);
  // Renaming Cy to 'Abo' moves it ahead of 'Bo' and makes it match 'bo', so the open search grows
  // from one hit to two without a new search.
  notifyCurrentImChannelInfoListeners({ channel: new Channel('Cy', 1), title: 'Abo', orgData: {} });
  expect([listed(), vm.results?.contacts.length]).toEqual([['Abo', 'Bo'], 2]);
});

it('lists colleagues by remarks and verified names, and finds them by the account’s, too', async () => {
  const verified = { uid: 'bo', name: 'Bo', role: 0, real_name: 'Rex Berg', realname_verified: 1 };
  vi.spyOn(SpaceService.shared, 'getRoster').mockResolvedValue([verified, ...members('Cy')]);
  const friends = [{ uid: 'Cy', remark: 'Captain' }];
  vi.spyOn(APIClient.shared, 'get').mockImplementation(async (path) => (path === 'friend/sync' ? friends : []));
  ZERuv.dataSource.commonDataSource = new CommonDataSource();
  vm = new ContactsListVM();
  vm.didMount();
  await pass();
  expect(listed()).toEqual(['Captain', 'Rex Berg']);
  // Neither 'bo' nor 'cy' occurs in the listed names 'Rex Berg' and 'Captain', so these hits must
  // come from the account's own data.
  expect(['bo', 'cy'].map((name) => vm.index?.search(name).contacts.length)).toEqual([1, 1]);
});

it('a refresh replaces all lists or none, and rests for a second only after a success', async () => {
  let round = 0;
  const myGroups = vi.fn(async () => []);
  mount({ spaceMembers: async () => members(`Round ${++round}`), myGroups });
  await pass();

  // This refresh uses up round 2, but its groups fail, so the members of round 2 must not show
  // either.
  myGroups.mockRejectedValueOnce(new Error('down'));
  await vm.loader.refresh();
  expect(listed()).toEqual(['Round 1']);
  // Two calls at once make one run, round 3. The call after them falls within the second of rest
  // and does nothing, so the next run, once 1000 ms have passed, is round 4 and not 5 or 6.
  await Promise.all([vm.loader.refresh(), vm.loader.refresh()]);
  await vm.loader.refresh();
  expect(listed()).toEqual(['Round 3']);
  await pass(1000);
  await vm.loader.refresh();
  expect(listed()).toEqual(['Round 4']);
});

it('a retry keeps what it brings, whatever else fails or is asked for meanwhile', async () => {
  const down = { msg: 'Down' };
  // Members arrive once and would fail if asked for again, yet 'Bo' must stay listed to the end.
  const spaceMembers = vi.fn().mockResolvedValueOnce(members('Bo')).mockRejectedValue(down);
  const myGroups = vi.fn(() => after(100, [{ group_no: 'crew', name: 'Crew' }])).mockRejectedValueOnce(down);
  const myBots = vi.fn().mockRejectedValueOnce(down).mockResolvedValue([]);
  mount({ spaceMembers, myGroups, myBots });
  await pass();

  void vm.loader.load();
  // The bots answer while the groups' retry still has 100 ms to go. So the bots' failure is gone,
  // and only the groups' old one is left until time passes.
  await vm.loader.refreshBots();
  expect(vm.loader.failures).toEqual({ myGroups: 'Down' });
  await pass(100);
  expect([listed(), vm.index?.roster.myGroups.length]).toEqual([['Bo'], 1]);
});

it('reports what the user opens, switches and finds, but no search that a load repeats', async () => {
  const track = vi.spyOn(Zoz.shared, 'track');
  vi.spyOn(ZERuv.endpoints, 'showConversation').mockImplementation(() => {});
  mount({ spaceMembers: async () => members('Bo') });
  await pass();

  // Opening and closing the same section must give one event, for the opening.
  for (const section of ['groups', 'groups'] as const) vm.toggleSection(section);
  // 'all' is already the chosen mode, so only the change to 'bots' is reported.
  for (const mode of ['all', 'bots'] as const) vm.handleFilterChange(mode);
  // A blank keyword reports nothing, 'cy' a search without a result and 'bo' one with a result.
  for (const keyword of [' ', 'cy', 'bo']) {
    vm.handleSearchChange(keyword);
    await pass(300);
  }
  // The keyword 'bo' is still set, so this load searches again, which must not add a third search
  // event.
  await vm.loader.load();
  vm.handleContactClick('Bo', false);
  vm.handleContactClick('scout', true);
  vm.openBotFather();
  vm.handleGroupClick({ group_no: 'crew', name: 'Crew' });
  vm.enterGroup(new Channel('crew', 2));

  expect(track.mock.calls).toEqual([
    ['contacts_group_expanded', { group_type: 'groups' }],
    ['contacts_filter_switched', { filter_type: 'bots' }],
    ['contacts_searched', { has_result: false }],
    ['contacts_searched', { has_result: true }],
    ['contact_opened', { object_id: 'Bo', contact_type: 'person', is_ai: false }],
    ['contact_opened', { object_id: 'scout', contact_type: 'bot', is_ai: true, bot_type: 'custom' }],
    ['contact_opened', { object_id: 'botfather', contact_type: 'bot', is_ai: true, bot_type: 'system' }],
    ['group_card_opened', { object_id: 'crew' }],
    ['channel_opened', { object_id: 'crew', channel_type: 'group' }],
  ]);
  expect(ZERuv.shared.pendingBotfatherOpenEntry).toBe('contact_banner');
});

it('asks for each bot once, then again six at a time, and not for one that has gone', async () => {
  const fetchInfo = vi.fn((_channel: Channel) => after(10, undefined));
  const presence = new BotPresence(fetchInfo);
  const bots = Array.from({ length: 10 }, (_, number) => `bot${number}`);
  // The eleventh uid is 'bot0' behind a space prefix. Once stripped it is already tracked, so ten
  // requests go out, not eleven.
  presence.track([...bots, `s${'a'.repeat(32)}_bot0`]);
  expect(fetchInfo).toHaveBeenCalledTimes(10);

  fetchInfo.mockClear();
  void presence.refresh();
  expect(fetchInfo).toHaveBeenCalledTimes(6);
  // Six requests are running and bot6 to bot9 still wait. Forgetting the last two now means that
  // the workers skip them when their turn comes.
  presence.keepOnly(bots.slice(0, 8));
  // Two rounds of 10 ms: the first six answers, then those for bot6 and bot7.
  await pass(20);
  expect(fetchInfo.mock.calls.map(([{ channelID }]) => channelID)).toEqual(bots.slice(0, 8));
});
