// @vitest-environment node
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { group, infoOf, person, startFakeSession } from '@/chat/testing/fakeSession';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import { memberName, namesOf, personName } from '@/im/channels/channelName';
import { buildMentionDropdownItems } from '@/im/message/mentionPicker';
import { GroupRole } from '@/im/model/roles';
import { ChannelDataSource } from '@/im/sources/channelDataSource';
import { setImChannelInfoCache } from '@/imClient/cache/channelInfo';
import {
  clearImChannelSubscribersLocallyRemoved,
  getImChannelSubscribers,
  setImChannelSubscribersCache,
} from '@/imClient/cache/subscribers';
import { CHANNEL_TYPE_THREAD } from '@/imClient/channelIds';
import type { Subscriber } from '@/imClient/records';
import { matchesSender } from '@/search/service/senders';
import { addChannelSubscribers, removeChannelSettingSubscribers } from '../operations/memberChanges';
import { MemberRemovalVM } from './MemberRemovalVM';
import { isBotMember } from './memberFacts';
import { createChannelSettingMemberSearch } from './memberSearch';
import { SubscriberListVM } from './SubscriberListVM';

// Puts the app and the clock back after each test, since the tests share one module state and
// `mount` needs fake timers.
afterEach(() => {
  resetApp();
  vi.useRealTimers();
});

const crew = group('crew');
const uidsOf = (members: Subscriber[]) => members.map(({ uid }) => uid);
/**
 * The name ends in the same number as the uid, so a keyword such as "Member 1" picks m1, m10, m11
 * and so on.
 */
const member = (number: number): Subscriber => ({ uid: `m${number}`, name: `Member ${number}`, role: 0, status: 1 });

/** A group of that size. Its listing and its sync answer `stored`, whatever was added or removed. */
function start(size: number, record = member) {
  const { im, settle } = startFakeSession();
  // Numbers start at 1, so m1 stands at index 0. The tests that cut members out of `stored` have
  // to count with this.
  const stored = Array.from({ length: size }, (_, index) => record(index + 1));
  const source = new ChannelDataSource();
  ZERuv.dataSource.channelDataSource = source;
  // The cache gets a copy. A test can then change `stored`, which is the service's side, without
  // touching what the client holds.
  setImChannelSubscribersCache(im, crew, [...stored]);
  im.config.provider.channelInfoCallback = async () => undefined;
  // Reads `stored` at the time of the call, so a sync after a splice brings the shorter list.
  im.config.provider.syncSubscribersCallback = async () => [...stored];
  // Stands in for the service's listing with pages of 50 that count from 1: page 2 is the slice
  // from 50 to 100. The keyword is looked for in the name with its case, and filtering comes
  // before paging.
  const listing = vi.spyOn(source, 'subscribers').mockImplementation(async (_, { page, keyword } = {}) => {
    const matches = stored.filter(({ name }) => name.includes(String(keyword)));
    return matches.slice((Number(page) - 1) * 50, Number(page) * 50);
  });
  onTestFinished(() => clearImChannelSubscribersLocallyRemoved(crew, uidsOf(stored)));

  async function mount<List extends SubscriberListVM>(list: List): Promise<List> {
    list.didMount();
    onTestFinished(() => list.didUnMount());
    // Moves the fake clock on and lets waiting promises run, so the first load has been answered
    // when the list is handed back.
    await vi.advanceTimersByTimeAsync(250);
    return list;
  }
  // The page numbers in the order of the requests, which shows both how far a list has loaded and
  // whether it asked again.
  const pagesAsked = () => listing.mock.calls.map(([, query]) => query?.page);
  return { im, source, stored, listing, mount, pagesAsked, settle };
}

test('a filtered list fills itself, and knows a bot by its member record alone', async () => {
  // Odd numbers become bots through `orgData.robot`; no person's information is put in the cache,
  // so the member record has to be enough.
  const { mount, pagesAsked } = start(200, (number) => ({ ...member(number), orgData: { robot: number % 2 } }));
  const list = await mount(new SubscriberListVM(crew, { filter: (one) => !isBotMember(one) }));
  // Page 1 leaves 25 members after the filter and page 2 another 25. With 50 to show, the list
  // stops asking.
  expect(pagesAsked()).toEqual([1, 2]);
  // The even numbers from m2 to m100.
  expect(uidsOf(list.subscribers)).toEqual(Array.from({ length: 50 }, (_, index) => `m${2 * index + 2}`));
});

