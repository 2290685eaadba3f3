/*
 * Checks the rules behind the forward picker as plain function calls, without drawing anything:
 * nesting, merging, filtering and scoping of items, the split of members into humans and bots, the
 * review of recipients, and the text of the message. Small builders make items and members, so a
 * test spells out just the fields that its rule looks at. The expectations are mostly lists of ids
 * in order, so the order of a result is checked along with its content.
 */
import { expect, test } from 'vitest';
import type { ForwardItem } from '@/im/services/overlayHost';
import type { SidebarItem } from '@/im/sidebar/sidebarRecords';
import { listEntryToChannelInfo } from '@/im/sources/sourceRecords';
import { Channel } from '@/imClient/records';
import { buildForwardMessageText } from './document/forwardLink';
import { filterByKeyword, scopeByTab } from './filter';
import { mergeForwardSources, nestThreads, toForwardItem } from './forwardItems';
import { partitionForwardSubscribers } from './grant/partitionMembers';
import { reviewRecipients } from './grant/reviewRecipients';

/**
 * The id doubles as the display name, so a keyword can be matched against it.
 */
const item = (channelID: string, channelType: number, fields?: Partial<ForwardItem>): ForwardItem => ({
  channelID,
  channelType,
  displayName: channelID,
  ...fields,
});
const thread = (id: string, parentChannelID?: string) => item(id, 5, { parentChannelID, isThread: true });
/**
 * Without `robot` the record leaves open what the member is. The upper-case name shows in an
 * expectation whether a name came from the member, as 'QUIET' does.
 */
const member = (uid: string, robot?: number) => ({ uid, name: uid.toUpperCase(), orgData: { robot } });
const ids = (items: readonly ForwardItem[]) => items.map(({ channelID }) => channelID);

// 'orphan' names no parent and 'stray' names a group that is not in the list, so both go behind
// the groups although they were given first.
test('threads follow their group, and a match brings its group but not its siblings', () => {
  const threads = [thread('orphan'), thread('stray', 'gone'), thread('Press', 'launch'), thread('notes', 'launch')];
  const nested = nestThreads([...threads, item('launch', 2), item('design', 2)]);
  expect(ids(nested)).toEqual(['launch', 'Press', 'notes', 'design', 'stray', 'orphan']);
  expect(ids(filterByKeyword(nested, ' pRESS '))).toEqual(['launch', 'Press']);
  // The second source has a person under the id of a listed group. The group's entry stays as it
  // was, and no second 'design' is added.
  expect(mergeForwardSources(nested, [item('design', 1, { displayName: 'A person' })])).toEqual(nested);
  const named = [{ ...thread('notes'), displayName: 'Notes' }];
  // The later record brings a better name but no parent. The merge takes the name and keeps the
  // parent that was already known.
  expect(mergeForwardSources(nested, named)[2]).toEqual({ ...thread('notes', 'launch'), displayName: 'Notes' });
});

test('somebody is listed by their verified name, and found by the account’s, too', () => {
  const person = new Channel('omar', 1);
  const record = { name: 'reed.o', real_name: 'Omar Reed', realname_verified: 1 };
  const omar = toForwardItem(person, listEntryToChannelInfo(record, person));
  expect([omar.displayName, filterByKeyword([omar], 'REED.O')]).toEqual(['Omar Reed', [omar]]);
});

test('the sidebar decides who is followed or recent, and either kind of pin comes before any time', () => {
  const entry = (target_id: string, fields: Partial<SidebarItem>) =>
    ({ target_id, target_type: 2, ...fields }) as SidebarItem;
  // A group and a person share the id 'new'. The sidebar entries are of type 2, so only one 'new'
  // may come back under the recent tab.
  const items = [item('old', 2), item('new', 2), item('top', 2, { isPinned: true }), item('pin', 2), item('new', 1)];
  const sidebar = {
    follow: [entry('old', { is_followed: true }), entry('new', { is_followed: false })],
    recent: [
      entry('old', { timestamp: 8 }),
      entry('new', { timestamp: 9 }),
      entry('top', {}),
      entry('pin', { timestamp: 1, is_pinned: true }),
    ],
  };
  expect(ids(scopeByTab(items, 'followed', sidebar))).toEqual(['old']);
  // 'top' is pinned by its item and 'pin' by its sidebar entry. Both precede 'new' with time 9 and
  // 'old' with time 8, although 'pin' has time 1 and 'top' has none.
  expect(ids(scopeByTab(items, 'recent', sidebar))).toEqual(['pin', 'top', 'new', 'old']);
});

// An explicit 0 beats a missing flag (a), a 1 beats a 0 (b), and the set of known bots beats a 0
// (c). The member with an empty uid falls out of all three lists.
test('of several records of one member the most certain counts', () => {
  const members = [
    member('a'),
    member('b', 1),
    member('a', 0),
    member('b', 0),
    member('c', 0),
    member('d'),
    member(''),
  ];
  expect(partitionForwardSubscribers(members, new Set(['c']))).toMatchObject({
    humans: [{ uid: 'a' }],
    bots: [{ uid: 'b' }, { uid: 'c' }],
    unknown: [{ uid: 'd' }],
  });
});

test('the review puts each bot in one group, and only a person chosen directly brings bots along', () => {
  // The review must reduce this id to 'ann', the uid that the roster and the identities use.
  const prefixed = `s${'a'.repeat(32)}_ann`;
  const facts = {
    targets: [
      { item: item('team', 2), members: [member('bo', 0), member('solo', 0), member('quiet'), member('a1', 0)] },
      { item: item(prefixed, 1, { displayName: 'Ann' }), members: [] },
      { item: item('solo', 1), members: [] },
    ],
    roster: [
      { uid: 'a1', creator_uid: 'ann' },
      { uid: 'a2', creator_uid: 'ann', name: 'Second' },
      { uid: 'b1', creator_uid: 'bo' },
      { uid: 'solo' },
    ],
    identities: new Map([
      ['ann', { kind: 'user' as const }],
      ['quiet', { kind: 'bot' as const }],
    ]),
  };
  // 'solo' is also a member of the team, yet is listed only as chosen directly, and 'a1' only
  // under its owner Ann. 'bo' came in through the team, so the bot 'b1' stays out.
  const review = reviewRecipients(facts);
  expect([...review.people.keys()]).toEqual(['ann', 'bo']);
  expect(review.botGroups.map(({ key, bots }) => [key, ...bots.map(({ name }) => name)])).toEqual([
    ['direct:solo', 'solo'],
    ['group:team', 'QUIET'],
    ['ann', 'A1', 'Second'],
  ]);
  expect(review.principalsByTarget.map(({ uids }) => uids.join())).toEqual(['bo,solo,quiet,a1', 'ann,a1,a2', 'solo']);

  // The member record of 'quiet' has no flag, so without an identity nothing tells what it is, and
  // the review refuses to guess.
  facts.identities.delete('quiet');
  expect(() => reviewRecipients(facts)).toThrow();
});

test('neither title nor address can break out of the Markdown link', () => {
  expect(buildForwardMessageText('Notes 2.0\r\n(final)', 'https://d.test/a?b=1')).toBe(
    '**Notes 2\\.0 \\(final\\)**\n[https://d.test/a?b=1](<https://d.test/a?b=1>)',
  );
  // The bracket is escaped in the label, and the `>` is encoded in the address, where it would
  // otherwise end the `<…>` early.
  expect(buildForwardMessageText('A', 'x](evil)\n>')).toBe('**A**\n[x\\](evil)>](<x](evil)%3E>)');
});
