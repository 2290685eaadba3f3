/*
 * Runs the emoji service against a mocked API and the page's real local storage, so what one
 * service caches the next one finds. The last cases check how picture addresses are resolved.
 */
import { existsSync } from 'node:fs';
import { expect, it, vi } from 'vitest';
import { ApiConfig } from '@/framework/rest/apiClient';
import { resolveManifestUrl } from './emojiManifest';
import { DefaultEmojiService, EMOJI_MANIFEST_CACHE_KEY } from './emojiService';

const start = (get = vi.fn()) => new DefaultEmojiService({ get, config: new ApiConfig() });

// 152 Unicode signs and 4 custom ones make 156. The last sign has position 151, hence its picture
// '0_151'.
it('has a picture for every built-in emoji, also when the cache is broken and the service is down', async () => {
  localStorage.setItem(EMOJI_MANIFEST_CACHE_KEY, '{broken');
  const service = start(vi.fn().mockRejectedValue(new Error('offline')));
  await expect(service.load()).rejects.toThrow('offline');
  expect(service.getAllEmoji().filter(({ image }) => existsSync(`page/public${image}`))).toHaveLength(156);
  expect(['[有品位]', '💋'].map((key) => service.getImage(key))).toEqual([
    '/emoji/custom_taste.png',
    '/emoji/0_151.png',
  ]);
});

// The blank key and the null are dropped. The second load brings the same signature, so the
// listener stays quiet. '[有品位]' is no longer a key, which makes '[a+b]' the first match, and the
// early `test` call shows that a pattern built before the load is replaced.
it('takes a manifest over, tells of it once and has it at the next start', async () => {
  const list = [{ key: '😀', url: 'https://cdn.test/a.png' }, { key: '[a+b]' }, { key: ' ' }, null];
  const service = start(vi.fn().mockResolvedValue({ version: 3, list }));
  const listener = vi.fn();
  service.onChange(listener);
  expect(service.emojiRegExp().test('[a+b]')).toBe(false);
  await service.load();
  await service.load();
  expect(listener).toHaveBeenCalledOnce();
  for (const current of [service, start()]) {
    expect(current.emojiRegExp().exec('a [有品位] [a+b]')?.[1]).toBe('[a+b]');
    expect(current.getAllEmoji().filter(({ key }) => key === '😀')).toMatchObject([
      { image: 'https://cdn.test/a.png' },
    ]);
  }
});

// The empty list is cached as well, but a start with no cached items falls back to the built-in
// ones.
it('drops the built-in custom emoji for an empty manifest, until the next start', async () => {
  const service = start(vi.fn().mockResolvedValue({ list: [] }));
  await service.load();
  expect([service, start()].map((current) => current.isCustomEmoji('[有品位]'))).toEqual([false, true]);
});

// In order: a full address stays, stored files move to the origin of the API or, for a relative
// API address, of the page, and the rest is joined to the API base with exactly one slash.
it.each([
  ['//cdn.test/a.png', 'https://api.test/v1/', '//cdn.test/a.png'],
  ['/file/preview/e/a.png', 'https://api.test/v1/', 'https://api.test/file/e/a.png'],
  ['file/preview/a.png', '/v1/', 'https://page.test/file/a.png'],
  ['/e/a.png', 'https://api.test/v1', 'https://api.test/v1/e/a.png'],
  ['javascript:alert(1)', '/v1/', '/v1/javascript:alert(1)'],
])('resolves %s against %s', (url, apiURL, resolved) => {
  expect(resolveManifestUrl(url, apiURL, 'https://page.test/chat')).toBe(resolved);
});