const verified = { orgData: { realname_verified: 1, real_name: 'Anna Lee' } };

// The columns are the case, the fields laid over the member record, the `orgData` of the person's
// own information, and the expected names. The order of the names matters: the first is the one
// shown, the rest are for finding. The full case gives the order: the remark on the person, the
// remark in the group, the verified name, the person's title, and the name in the member record.
test.each([
  ['who has another name by now', {}, {}, ['Ann Berg', 'Ann Lee']],
  [
    'with all names that one can have',
    { remark: 'Skipper', ...verified },
    { remark: 'Annie' },
    [...['Annie', 'Skipper', 'Anna Lee', 'Ann Berg', 'Ann Lee']],
  ],
  ['with a verified name', verified, {}, ['Anna Lee', 'Ann Berg', 'Ann Lee']],
  ['of whom only the number is known', { uid: 'm2' }, {}, ['Ann Lee']],
])('a member %s reads the same in each place of the group, and each name finds them', (_, fields, orgData, names) => {
  const { im } = start(0);
  setImChannelInfoCache(im, infoOf(person('m1'), { title: 'Ann Berg', orgData }));
  // The title of m2 merely repeats the uid. It is not taken for a name, so the last case falls
  // back to the name in the member record.
  setImChannelInfoCache(im, infoOf(person('m2'), { title: 'm2' }));
  const ann = { ...member(1), name: 'Ann Lee', ...fields };
  setImChannelSubscribersCache(im, crew, [ann]);
  expect(namesOf(ann)).toEqual(names);
  const thread = { channelID: 'crew____t1', channelType: CHANNEL_TYPE_THREAD };
  // Three places have to agree: the member record, the group, and a thread whose id starts with
  // the id of the group. "A stranger" would show up if a lookup by uid found nobody.
  expect([memberName(ann), ...[crew, thread].map((chat) => personName(ann.uid, 'A stranger', chat))]).toEqual(
    Array(3).fill(names[0]),
  );
  // Three separate searches are asked for each name: the one in the settings, the mention picker
  // and the sender filter. A name that one of them did not know would fail here.
  const search = createChannelSettingMemberSearch([ann]);
  for (const name of names) {
    expect(search(name)).toEqual([ann]);
    expect(
      buildMentionDropdownItems({ query: name, members: [ann], externalResolver: () => ({ isExternal: false }) }),
    ).toHaveLength(1);
    expect(matchesSender(ann, name)).toBe(true);
  }
});

test('with a cap it stops by itself, and then goes on one page at a time', async () => {
  const { mount, pagesAsked, settle } = start(400);
  // Nothing passes the filter, so an empty list alone gives no reason to stop. The 400 members
  // fill eight pages, and the cap ends the loading after two, with `hasMore` still true.
  const list = await mount(new SubscriberListVM(crew, { filter: () => false, maxAutoPages: 2 }));
  expect([pagesAsked(), list.loading, list.hasMore]).toEqual([[1, 2], false, true]);
  list.loadMoreSubscribersIfNeed();
  await settle();
  expect(pagesAsked()).toEqual([1, 2, 3]);
});

test('members stay listed until the answer to the next words', async () => {
  const { mount, settle } = start(12);
  const list = await mount(new SubscriberListVM(crew));
  list.search('Member 2');
  // Checked before the answer has come: the old twelve are still there, so the list does not flash
  // empty between two searches.
  expect(list.subscribers).toHaveLength(12);
  await settle();
  expect(uidsOf(list.subscribers)).toEqual(['m2']);
});

