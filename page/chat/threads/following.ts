import { bus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { t } from '@/framework/text/i18n';
import { categoryToFileUnder, shownCategories } from '@/im/sidebar/shownCategories';
import type { SidebarCategory } from '@/im/sidebar/sidebarRecords';
import { CategoryService, FollowService } from '@/im/sidebar/sidebarServices';
import { threadChannel } from '@/im/threads/archiveState';
import type { ListedThread, ThreadListVM } from './ThreadListVM';

/** The star of a row. A click while one is under way is ignored: following takes several requests, which it would overtake. */
export async function toggleFollow(list: ThreadListVM, thread: ListedThread): Promise<void> {
  const { short_id, channel_id, is_followed } = thread;
  if (list.isChanging(short_id, 'is_followed')) return;
  let isShown = true;
  const request = async () => {
    if (is_followed) await FollowService.unfollowThread(channel_id);
    else isShown = await follow(thread);
  };
  const complain = beginDeed(is_followed ? 'base.threadList.unfollowFailed' : 'base.threadList.followFailed', short_id);
  try {
    await list.change(short_id, { is_followed: !is_followed }, request);
  } catch (error) {
    return complain(error);
  }
  if (!isShown) {
    list.update(short_id, { is_followed });
    bus.emit('vz:first-category-wanted', threadChannel(channel_id));
    return;
  }
  toast.success(t(is_followed ? 'base.threadList.unfollowed' : 'base.threadList.followed'));
  bus.emit('sidebar-reload');
}

/** Answers false, and follows nothing, without a category in which it would show. */
async function follow({ group_no, channel_id }: ListedThread): Promise<boolean> {
  const spaceId = ZERuv.shared.currentSpaceId;
  if (spaceId) {
    const categories = await CategoryService.list(spaceId).then(
      (list) => list ?? [],
      (error) => console.warn('[ThreadPanel] no categories for the parent group', error),
    );
    if (categories && shownCategories(categories).length === 0) return false;
    await ensureParentGroupInFollowSet(group_no, categories ?? []);
  }
  await FollowService.followThread({ thread_channel_id: channel_id });
  return true;
}

/** A followed thread shows under its group, so the group has to be followed and filed. Never rejects. */
async function ensureParentGroupInFollowSet(groupNo: string, categories: SidebarCategory[]): Promise<void> {
  await FollowService.refollowChannel({ group_no: groupNo }).catch((error: unknown) =>
    console.warn('[ThreadPanel] refollowChannel failed for parent group', error),
  );
  try {
    const categoryId = categoryToMoveTo(categories, groupNo);
    if (categoryId) await CategoryService.moveGroupToCategory(groupNo, { category_id: categoryId });
  } catch (error) {
    console.warn('[ThreadPanel] ensureParentGroupInFollowSet category failed', error);
  }
}

/** Nothing when the group shows already, or is where it would be put. */
export function categoryToMoveTo(categories: SidebarCategory[], groupNo: string): string | undefined {
  const holdsGroup = ({ groups }: SidebarCategory) => groups?.some((group) => group.group_no === groupNo);
  if (shownCategories(categories).some(holdsGroup)) return undefined;
  const target = categoryToFileUnder(categories);
  return categories.some((category) => category.category_id === target && holdsGroup(category)) ? undefined : target;
}
