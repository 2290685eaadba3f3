// @vitest-environment node
import { afterEach, expect, test, vi } from 'vitest';
import { resetApp } from '@/framework/testing/testApp';
import { ConversationWrap } from '@/im/model/conversationWrap';
import { categoryToFileUnder } from '@/im/sidebar/shownCategories';
import type { SidebarItem } from '@/im/sidebar/sidebarRecords';
import { setImChannelInfoCache } from '@/imClient/cache/channelInfo';
import { type Reminder, ReminderType } from '@/imClient/records';
import { group, infoOf, startFakeSession, thread } from '../testing/fakeSession';
import { categoryOrderAfterDrag, followOrderAfterDrag } from './dragOrder';
import { Folding } from './Folding';
import { buildSections, conversationsIn } from './sections';

afterEach(() => {
  resetApp();
  vi.useRealTimers();
});

/**
 * Two of the four get a section, 'work' and 'play'. The default one doesn't show, and one without
 * an id can't be filed under or named in an order.
 */
const categories = [
  { category_id: 'default', name: 'Default', is_default: true },
  { category_id: 'work', name: 'Work' },
  { category_id: null, name: 'Broken' },
  { category_id: 'play', name: 'Play' },
];

/**
 * An id with '____' makes a thread of type 5, as in 'g____old', and any other a group of type 2.
 * `fields` is spread last and may replace what the id has given.
 */
function item(id: string, category_id: string | null, fields: Partial<SidebarItem> = {}): SidebarItem {
  const type = id.includes('____') ? 5 : 2;
  return { target_type: type, target_id: id, channel_id: id, channel_type: type, category_id, ...fields };
}

/**
 * The threads of 'g' are told apart by time: 3 for new, 2 for archived, 1 for old, and they are
 * expected newest first. 'g____new' has no category and stands under its group all the same, while
 * 'g____apart' is filed under another category than 'g' and so gets a row of its own there.
 */
const items = [
  item('unplaced', 'work'),
  item('g____old', 'work', { timestamp: 1, unread: 2 }),
  item('g____new', null, { timestamp: 3 }),
  item('g____archived', 'work', { timestamp: 2, status: 2, unread: 50 }),
  item('g', 'work', { follow_sort: 1, unread: 9 }),
  item('g____apart', 'play'),
  item('other____archived', 'play', { status: 2 }),
  item('unfiled', 'default', { unread: 100 }),
];

/**
 * Each call without `folding` makes another one. A test that folds something, or compares records
 * between calls, has to pass the same one every time.
 */
const sectionsOf = (listed: readonly ConversationWrap[], folding = new Folding()) =>
  buildSections(categories, items, listed, folding);

test('threads stand under their group, and what is archived or unfiled shows nowhere', () => {
  const { im } = startFakeSession();
  const mention = { reminderType: ReminderType.mentionMe, done: false, messageSeq: 1 } as Reminder;
  // Answers with the mention whichever channel is asked about, so its absence below can't come
  // from a lack of reminders.
  vi.spyOn(im.reminderManager, 'remindersOf').mockReturnValue([mention]);
  const shown = sectionsOf([]).map(conversationsIn);
  // None of them has a conversation in which a mention could be seen.
  expect(shown.flat().filter(({ isMentionMe }) => isMentionMe)).toEqual([]);
  expect(shown.map((rows) => rows.map(({ channel }) => channel.channelID))).toEqual([
    ['g', 'g____new', 'g____old', 'unplaced'],
    ['g____apart'],
  ]);
});

