/*
 * Checks how chats and members become the rows of the choice list, without drawing anything. One
 * list of chats and one sidebar directory serve all the listing cases, and `shown` turns the rows
 * into a short text, so that a single comparison covers order, nesting and filtering.
 */
import { describe, expect, it } from 'vitest';
import type { ChatCandidate } from '../../service/records';
import { type ChatTab, type ChoiceRow, listChats, listMembers } from './chatRows';

const chat = (chat_id: string, chat_type: ChatCandidate['chat_type'], parent_group_no?: string): ChatCandidate => ({
  chat_id,
  chat_type,
  name: chat_id.toUpperCase(),
  parent_group_no,
});

/**
 * `notes` stands before its group and `lost` names a group that isn't in the list, so nesting
 * can't lean on the order or on the parent being there.
 */
const chats = [
  chat('notes', 'thread', 'launch'),
  chat('bo', 'direct'),
  chat('launch', 'group'),
  chat('press', 'thread', 'launch'),
  chat('lost', 'thread', 'elsewhere'),
  chat('design', 'group'),
];
/**
 * The keys must equal what `chatKeyOf` makes of the chats above, or the `followed` and `recent`
 * tabs would stay empty.
 */
const directory = {
  chats,
  followed: new Set(['2::design', '5::press', '1::bo']),
  recent: new Map([
    ['5::notes', 1],
    ['1::bo', 3],
    ['2::launch', 2],
  ]),
};
/** A nested row has a ">" before it. */
const shown = (rows: ChoiceRow[]) =>
  rows.map(({ chat, isNested }) => `${isNested ? '>' : ''}${chat.chat_id}`).join(' ');

describe('listChats', () => {
  it.each<[ChatTab, string, string]>([
    ['group', '', 'launch >notes >press design lost'],
    // A thread brings its group along, and a group all its threads.
    ['group', ' Press ', 'launch >press'],
    ['group', 'lau', 'launch >notes >press'],
    ['group', 'lost', 'lost'],
    // The group of "press" isn't followed, so it stands alone.
    ['followed', '', 'design press bo'],
    ['recent', '', 'bo launch notes'],
    ['recent', 'o', 'bo notes'],
    ['direct', '', 'bo'],
  ])('%s, searched for "%s"', (tab, keyword, rows) => {
    expect(shown(listChats(directory, tab, keyword))).toBe(rows);
  });
});

it('sorts members by their role', () => {
  const members = ['ann', 'bo', 'chen', 'dana'].map((uid) => chat(uid, 'direct'));
  const roles = new Map([
    ['ann', 1],
    ['bo', 2],
    ['chen', 0],
  ]);
  // The keyword `n` drops `bo` from each tab, whatever the role. `dana` has no role at all and
  // lands under `normal`, next to `chen` with role 0.
  const tabs = (['all', 'managers', 'normal'] as const).map((tab) => shown(listMembers(members, roles, tab, 'n')));
  expect(tabs).toEqual(['ann chen dana', 'ann', 'chen dana']);
});
