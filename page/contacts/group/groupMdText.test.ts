// @vitest-environment node
import { expect, test } from 'vitest';
import { normalizeGroupMdContent } from './groupMdText';

// Escaped breaks become real ones; a text with a real break stays whole; a `\r` without `\n` after
// it is no break.
test.each([
  ['a\\nb\\r\\nc', 'a\nb\nc'],
  ['a\nprintf("\\n")', 'a\nprintf("\\n")'],
  ['C:\\root', 'C:\\root'],
])('%j is shown as %j', (stored, shown) => {
  expect(normalizeGroupMdContent(stored)).toBe(shown);
});
