// @vitest-environment node
import { expect, it } from 'vitest';
import { linkifySafeUrls } from './linkify';

it.each([
  ['', ''],
  ['see https://a.io/p?!.', 'see <https://a.io/p>?!.'],
  ['(http://a.io/x) and http://a.io/f(x)', '(<http://a.io/x>) and <http://a.io/f(x)>'],
  ['【http://a.io/a)b】', '【<http://a.io/a)b>】'],
  ['官网WWW.a.io/x请看，https://b.io。', '官网<https://WWW.a.io/x>请看，<https://b.io>。'],
  [
    'https://a.io/x（8xyz）「http://a.io/y」 http://a.io/z(第二版)',
    '<https://a.io/x>（8xyz）「<http://a.io/y>」 <http://a.io/z>(第二版)',
  ],
  [
    'http://a.io/s/1aB_ http://a.io/x～ http://a.io/y——z http://a.io/z｜b http://a.io/~li~~',
    '<http://a.io/s/1aB_> <http://a.io/x>～ <http://a.io/y>——z <http://a.io/z>｜b <http://a.io/~li>~~',
  ],
  ['"http://a.io/😀"', '"<http://a.io/😀>"'],
  ['http://... ftp://a.io javascript:alert(1) a@b.io', 'http://... ftp://a.io javascript:alert(1) a@b.io'],
])('finds the addresses of %j', (text, expected) => {
  const parts = linkifySafeUrls(text);
  expect(parts.map((part) => (part.type === 'link' ? `<${part.href}>` : part.content)).join('')).toBe(expected);
  // The parts' own text has to give back the input, even the empty one, which yields one empty
  // text part.
  expect(parts.map((part) => (part.type === 'link' ? part.text : part.content)).join('')).toBe(text);
});
