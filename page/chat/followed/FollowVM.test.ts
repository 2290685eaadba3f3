/*
 * Runs `FollowVM` against a fake session and mocked services, and checks what it does around a
 * request: loading the categories again after a refusal, telling followed from shown, and filing a
 * conversation once its first category exists. The first and last tests start the VM, wait for its
 * loading to settle and stop it at the end; the table in between fills the two stores directly
 * instead.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import { ConversationWrap } from '@/im/model/conversationWrap';
import { CategoryService } from '@/im/sidebar/sidebarServices';
import { recentRowMenu } from '../list/rowMenu';
import { group, startFakeSession, thread } from '../testing/fakeSession';
import { FollowVM } from './FollowVM';

// `CategoryService` is shared by the tests, so a spy left in place would answer in the next one.
afterEach(() => {
  resetApp();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test.each([
  ['create', (vm: FollowVM) => vm.createCategory('Work', (send) => send()).catch(() => false)],
  ['update', (vm: FollowVM) => vm.renameCategory('old', 'Work')],
] as const)('after a refused "%s" the categories are those of the service', async (request, change) => {
  const { settle } = startFakeSession();
  const category = { sort: 0, groups: [], is_default: false };
  const list = vi.spyOn(CategoryService, 'list').mockResolvedValue([{ ...category, category_id: 'old', name: 'Old' }]);
  const vm = new FollowVM({ onChange() {}, onGroupCreated() {} });
  vm.start();
  await settle();

  // The service now answers differently from the first load, so 'Work' can show up below only if
  // the VM has asked again after the refusal.
  list.mockResolvedValue([{ ...category, category_id: 'new', name: 'Work' }]);
  vi.spyOn(CategoryService, request).mockRejectedValue(new Error('refused'));
  // `renameCategory` answers false by itself, whereas `createCategory` rejects and the table's
  // `catch` turns that into false.
  expect(await change(vm)).toBe(false);
  await settle();
  expect(vm.categories.data.map(({ name }) => name)).toEqual(['Work']);
  vm.stop();
});

const own = { category_id: 'own', name: 'Work' };
const fallback = { category_id: 'default', name: 'Default', is_default: true };

test.each([
  ['a group under a category that shows', group('g'), [own, fallback], 'own', 'Unfollow'],
  ['a group under the default one', group('g'), [own, fallback], 'default', 'Add to Follow'],
  ['a group without any category', group('g'), [], null, 'Add to Follow'],
  ['a thread under its group', thread('g____t'), [own], 'own', 'Unfollow'],
  ['a thread whose group shows nowhere', thread('g____t'), [], null, 'Add to Follow'],
])('what is followed but shows nowhere can be filed: %s', (_, channel, categories, category_id, offer) => {
  const { conversation } = startFakeSession();
  const vm = new FollowVM({ onChange() {}, onGroupCreated() {} });
  vm.categories.commit(categories);
  // Both are followed in each case, but only the group gets the category of the case. The thread
  // is filed nowhere, so it can show only by way of its group.
  const items = [group('g'), thread('g____t')].map(({ channelID, channelType }) => ({
    ...{ channel_id: channelID, channel_type: channelType, target_id: channelID, target_type: channelType },
    category_id: channelType === 2 ? category_id : null,
  }));
  vm.list.commit({ items, version: 1 });
  const titles = recentRowMenu(new ConversationWrap(conversation(channel)), vm, () => {}).map(({ title }) => title);
  expect(titles).toContain(offer);
});

test('a first category is asked for where nothing could be filed, and a change reaches the page’s other views', async () => {
  const { settle } = startFakeSession();
  const vm = new FollowVM({ onChange() {}, onGroupCreated() {} });
  vm.start();
  await settle();
  // Heard only because `start` has subscribed. The VM keeps the thread as a follow-up, which
  // `createCategory` runs with the new id.
  ZERuv.mittBus.emit('vz:first-category-wanted', thread('g____t'));
  const onChanged = vi.fn();
  ZERuv.mittBus.on('vz:follows-changed', onChanged);
  vi.spyOn(CategoryService, 'create').mockResolvedValue(own);
  const filed = vi.spyOn(CategoryService, 'moveGroupToCategory').mockResolvedValue(undefined);
  // Waits for the follow-up as well, so the calls can be checked right away. The thread 'g____t'
  // takes its group along, hence 'g' is what gets filed.
  await vm.createCategory('Work', (send) => send());
  expect(filed).toHaveBeenCalledWith('g', { category_id: 'own' });
  expect(onChanged).toHaveBeenCalled();
  vm.stop();
});
