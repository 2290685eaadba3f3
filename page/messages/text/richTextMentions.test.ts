/*
 * Checks which entities of a whole message become the mentions of one text block.
 */
import { expect, it } from 'vitest';
import { getTextBlockMentions } from './richTextMentions';

it('names each person where the text does, and of those that overlap the first', () => {
  const at = (offset: number, length: number, uid = `${offset}+${length}`) => ({ uid, offset, length });
  const entities = [at(15, 3), at(10, 3), at(10, 8), at(12, 3), at(14, 3), at(10, 3, '-2'), at(8, 3), at(18, 3)];
  const names = getTextBlockMentions({ ais: true, entities }, '@Bo @@Li', 10);
  expect(names.map(({ name, uid }) => [name, uid])).toEqual([
    ['@Bo', '10+3'],
    ['@@L', '14+3'],
    ['@所有AI', 'all'],
  ]);
});
