// @vitest-environment node
import { afterEach, expect, test, vi } from 'vitest';
import { connectApp, resetApp } from '@/framework/testing/testApp';
import { groupToChannelInfo } from '../convert/channelInfos';
import { CategoryService } from './sidebarServices';

afterEach(() => resetApp());

test('an id stays in its segment', async () => {
  const fetch = vi.fn(async (_url: string) => Response.json({}));
  vi.stubGlobal('fetch', fetch);
  connectApp('http://service.test/v1/');
  // The slash is encoded, so `../x` stays one segment, `..%2Fx`. A bare `..` has nothing to encode
  // and is rejected before any request, which is why `fetch` has seen one call.
  await CategoryService.delete('A', '../x');
  await expect(CategoryService.delete('A', '..')).rejects.toThrow();
  expect(fetch.mock.calls.map(([url]) => url)).toEqual(['http://service.test/v1/spaces/A/categories/..%2Fx']);

  // A logo is built without throwing, so one odd group number can't break a whole list.
  const logos = ['a/b', '..'].map((group_no) => groupToChannelInfo({ group_no, name: '' }).logo);
  expect(logos).toEqual(['groups/a%2Fb/avatar', '']);
});
