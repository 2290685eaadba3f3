// @vitest-environment node
import { expect, it } from 'vitest';
import { defaultPinyinConverter, getPinyin, matchesPinyin } from './pinyin';
import { USUAL_READINGS } from './pinyinTable';
import { SIMPLIFIED, TRADITIONAL } from './scriptTable';
import { toSimplized } from './toSimplized';

// A character listed under two syllables would leave the length as it is but make the set smaller,
// so both numbers are needed.
it('has one reading for each character of GB 2312, and a simplified form for each traditional one', () => {
  const characters = Object.values(USUAL_READINGS).join('');
  expect([characters.length, new Set(characters).size]).toEqual([6763, 6763]);
  expect(SIMPLIFIED).toHaveLength(TRADITIONAL.length);
});

it.each([
  ['张三', 'ZhangSan'],
  ['  abc  张 - 四', '-abc-Zhang-Si'],
  ['王 ！ 小明', 'Wang-XiaoMing'],
  ['长行重曾单解查', 'ChangXingZhongZengDanJieCha'],
  ['吕女略虐', 'LvNvLueNue'],
  ['王堃é張', 'Wang'],
  ['！🙂', ''],
])('getPinyin of %j is %j', (text, key) => {
  // Punctuation goes before blanks are joined, so the two around ！ become one hyphen. The
  // converter works character by character and has to reach the same result, hence the second
  // check.
  expect(getPinyin(text)).toBe(key);
  expect(defaultPinyinConverter(text)).toBe(getPinyin(toSimplized(text)).toLowerCase());
});

it('toSimplized converts one for one and leaves the rest, also a 乾 in a name', () => {
  expect(toSimplized('張學友 3a🙂 後臺裡為 乾')).toBe('张学友 3a🙂 后台里为 乾');
});

it.each([
  ['张小明', ['zhangxiaoming', 'zxm', 'ZhXiaoM', 'xiao ming', '张xm', 'ming'], ['zm', 'hang', 'zxmx', 'mx', ' ']],
  ['單田芳', ['shantf', 'dan', '单t'], ['tan']],
  ['吕喆', ['lvzhe', 'luz', 'lüz'], ['li']],
  ['Bob 西安', ['bobxa', "xi'an", 'xian'], ['bxa1', 'boxa']],
])('matchesPinyin finds %s by %j, not by %j', (name, hits, misses) => {
  // Filtering both lists together shows a missed hit and a wrong match alike. The query of one
  // blank is empty once blanks are removed, and finds nothing.
  expect([...hits, ...misses].filter((query) => matchesPinyin(name, query))).toEqual(hits);
});
