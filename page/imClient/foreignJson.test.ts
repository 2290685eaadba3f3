/*
 * Checks both directions of the text treatment: what reading trims or parts, and what writing
 * restores. Huge or deeply nested inputs stand beside ordinary ones that must come through
 * unchanged, and others sit just below the limits.
 */
import { expect, it } from 'vitest';
import { asWritten, parseForeignJson, withoutPiles, writeJson } from './foreignJson';

const MARKS = '\u0301'.repeat(10_000_000);

// Excess goes in pieces of up to 1000: of 5000 skin tones the first 30 stay, and 4970 go in five
// matches.
it.each([
  ['marks', `"e${MARKS}!"`, `e${MARKS.slice(0, 30)}!`],
  ['marks by their numbers', `"e${'\\u0301'.repeat(50_000)}!"`, `e${MARKS.slice(0, 30)}!`],
  ['skin tones', `"👋${'🏿'.repeat(5000)}"`, `👋${'🏿'.repeat(30)}`],
  ['soft hyphens by their numbers', `"e${'\\u00ad'.repeat(5000)}!"`, `e${'\u00ad'.repeat(30)}!`],
])('leaves a letter no more %s than can be seen, however deep it lies', (_, json, read) => {
  const depth = 20_000;
  let value = parseForeignJson(`${'['.repeat(depth)}${json}${']'.repeat(depth)}`);
  while (Array.isArray(value)) [value] = value;
  expect(value).toBe(read);
});

// The last column counts whole signs before a break. A flag is two indicators, so 100 make 50
// flags. A joined sign has three characters: 1000 end inside the 334th, whose joining rest is
// still taken in.
it.each([
  ['flags', '🇦🇧', 50],
  ['joined signs', '❤️\u200d', 334],
  ['Arabic letters', 'ع', 1000],
])('lets a line break in an endless run of %s, and keeps each', (_, sign, room) => {
  const text = sign.repeat(5000);
  const read = withoutPiles(text);
  expect(read.replaceAll('\u200a', '')).toBe(text);
  expect(Math.max(...read.split('\u200a').map(({ length }) => length / sign.length))).toBe(room);
  expect(withoutPiles(read)).toBe(read);
  expect(JSON.parse(writeJson([read, 'a\u200ab']))).toEqual([text, 'a\u200ab']);
  // The offset has over three digits, so `writeJson` must keep the breaks it counts, even in a
  // nested JSON text.
  const withMention = { content: `${read} @Li`, entities: [{ offset: read.length + 1, length: 3 }] };
  for (const record of [withMention, JSON.stringify(withMention)])
    expect(writeJson(record)).toBe(JSON.stringify(record));
  const numbered = text.replace(/[\s\S]/g, (unit) => `\\u${unit.charCodeAt(0).toString(16).padStart(4, '0')}`);
  expect(parseForeignJson(`["${numbered}"]`)).toEqual([read]);
});

it('changes nothing that anybody writes', () => {
  const texts = [
    '👨‍👩‍👧‍👦👍🏽'.repeat(50),
    '🇦🇧'.repeat(50),
    'नमस्ते '.repeat(500),
    '。」'.repeat(100),
    'ก'.repeat(900),
    'นี้'.repeat(50),
    'Z̷̢̛͓̈́a̶̡̛͙l̸̨͝g̴̢͝o̵',
    'བསྒྲུབས',
    '\\u0301'.repeat(50),
  ];
  // The computed key makes `__proto__` an own property instead of setting the prototype.
  const record = { texts, ['__proto__']: 1, long: '\u4e2d'.repeat(50) };
  for (const json of [JSON.stringify(record), JSON.stringify(record).replaceAll('中', '\\u4e2d')]) {
    expect(parseForeignJson(json)).toEqual(JSON.parse(json));
  }
});

it('takes no time over what is almost too much', () => {
  // Each stretch holds 49 × 2 = 98 matching units, two short of the 100 that `mayHoldRun` looks
  // for.
  const text = `${'\u0301\\u2028'.repeat(49)}${'a'.repeat(142)}`.repeat(6000);
  expect(withoutPiles(text)).toBe(text);
  const parted = `${'ع'.repeat(999)}\u200a`.repeat(5000);
  expect(asWritten(parted)).toBe(parted);
});
