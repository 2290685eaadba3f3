// @vitest-environment node
import { expect, it } from 'vitest';
import { PlainTextContent } from '@/imClient/contents';
import { contentDigest } from './messageDigest';

it.each([
  ['### You asked\n> > **How** far?', 'You asked\nHow far?'],
  ['Run `npm test`:\n```json\n{}\n```', 'Run npm test:\n\n{}'],
  ['>_<', '>_<'],
  ['> ', '> '],
  ['2**8**2', '2**8**2'],
  ['#tag 2 ** 3 ** 4 > 5, **open `too', '#tag 2 ** 3 ** 4 > 5, **open `too'],
])('stands for the text %j', (text, line) => {
  expect(contentDigest(new PlainTextContent(text))).toBe(line);
});
