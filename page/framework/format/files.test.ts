// @vitest-environment node
import { expect, it } from 'vitest';
import { getExtension } from './files';

// A dot counts only between other characters, so `.env` and `notes.` fall back to the field.
it.each([
  ['doc', 'report.PDF', 'pdf'],
  ['ENV', '.env', 'env'],
  ['', 'notes.', ''],
  ['', 'archive.tar.gz', 'gz'],
])('takes the extension of the field "%s" and the name "%s"', (extension, name, expected) => {
  expect(getExtension(extension, name)).toBe(expected);
});