test('local matches show at once and stay first until they leave; an older search’s answer is dropped', async () => {
  const { im, stored, mount, listing, settle } = start(12);
  // The local search answers m11 whatever the words are, which makes its share in the result easy
  // to tell from that of the service.
  const list = await mount(new SubscriberListVM(crew, { localSearch: () => [member(11)] }));
  let answerLate = (_: Subscriber[]) => {};
  // Holds back one answer, that of the next request. The promise stays open until `answerLate` is
  // called, which happens after the newer search has been answered.
  listing.mockReturnValueOnce(new Promise((resolve) => (answerLate = resolve)));
  list.search('Member 2');
  expect(uidsOf(list.subscribers)).toEqual(['m11']);
  list.search('Member 1');
  await settle();
  answerLate([member(2)]);
  await settle();
  // The service finds m1, m10, m11 and m12 for "Member 1". The local match m11 keeps its first
  // place and is not listed twice, and m2 from the late answer is missing.
  expect(uidsOf(list.subscribers)).toEqual(['m11', 'm1', 'm10', 'm12']);

  // Index 10 is m11, the local match. It goes from the list after the sync, although the local
  // search would still answer it.
  stored.splice(10, 1);
  await im.channelManager.syncSubscribers(crew);
  await settle();
  expect(uidsOf(list.subscribers)).toEqual(['m1', 'm10', 'm12']);
});

test('a service that lags brings back no removed member and hides no added one', async () => {
  const { im, source, stored, mount, pagesAsked, settle } = start(120);
  const list = await mount(new SubscriberListVM(crew));
  // Loads the second page, so that m60 is among the loaded members as well as m1.
  list.loadMoreSubscribersIfNeed();
  await removeChannelSettingSubscribers(crew, ['m1', 'm60']);
  await settle();
  // After the removal the two loaded pages are asked for again. `stored` still holds both members,
  // which is the lag meant here.
  expect(pagesAsked().slice(-2)).toEqual([1, 2]);
  // Of the 100 loaded members 98 remain, and of the 120 in the cache 118, though the service went
  // on sending the two removed ones.
  expect(list.subscribers).toHaveLength(98);
  expect(getImChannelSubscribers(im, crew)).toHaveLength(118);

  // The lag now goes the other way: the service's lists no longer hold m1 while it is being added
  // again.
  stored.shift();
  // The single lookup knows m1, without a status, and fails for any other uid.
  vi.spyOn(source, 'subscriber').mockImplementation(async (_, uid) => {
    if (uid === 'm1') return { ...member(1), status: undefined };
    throw new Error('Offline');
  });
  await addChannelSubscribers(crew, ['m1', 'm999']);
  // m1 is at the end of the cache although the lists lack it. The failed lookup of m999 neither
  // makes the adding fail nor leaves an entry.
  expect(uidsOf(getImChannelSubscribers(im, crew)).slice(-2)).toEqual(['m120', 'm1']);
});

test('a ticked member stays ticked while on a later page, and not once gone', async () => {
  const { im, stored, mount } = start(120);
  const onSelectionChange = vi.fn();
  const viewer = { viewerUid: 'ann', viewerRole: GroupRole.owner };
  const vm = new MemberRemovalVM({ ...viewer, channel: crew, initialSubscribers: [...stored], onSelectionChange });
  // Ticked before the first load. m80 and m81 belong to page 2, which is not loaded in this test.
  for (const number of [80, 3, 81]) vm.toggle(member(number));
  await mount(vm);
  // The first group holds the 50 members of page 1, so m80 is not on show and yet still ticked.
  expect([vm.groups[0]?.total, vm.isSelected(member(80))]).toEqual([50, true]);

  // Index 80 is m81. After the sync the selection is reported without it, in the order of ticking:
  // m80, then m3.
  stored.splice(80, 1);
  await im.channelManager.syncSubscribers(crew);
  expect(onSelectionChange).toHaveBeenLastCalledWith([member(80), member(3)]);

  // Of a very large group the cache holds one page.
  setImChannelInfoCache(im, infoOf(crew, { orgData: { group_type: 1 } }));
  // m80 is not among these ten. In a group of this type that does not prove that the member has
  // left, so the tick has to stay.
  setImChannelSubscribersCache(im, crew, stored.slice(0, 10));
  vm.refreshCurrentSearch();
  expect(vm.isSelected(member(80))).toBe(true);
});
