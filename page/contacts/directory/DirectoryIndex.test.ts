// @vitest-environment node
import { expect, it } from 'vitest';
import { pickerRows } from '../picker/pickerIndex';
import { DirectoryIndex } from './DirectoryIndex';
import type { FilterMode } from './roster';

const member = (uid: string, name: string, robot = 0) => ({ uid, name, robot, role: 0 });

/**
 * 'both' is a member and a space bot, 'nameless' must fall back to its uid, and 'elsewhere' is
 * only among the user's own bots, which no filter lists.
 */
const index = new DirectoryIndex(
  {
    spaceMembers: [
      member('me', 'Zhang Me'),
      member('zhang', '張三'),
      member('emoji', '🎉'),
      member('loud', 'ALICE WANG'),
      member('alice', '**Alice** Wang'),
      member('seven', '7 Seas'),
      member('both', 'Both', 1),
      member('memberBot', 'Clerk', 1),
    ],
    spaceBots: [{ uid: 'both', name: 'Both' }, { uid: 'nameless' }],
    myBots: [{ uid: 'elsewhere', name: 'Zhang’s bot' }],
    myGroups: [{ group_no: 'g', name: '张家界' }],
  },
  'me',
);

// 'memberBot' is missing under 'bots', because that filter takes the space bots alone.
it.each<[FilterMode, string]>([
  ['all', 'A loud, alice, B both, C memberBot, N nameless, Z zhang, # emoji, seven'],
  ['bots', 'B both, N nameless'],
  ['humans', 'A loud, alice, Z zhang, # emoji, seven'],
])('lists "%s" by letter, without the user', (mode, listed) => {
  // A letter is printed only before the first row under it, so 'alice' follows 'loud' without one.
  const rows = index.rowsOf(mode).map(({ item, letter, showLetter }) => (showLetter ? `${letter} ` : '') + item.uid);
  expect(rows.join(', ')).toBe(listed);
});

// 'ngsa' lies across the two syllables of 'zhangsan', so the pinyin must be joined without a gap.
// 'alice wang' finds 'alice' only because the bold marks are taken out.
it.each([
  [' ZHANG ', ['zhang', 'g']],
  ['ngsa', ['zhang']],
  ['zs', []],
  ['alice wang', ['loud', 'alice']],
  ['nameless', ['nameless']],
])('finds by %j', (keyword, found) => {
  const { contacts, groups } = index.search(keyword);
  expect([...contacts.map(({ uid }) => uid), ...groups.map(({ group_no }) => group_no)]).toEqual(found);
});

it('in the picker "#" comes first, a letter keeps the given order, and every name finds somebody, but no pinyin', () => {
  const items = ['Zoe', '张三', 'Bo', '7 Seas', 'Zack'].map((name) => ({ id: name, name }));
  // The verified real name is shown and sorted, under A, yet 'yan' still finds the record.
  const known = { id: 'yan', name: 'Yan', orgData: { real_name: 'Ada', realname_verified: 1 } };
  const names = (text?: string) => pickerRows([...items, known], text).map(({ item }) => item.name);
  expect([names(), names('z '), names('yan')]).toEqual([
    ['7 Seas', 'Ada', 'Bo', 'Zoe', '张三', 'Zack'],
    ['Zoe', 'Zack'],
    ['Ada'],
  ]);
});
