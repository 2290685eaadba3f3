/*
 * Checks `matchesCookie` with a table of cookie changes, filters and expected results.
 */
import { expect, test } from 'vitest';
import { matchesCookie } from './cookies';

const cookie = { name: 'sid', domain: '.id.test', path: '/auth', secure: true };

// Each row changes the cookie above. The second row drops the leading dot, so the subdomain no
// longer matches; the fourth shows that `/authors` is not below `/auth`.
test.for([
  [{}, { address: 'https://login.id.test/auth/end' }, true],
  [{ domain: 'id.test' }, { address: 'https://login.id.test/auth' }, false],
  [{}, { address: 'https://evilid.test/auth' }, false],
  [{}, { address: 'https://id.test/authors' }, false],
  [{}, { address: 'http://id.test/auth' }, false],
  [{ domain: 'login.id.test' }, { domain: 'id.test' }, true],
  [{}, { domain: 'login.id.test' }, false],
] as const)('a cookie with %j and the filter %j: %s', ([fields, filter, matches]) => {
  expect(matchesCookie({ ...cookie, ...fields }, filter)).toBe(matches);
});
