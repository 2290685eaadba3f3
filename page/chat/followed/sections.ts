// What the "Following" tab shows. Its badge is the sum of exactly these rows.
import type { ConversationWrap } from '@/im/model/conversationWrap';
import { isChannelMuted, parentGroupOf } from '@/im/model/quietChannels';
import { filterArchivedThreads, threadStatusesOf } from '@/im/sidebar/archivedThreads';
import { shownCategories } from '@/im/sidebar/shownCategories';
import { followKeyOf, type SidebarCategory, type SidebarItem, SidebarTargetType } from '@/im/sidebar/sidebarRecords';
import { Channel } from '@/imClient/records';
import { unreadSum } from '../sidebar/badges';
import { standInConversation } from '../sidebar/standInConversation';
import type { Folding } from './Folding';

/** The same record until something in it changes, so that nothing else is drawn again. So is a section. */
export interface FollowedEntry {
  conversation: ConversationWrap;
  /** A group's followed threads, newest first. */
  threads: readonly ConversationWrap[];
  /** The same with the archived ones, which keep a place in the order. */
  allThreads: readonly ConversationWrap[];
  /** Whether the threads are folded away, and what is unread in them then. */
  folded: boolean;
  hiddenUnread: number;
}

export interface Section {
  id: string;
  name: string;
  folded: boolean;
  unread: number;
  /** Only while it is folded, and so speaks for its rows. */
  isMentioned: boolean;
  entries: readonly FollowedEntry[];
}

const standIns = new WeakMap<SidebarItem, ConversationWrap>();
const lastRecords = new WeakMap<object, object>();

const placeOf = ({ follow_sort }: SidebarItem) => follow_sort ?? Number.MAX_SAFE_INTEGER;

export function buildSections(
  categories: readonly SidebarCategory[],
  items: readonly SidebarItem[],
  conversations: readonly ConversationWrap[],
  folding: Folding,
): Section[] {
  const shown = shownCategories(categories);
  const isShown = (item: SidebarItem) => shown.some(({ category_id }) => category_id === item.category_id);
  const ordered = new Map(items.toSorted((a, b) => placeOf(a) - placeOf(b)).map((item) => [followKeyOf(item), item]));
  const conversationOf = conversationFinder(items, conversations);
  const statuses = threadStatusesOf(items);

  /** A thread stands under its group, unless it was filed under another section that shows. */
  function groupAbove(item: SidebarItem): SidebarItem | undefined {
    if (item.target_type !== SidebarTargetType.THREAD) return undefined;
    const groupNo = item.parent_channel_id || parentGroupOf(conversationOf(item).channel)?.channelID || '';
    const group = ordered.get(followKeyOf({ target_type: SidebarTargetType.CHANNEL, target_id: groupNo }));
    return group?.category_id === item.category_id || !isShown(item) ? group : undefined;
  }

  const below = new Map<SidebarItem | undefined, SidebarItem[]>();
  for (const item of ordered.values()) {
    const group = groupAbove(item);
    const others = below.get(group);
    if (others) others.push(item);
    else below.set(group, [item]);
  }

  function entriesOf(item: SidebarItem): FollowedEntry[] {
    const allThreads = (below.get(item) ?? []).map(conversationOf).sort((a, b) => b.timestamp - a.timestamp);
    const threads = filterArchivedThreads(allThreads, statuses);
    const folded = threads.length > 0 && folding.areThreadsFolded(item.target_id);
    const hiddenUnread = folded ? unreadSum(threads) : 0;
    return filterArchivedThreads([conversationOf(item)], statuses).map((conversation) =>
      lastIfSame(conversation, { conversation, threads, allThreads, folded, hiddenUnread }),
    );
  }

  return shown.map((category) => {
    const { category_id: id, name } = category;
    const own = below.get(undefined)?.filter(({ category_id }) => category_id === id) ?? [];
    const entries = own.flatMap(entriesOf);
    const rows = conversationsIn({ entries });
    const folded = folding.isCategoryFolded(id);
    const isMentioned = folded && rows.some(({ channel, isMentionMe }) => isMentionMe && !isChannelMuted(channel));
    return lastIfSame(category, { id, name, folded, unread: unreadSum(rows), isMentioned, entries });
  });
}

/** The record that `owner` got last time, if this one says the same. */
function lastIfSame<Made extends object>(owner: object, made: Made): Made {
  const last = lastRecords.get(owner) as Made | undefined;
  const fields = Object.keys(made) as (keyof Made)[];
  if (last && fields.every((field) => isSame(made[field], last[field]))) return last;
  lastRecords.set(owner, made);
  return made;
}

function isSame(a: unknown, b: unknown): boolean {
  if (!Array.isArray(a) || !Array.isArray(b)) return a === b;
  return a.length === b.length && a.every((item, index) => item === b[index]);
}

export function conversationsIn({ entries }: Pick<Section, 'entries'>): ConversationWrap[] {
  return entries.flatMap(({ conversation, threads }) => [conversation, ...threads]);
}

/** An item without a conversation keeps its stand-in, so that its row isn't drawn again and again. */
function conversationFinder(items: readonly SidebarItem[], conversations: readonly ConversationWrap[]) {
  const ids = new Set(items.map(({ target_id }) => target_id));
  const followed = conversations.filter(({ channel }) => ids.has(channel.channelID));
  const byKey = new Map(followed.map((conversation) => [followKeyOf(conversation.channel), conversation]));

  return (item: SidebarItem): ConversationWrap => {
    const known = byKey.get(followKeyOf(item)) ?? standIns.get(item);
    if (known) return known;
    const counts = { unread: item.unread ?? 0, timestamp: item.timestamp ?? 0 };
    const standIn = standInConversation(new Channel(item.target_id, item.channel_type), counts);
    standIns.set(item, standIn);
    return standIn;
  };
}
