/*
 * Narrows the picker's candidates by tab with `scopeByTab` and by search text with
 * `filterByKeyword`. 'followed' and 'recent' match items to sidebar records through `followKeyOf`,
 * so an item that the sidebar doesn't list drops out. Apart from 'recent', which sorts, the
 * incoming order is kept.
 */
import type { ForwardItem } from '@/im/services/overlayHost';
import { followKeyOf, type SidebarItem } from '@/im/sidebar/sidebarRecords';
import { CHANNEL_TYPE_GROUP } from '@/imClient/channelIds';
import { isPersonTarget } from './forwardItems';

export const FORWARD_TABS = ['followed', 'recent', 'group', 'direct'] as const;
export type ForwardTab = (typeof FORWARD_TABS)[number];

/** What the sidebar lists under its two tabs. */
interface Memberships {
  follow: readonly SidebarItem[];
  recent: readonly SidebarItem[];
}

export function scopeByTab(items: readonly ForwardItem[], tab: ForwardTab, sidebar: Memberships): ForwardItem[] {
  if (tab === 'recent') return recentItems(items, sidebar.recent);
  // Both remaining tabs share one comparison: 'direct' keeps the persons, 'group' keeps whatever
  // is not a person, threads included.
  if (tab !== 'followed') return items.filter((item) => isPersonTarget(item) === (tab === 'direct'));
  const followed = new Set(sidebar.follow.filter(({ is_followed }) => is_followed).map(followKeyOf));
  return items.filter((item) => followed.has(followKeyOf(item)));
}

/** Pinned ones first, and within each part the newest. */
function recentItems(items: readonly ForwardItem[], recent: readonly SidebarItem[]): ForwardItem[] {
  const entries = new Map(recent.map((entry) => [followKeyOf(entry), entry]));
  return items
    .flatMap((item) => {
      const entry = entries.get(followKeyOf(item));
      // The empty array makes `flatMap` drop the item. A pin from either source counts, and an
      // entry without a timestamp sorts as 0, behind the dated ones of its part.
      return entry ? { item, pin: item.isPinned || entry.is_pinned ? 1 : 0, time: entry.timestamp ?? 0 } : [];
    })
    .sort((a, b) => b.pin - a.pin || b.time - a.time)
    .map(({ item }) => item);
}

/** A thread that matches brings its group along. */
export function filterByKeyword(items: readonly ForwardItem[], keyword: string): readonly ForwardItem[] {
  const wanted = keyword.trim().toLowerCase();
  if (!wanted) return items;
  const isFound = ({ displayName, names = [] }: ForwardItem) =>
    [displayName, ...names].some((name) => name.toLowerCase().includes(wanted));
  const matches = new Set(items.filter(isFound));
  // If a thread under group "g1" matches, "g1" lands here and keeps that group even though its own
  // name doesn't match.
  const parents = new Set([...matches].map(({ parentChannelID }) => parentChannelID));
  return items.filter(
    (item) => matches.has(item) || (item.channelType === CHANNEL_TYPE_GROUP && parents.has(item.channelID)),
  );
}
