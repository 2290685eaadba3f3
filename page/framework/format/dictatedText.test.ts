/*
 * Checks where a dictated text lands for each target, with or without a range, and how a limit
 * shortens it.
 */
import { expect, it } from 'vitest';
import { type DictationTarget, type TextRange, withTranscription } from './dictatedText';

// The emoji takes two units. Limit 6 leaves two after `abcd`, so its first half is dropped and `N`
// remains.
it.each<[string, DictationTarget, TextRange | undefined, number | undefined, string]>([
  ['abcd', 'all', undefined, undefined, 'N😀W'],
  ['abcd', 'selection', { from: 1, to: 3 }, undefined, 'aN😀Wd'],
  ['abcd', 'insert', { from: 1, to: 3 }, undefined, 'aN😀Wbcd'],
  ['ab', 'selection', { from: 5, to: 9 }, undefined, 'abN😀W'],
  ['abcd', 'selection', undefined, 7, 'abcdN😀'],
  ['abcd', 'insert', undefined, 6, 'abcdN'],
  ['abcd', 'selection', { from: 0, to: 1 }, 4, 'Nbcd'],
])('places a dictation in "%s" as %s at %o within %s', (current, target, range, limit, result) => {
  expect(withTranscription(current, 'N😀W', target, range, limit)).toBe(result);
});
