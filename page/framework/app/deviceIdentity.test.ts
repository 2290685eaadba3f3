// @vitest-environment node
import { expect, it, vi } from 'vitest';
import { generateUUID, getBrandsFromUserAgent, getOSAndVersion } from './deviceIdentity';

// The Edge row also contains Chrome/140.0 and Safari/537.36, so it yields "Edge 141" only while
// the Edge rule is tried first.
it.each([
  ['(Windows NT 10.0; Win64) Chrome/140.0 Safari/537.36 Edg/141.0', 'Windows 10.0', 'Edge 141'],
  ['(Macintosh; Intel Mac OS X 10.15; rv:130.0) Firefox/130.0', 'MacOS 10.15', 'Firefox 130'],
  ['(iPhone; CPU iPhone OS 17_5_1 like Mac OS X) Version/17.5 Mobile Safari/604.1', 'iOS 17.5.1', 'Safari 17'],
  ['(Linux; Android 14) Chrome/140.0 Safari/537.36', 'Android 14', 'Chrome 140'],
  ['(X11; Linux x86_64)', 'Linux (version not available)', 'Unknown browser'],
])('%s is %s with %s', (userAgent, system, browser) => {
  expect([getOSAndVersion(userAgent), getBrandsFromUserAgent(userAgent)]).toEqual([system, browser]);
});

it('makes a version-4 UUID on a page without randomUUID', () => {
  // Replacing the whole object leaves `randomUUID` undefined. With every byte 0xff, only the
  // forced bits show: byte 6 becomes 0x4f and byte 8 becomes 0xbf.
  vi.stubGlobal('crypto', { getRandomValues: (bytes: Uint8Array) => bytes.fill(0xff) });
  expect(generateUUID()).toBe('ffffffff-ffff-4fff-bfff-ffffffffffff');
});
