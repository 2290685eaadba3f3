// @vitest-environment node
import { expect, test } from 'vitest';
import { formatDraftPreview } from './draftPreview';

test.each([
  ['ask @[u1:ops] and @[u2:a:b]', 'ask @ops and @a:b'],
  ['@[-1:x]@[-2:y]@[-3:z]', '@所有人@所有人@所有AI'],
  [String.raw`@[u1:ops] [log\_1](https://a.io/log_1) now`, '@ops log_1 now'],
  ['@\u2060[u1:ops] [a]\u2060(https://a.io/a)', '@[u1:ops] [a](https://a.io/a)'],
  ['@[ops] @[:ops] @[u1:] @[u1:open', '@[ops] @[:ops] @[u1:] @[u1:open'],
])('the draft %s reads %s', (draft, preview) => {
  expect(formatDraftPreview(draft)).toBe(preview);
});
