import { afterEach, expect, test, vi } from 'vitest';
import { resetApp } from '@/framework/testing/testApp';
import { CategoryService } from '@/im/sidebar/sidebarServices';
import { startFakeSession } from '../testing/fakeSession';
import { FollowVM } from './FollowVM';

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

  list.mockResolvedValue([{ ...category, category_id: 'new', name: 'Work' }]);
  vi.spyOn(CategoryService, request).mockRejectedValue(new Error('refused'));
  expect(await change(vm)).toBe(false);
  await settle();
  expect(vm.categories.data.map(({ name }) => name)).toEqual(['Work']);
  vm.stop();
});
