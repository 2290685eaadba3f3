/*
 * Pins the rules that decide a group's colour, text, line split and font size, partly through the
 * helpers and partly through the finished SVG. The numbers matter because the stored picture and
 * the preview share these rules.
 */
import { expect, it } from 'vitest';
import {
  avatarTextFontSize,
  cleanAvatarText,
  colorIndexForName,
  colorIndexForSeed,
  drawGroupAvatar,
  groupAvatarLines,
  groupNameText,
  visibleCount,
} from './groupAvatar';

it('picks the automatic colour by the id, and by the name while there is none', () => {
  // With a count of 2 ** 32 the remainder changes nothing, so the full CRC-32 is seen.
  expect(colorIndexForSeed('abc', 2 ** 32)).toBe(0x352441c2);
  // 0x352441c2 is 891568578, which leaves 8. The name's hash is (97 * 31 + 98) * 31 + 99 = 96354,
  // which leaves 4.
  expect([colorIndexForSeed('abc', 10), colorIndexForName('abc', 10), colorIndexForName('', 10)]).toEqual([8, 4, 0]);
  expect(drawGroupAvatar({ colorSeed: 'abc', name: 'abc' }, 56)).toContain('#7F3BF5');
  expect(drawGroupAvatar({ colorSeed: 'abc', colorIndex: 0 }, 56)).toContain('#14C0FF');
  // The palette ends at 9, so 12 falls back to the first colour.
  expect(drawGroupAvatar({ colorSeed: 'abc', colorIndex: 12 }, 56)).toContain('#14C0FF');
});

it('draws the first four visible characters', () => {
  expect([cleanAvatarText(' a b c d e '), visibleCount(' a b c d e ')]).toEqual(['abcd', 5]);
  expect(cleanAvatarText('👩\u200d💻\ufeff')).toBe('👩💻');
  expect(drawGroupAvatar({ avatarText: '<b>' }, 56)).toContain('>&#60;b&#62;</text>');
});

it.each([
  ['产品研发群', '产品'],
  ['Q3 发布', '发布'],
  ['2024', '20'],
  ['Project Alpha Two', 'PA'],
  ['hello-world', 'HW'],
  ['3d Model', 'DM'],
  ['a1b', 'A'],
  ['?!', ''],
])('takes from the name %s the text "%s"', (name, text) => {
  // Wide characters win over the rest, then a name of digits alone gives two of them, then come
  // initials: "3d Model" skips the 3 and gives "DM".
  expect(groupNameText(name)).toBe(text);
});

it.each([
  ['A', ['A'], 27],
  ['产品', ['产品'], 22],
  ['abc', ['abc'], 18],
  ['abcd', ['abcd'], 15],
  ['研发部', ['研', '发部'], 17],
])('sets %s as %j at %i px', (text, lines, fontSize) => {
  expect(groupAvatarLines(text)).toEqual(lines);
  // One line of two characters gives 56 * 0.4 = 22.4, so 22; two lines give 56 * 0.3 = 16.8, so
  // 17.
  expect(avatarTextFontSize(56, lines)).toBe(fontSize);
});
