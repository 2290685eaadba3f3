// @vitest-environment node
import { expect, it } from 'vitest';
import { readInviteCode } from './readInviteCode';

// An `invite` parameter beats the path, so /join/path?invite=query gives "query". An empty one
// falls back to the path, but /abc123 has no join or invite segment before it. Text without "://"
// or a leading "//" is taken as a bare code, so chat.test/?invite=abc fails on its punctuation.
it.each([
  ['  abc123 ', { code: 'abc123' }],
  ['https://chat.test/?lang=en&invite=ab_C-9', { code: 'ab_C-9' }],
  ['//chat.test/?invite=x1', { code: 'x1' }],
  ['https://chat.test/join/abc123', { code: 'abc123' }],
  ['https://chat.test/team/invite/abc123/?from=mail', { code: 'abc123' }],
  ['https://chat.test/join/path?invite=query', { code: 'query' }],
  [' ', { problem: 'required' }],
  ['https://', { problem: 'invalidInviteLink' }],
  ['https://chat.test/join/', { problem: 'missingInviteParam' }],
  ['https://chat.test/abc123?invite=', { problem: 'missingInviteParam' }],
  ['abc 123', { problem: 'invalidCode' }],
  ['chat.test/?invite=abc', { problem: 'invalidCode' }],
  ['https://chat.test/?invite=../my', { problem: 'invalidCode' }],
])('reads "%s"', (text, result) => {
  expect(readInviteCode(text)).toEqual(result);
});
