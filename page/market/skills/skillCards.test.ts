/*
 * Checks two rules for what skill cards and filters show: how the publisher is named, and in which
 * order tags are offered.
 */
import { expect, it } from 'vitest';
import { tagOptions } from '../parts/TagFilter';
import type { Skill } from '../records/skills';
import { publisherOf, publisherText } from './publisher';

it.each<[Partial<Skill>, string]>([
  [{ visibility: 'public', ownerName: 'Ann', creatorName: 'Helper' }, 'Official'],
  [{ ownerName: 'Ann', creatorName: 'Helper' }, 'Helper · Ann'],
  [{ ownerName: 'Ann', creatorName: 'Ann' }, 'Ann'],
  [{ ownerName: 'Ann', creatorName: '' }, 'Ann'],
  [{ ownerName: '', creatorName: '' }, ''],
])('names who stands behind %j', (skill, text) => {
  // The case is spread last, so its own visibility wins and the others count as 'space'.
  expect(publisherText(publisherOf({ visibility: 'space', ownerName: '', creatorName: '', ...skill }))).toBe(text);
});

it('offers each tag once, the selected ones first', () => {
  // ' Dat ' has to match without its spaces and in either case. 'ops' drops out, and 'data', which
  // is in both lists, comes once.
  expect(tagOptions(['data', 'ops'], ['Database', 'data'], ' Dat ')).toEqual(['data', 'Database']);
});