test('the sum is that of the rows, once it is known that they are not muted', () => {
  const { im, conversation } = startFakeSession();
  const listed = [new ConversationWrap(conversation(group('g'), { unread: 1 }))];
  const sum = () => sectionsOf(listed).reduce((total, { unread }) => total + unread, 0);
  for (const channel of [thread('g____old'), thread('g____archived'), group('unfiled')]) {
    setImChannelInfoCache(im, infoOf(channel));
  }
  // The 2 unread of 'g____old' are left out although its own info is known, because that of its
  // group is still missing.
  expect(sum()).toBe(0);
  setImChannelInfoCache(im, infoOf(group('g')));
  // 1 from the conversation of 'g', which goes before the 9 of its followed item, plus 2 from
  // 'g____old'. The 50 of the archived thread and the 100 of the unfiled group belong to no row.
  expect(sum()).toBe(3);
  setImChannelInfoCache(im, infoOf(group('g'), { mute: true }));
  // Muting the group silences its thread too: 3 falls to 0, not to 2.
  expect(sum()).toBe(0);
});

test('what is drawn anew is what has changed, also for rows that are folded away', () => {
  const { im, conversation } = startFakeSession();
  // The info of 'g____old' is left out on purpose of the later step: its 2 unread stay uncounted
  // until that info arrives.
  for (const channel of ['g', 'unplaced'].map(group)) setImChannelInfoCache(im, infoOf(channel));
  const folding = new Folding();
  const listed = [group('g'), group('unplaced'), thread('g____new')].map(
    (channel) => new ConversationWrap(conversation(channel)),
  );
  let drawn = sectionsOf(listed, folding);
  /** The names of the sections and rows that are other records than before. */
  function changed(): string[] {
    // Collected before `drawn` is replaced, and compared by identity. Each call thus tells what
    // has changed since the previous call, not since the beginning.
    const before = new Set<object>(drawn.flatMap((section) => [section, ...section.entries]));
    drawn = sectionsOf(listed, folding);
    return drawn.flatMap((section) => [
      ...(before.has(section) ? [] : [section.name]),
      ...section.entries.flatMap((entry) => (before.has(entry) ? [] : [entry.conversation.channel.channelID])),
    ]);
  }
  // The earlier result isn't passed in, yet equal input has to give back the very same section and
  // row objects.
  expect(changed()).toEqual([]);
  listed[1] = new ConversationWrap(conversation(group('unplaced'), { unread: 1 }));
  // A changed row renews its section as well, while 'g' beside it and the whole of 'Play' keep
  // their records.
  expect(changed()).toEqual(['Work', 'unplaced']);
  folding.toggleThreads('g');
  expect(changed()).toEqual(['Work', 'g']);
  // Two unread messages count once it is known that their thread isn't muted.
  setImChannelInfoCache(im, infoOf(thread('g____old')));
  // The threads of 'g' have been folded since the toggle above, so it is the group's own row that
  // has to change for them.
  expect(changed()).toEqual(['Work', 'g']);
  folding.toggleCategory('play');
  // Folding a category renews the section alone; its row 'g____apart' stays the same record.
  expect(changed()).toEqual(['Play']);
});

test('a new order also names what doesn’t show', () => {
  startFakeSession();
  // The first section is 'Work', whose draggable entries are 'g' and then 'unplaced'.
  const entries = sectionsOf([])[0]?.entries ?? [];
  const order = followOrderAfterDrag(entries, '2::g', '2::unplaced')?.map(({ target_id }) => target_id);
  // 'g' moves from place 0 to 1, and its threads move with it. The archived one is named between
  // new and old, at its time of 2, although it has no row.
  expect(order).toEqual(['unplaced', 'g', 'g____new', 'g____archived', 'g____old']);
  expect(followOrderAfterDrag(entries, '2::g', '2::g')).toBeUndefined();
  // The shown order work, play becomes play, work; the hidden default category is appended, and
  // the one with a null id is left out.
  expect(categoryOrderAfterDrag(categories, 'play', 'work')).toEqual(['play', 'work', 'default']);
  // The first category that shows is chosen, and the default one only when it is all there is.
  expect([categoryToFileUnder(categories), categoryToFileUnder(categories.slice(0, 1))]).toEqual(['work', 'default']);
});
