/*
 * Builds small zip archives in memory and hands them to parseSkillPackage, first to see what it
 * reads, then to see the codes with which it refuses. The helper claim alters an archive after
 * zipping, because zipSync itself writes the true sizes.
 */
import { strToU8, type Zippable, zipSync } from 'fflate';
import { expect, it } from 'vitest';
import { parseSkillPackage } from './skillPackage';

const parse = (files: Zippable) => parseSkillPackage(Buffer.from(zipSync(files)));
const named = strToU8('---\nname: demo\n---\n');

/** The entry's size in the archive's directory, which is only what the archive claims. */
function claim(size: number, files: Zippable): Buffer {
  const zip = Buffer.from(zipSync(files));
  // Byte 24 of a directory record is the unpacked size that readZipDirectory reads. indexOf finds
  // the first record, so the file that is to lie about its size must come first in `files`.
  zip.writeUInt32LE(size, zip.indexOf('PK\x01\x02', 0, 'latin1') + 24);
  return zip;
}

it('reads what authors write into the front matter', () => {
  const lines = [
    '\uFEFF---',
    'name: "demo-skill"',
    'description: >-',
    '  Reads tables',
    '  and charts.',
    'version: 1.2.0',
    'tags:',
    '  - data',
    "  - 'charts'",
    '---',
    'name: not this',
  ];
  // The __MACOSX entry has to be dropped before the common folder is sought, or "demo/" would no
  // longer hold everything and SKILL.md would not be found.
  expect(
    parse({ 'demo/SKILL.md': strToU8(lines.join('\r\n')), 'demo/a/b.txt': strToU8(''), '__MACOSX/x': strToU8('') }),
  ).toMatchObject({
    name: 'demo-skill',
    description: 'Reads tables and charts.',
    version: '1.2.0',
    tags: ['data', 'charts'],
    files: ['a/b.txt'],
  });
  // The closing dashes end the text without a line break and must still count.
  expect(parse({ 'SKILL.md': strToU8('---\nname: a\ntags: [x, "y z"]\n---'), 'other/b': named }).tags).toEqual([
    'x',
    'y z',
  ]);
  // Some programs of Windows write its own paths.
  expect(parse({ 'demo\\': strToU8(''), 'demo\\SKILL.md': named, 'demo\\a\\b.txt': named }).files).toEqual(['a/b.txt']);
});

/**
 * Together with SKILL.md this makes 1002 entries, above the limit of 1000.
 */
const many = Object.fromEntries(Array.from({ length: 1001 }, (_, index) => [`${index}.txt`, strToU8('')]));

// The last row hides 3 MiB behind a claim of 20 bytes: it passes the sum of claimed sizes, then
// unpack stops at 1 MiB and orFault turns that error into invalid_archive.
it.each<[string, () => Buffer]>([
  ['invalid_archive', () => Buffer.from('no archive at all, but longer than the end of one')],
  ['skill_md_missing', () => Buffer.from(zipSync({ 'a/SKILL.md': named, 'b/SKILL.md': named }))],
  ['name_missing', () => Buffer.from(zipSync({ 'SKILL.md': strToU8('# No front matter') }))],
  ...['../x', '..\\x', '\\\\server\\x', 'C:\\x'].map((path): [string, () => Buffer] => [
    'unsafe_path',
    () => Buffer.from(zipSync({ 'SKILL.md': named, [path]: named })),
  ]),
  ['unsafe_path', () => Buffer.from(zipSync({ 'a/SKILL.md': named, 'a\\SKILL.md': named }))],
  ['unsafe_path', () => Buffer.from(zipSync({ 'SKILL.md': named, './SKILL.md': named }))],
  ['unsafe_path', () => Buffer.from(zipSync({ 'SKILL.md': named, link: [named, { os: 3, attrs: 0o120777 << 16 }] }))],
  ['too_many_entries', () => Buffer.from(zipSync({ 'SKILL.md': named, ...many }, { level: 0 }))],
  ['too_large', () => claim(200 * 1024 * 1024, { 'big.txt': named, 'SKILL.md': named })],
  // Claims a few bytes and unpacks to many.
  ['invalid_archive', () => claim(20, { 'SKILL.md': new Uint8Array(3 * 1024 * 1024) })],
])('refuses a package: %s', (code, make) => {
  expect(() => parseSkillPackage(make())).toThrow(expect.objectContaining({ code }));
});
