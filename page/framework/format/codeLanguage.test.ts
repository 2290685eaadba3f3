// @vitest-environment node
import { expect, it } from 'vitest';
import { getLanguageFromExtension } from './codeLanguage';

it('names a language by its extension, in any case and whatever a sender has called the file', () => {
  // An unlisted extension returns in lower case; `constructor` would find an inherited member if
  // the table were a plain object.
  expect(['TSX', 'Go', 'constructor'].map(getLanguageFromExtension)).toEqual(['typescript', 'go', 'constructor']);
});
