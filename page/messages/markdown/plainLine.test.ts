/*
 * Holds trimming and the search for words to their results, and to a bearable time on huge texts.
 */
import { expect, it } from 'vitest';
import { holdsWords, trimText } from './plainLine';

it('takes no longer for a million signs than it must', () => {
  const [blanks, ticks] = [' '.repeat(1e6), '`'.repeat(5e5)];
  expect(trimText(`${blanks}a${blanks}`)).toBe('a');
  expect(holdsWords(`${ticks}\n${ticks}${ticks}!`)).toBe(false);
});

// The closing fence must repeat the opening one, and a lone fence holds nothing.
it.each([
  ['```\n*\n```', true],
  ['~~~\n-\n~~~ \n', true],
  ['```\n*\n~~~', false],
  ['```\n', false],
  ['***', false],
])('looks for words, or for signs within a fence: %j', (text, holds) => {
  expect(holdsWords(text)).toBe(holds);
});
