// @vitest-environment node
import { afterEach, expect, it, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import type { CommonDataSource } from '@/framework/registry/slots';
import { resetApp } from '@/framework/testing/testApp';
import { BlacklistVM } from './BlacklistVM';

afterEach(() => resetApp());

it('lets somebody go whose block is lifted, also when no contacts sync brings anything', async () => {
  // The first request finds olive and each later one nobody, so her leaving the list takes a
  // second request.
  const blacklisted = vi
    .fn()
    .mockResolvedValueOnce([{ uid: 'olive', name: 'Olive' }])
    .mockResolvedValue([]);
  ZERuv.dataSource.commonDataSource = { blacklisted } as unknown as CommonDataSource;
  const vm = new BlacklistVM();
  vm.didMount();
  // Olive must be listed first; otherwise the final check could pass without the lifted block
  // having caused anything.
  await vi.waitUntil(() => vm.data?.length, { interval: 1 });

  ZERuv.dataSource.setBlacklisted('olive', false);
  await expect.poll(() => vm.data, { interval: 1 }).toEqual([]);
});
