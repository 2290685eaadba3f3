// The orders that the service is sent after a drag. Both name more than the user sees.
import { shownCategories } from '@/im/sidebar/shownCategories';
import { followKeyOf, type SidebarCategory, type SidebarTarget } from '@/im/sidebar/sidebarRecords';
import { CHANNEL_TYPE_THREAD } from '@/imClient/channelIds';
import type { FollowedEntry } from './sections';

/** The dragged element takes the target's place. Nothing when one of them is unknown, or both are the same. */
function moved<Item>(list: readonly Item[], keyOf: (item: Item) => string, dragged: string, target: string) {
  const [from, to] = [dragged, target].map((key) => list.findIndex((item) => keyOf(item) === key));
  const item = list[from ?? -1];
  return item === undefined || to === undefined || to < 0 || from === to
    ? undefined
    : list.filter((other) => other !== item).toSpliced(to, 0, item);
}

/** The default category, which doesn't show, comes last. */
export function categoryOrderAfterDrag(categories: readonly SidebarCategory[], dragged: string, target: string) {
  const shown = shownCategories(categories).map(({ category_id }) => category_id);
  const hidden = categories.flatMap(({ category_id: id }) => (id && !shown.includes(id) ? [id] : []));
  return moved(shown, (id) => id, dragged, target)?.concat(hidden);
}

export const entryKeyOf = ({ conversation }: FollowedEntry) => followKeyOf(conversation.channel);

/** A thread is not dragged by itself. */
export const isDraggable = ({ conversation }: FollowedEntry) =>
  conversation.channel.channelType !== CHANNEL_TYPE_THREAD;

/** Each group is followed by its threads, the archived ones too. */
export function followOrderAfterDrag(
  entries: readonly FollowedEntry[],
  dragged: string,
  target: string,
): SidebarTarget[] | undefined {
  return moved(entries.filter(isDraggable), entryKeyOf, dragged, target)
    ?.flatMap(({ conversation, allThreads }) => [conversation, ...allThreads])
    .map(({ channel }) => ({ target_type: channel.channelType, target_id: channel.channelID }));
}
