// @vitest-environment node
import { afterEach, expect, it, vi } from 'vitest';
import { applyImSpaceContext } from '@/chat/store/spaceContext';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import type { SpaceMemberRecord } from '@/im/spaces/spaceRecords';
import { ContactsListVM } from './ContactsListVM';

afterEach(() => resetApp());

const roster = (...names: string[]): SpaceMemberRecord[] => names.map((name) => ({ uid: name, name, role: 0 }));

it('lists the others by name, never those of the space before, and keeps them when a refresh fails', async () => {
  signInApp({ uid: 'Ann', token: 't', spaceId: 'old' });
  // Keeps the first read open, so that the test can answer it after the space has changed.
  let answerOld = (_members: SpaceMemberRecord[]) => {};
  const getRoster = vi
    .fn<() => Promise<SpaceMemberRecord[]>>()
    .mockReturnValueOnce(new Promise((resolve) => (answerOld = resolve)))
    .mockResolvedValueOnce(roster('张三', 'bo', 'Ann', '陈晨', 'Cy'))
    .mockRejectedValueOnce(new Error('offline'));
  const vm = new ContactsListVM({ getRoster });
  vm.didMount();

  applyImSpaceContext({ space_id: 'new', name: '' });
  await vi.waitUntil(() => vm.members, { interval: 1 });
  // The late answer for the old space arrives when the new members are in place, and has to be
  // dropped.
  answerOld(roster('Stranger'));
  // Starts the third read, the one that is rejected.
  ZERuv.mittBus.emit('vz:nav-menu-activated', { menuId: 'contacts' });
  await vi.waitUntil(() => vm.failure !== undefined, { interval: 1 });

  // The user, Ann, is left out. By reading, chen comes before zhang, and "bo" precedes "Cy"
  // although plain code unit order would put the capital first.
  expect(vm.members?.map(({ name }) => name)).toEqual(['陈晨', '张三', 'bo', 'Cy']);
});
