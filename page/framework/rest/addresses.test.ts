// @vitest-environment node
import { SHELL_ORIGIN } from '@shared/shellDocument';
import { expect, it } from 'vitest';
import { resolveApiURL } from './resolveApiUrl';
import { isHttpOrigin, resolveWebOrigin } from './webOrigin';

it("takes the origin of the built-in service address, or the page's own", () => {
  const desktop = (rawApiURL: string) => resolveApiURL({ isDesktop: true, isDev: false, rawApiURL });
  // Scheme, host and port are kept, while path, query and fragment give way to `/v1/`.
  expect(desktop('https://chat.example:8443/api?x#y')).toBe('https://chat.example:8443/v1/');
  expect(() => desktop('')).toThrow('required');
  // This parses as a URL whose scheme is `chat.example:`, so a parser alone would let it through.
  expect(() => desktop('chat.example:8443')).toThrow('not a valid full address');
  expect(resolveApiURL({ isDesktop: true, isDev: true, rawApiURL: '?' })).toBe('/api/v1/');
});

it.each([
  ['https://web.example', 'https://api.example/v1/', 'https://web.example'],
  [SHELL_ORIGIN, 'https://api.example/v1/', 'https://api.example'],
  ['null', '/api/v1/', ''],
])('the web origin of a page at %s with the service at %s is "%s"', (page, apiURL, expected) => {
  expect(resolveWebOrigin(page, apiURL)).toBe(expected);
  // The page's origin is kept exactly when it is an HTTP one, so the comparison yields true for
  // the first row and false for the others.
  expect(isHttpOrigin(page)).toBe(page === expected);
});
