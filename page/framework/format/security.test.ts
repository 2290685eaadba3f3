// @vitest-environment node
import { expect, it } from 'vitest';
import { isHttpsUrl, isSafeUrl } from './security';

// The parsed scheme decides: parsing lowers its case and drops the blank and line break around
// `java`, while addresses without a scheme fail for want of a base.
it.each([
  ['HTTPS://example.com', true, true],
  ['http://example.com:8080/a?b=c', true, false],
  ['/files/a.png', false, false],
  ['//example.com', false, false],
  ['data:text/html,https://example.com', false, false],
  [' java\nscript:alert(1)', false, false],
  ['blob:https://example.com/1', false, false],
])('%j is safe: %s, https: %s', (address, safe, https) => {
  expect([isSafeUrl(address), isHttpsUrl(address)]).toEqual([safe, https]);
});
