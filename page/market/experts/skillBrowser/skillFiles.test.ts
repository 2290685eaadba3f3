/*
 * Builds zip archives in memory, some of them altered byte by byte, and checks what
 * `readSkillPackage` lists and what each preview returns. It covers order, kinds of preview, the
 * size and count limits, and damaged input.
 */
import { strToU8, type Zippable, zipSync } from 'fflate';
import { expect, it } from 'vitest';
import { readmeAsFile, readSkillPackage } from './skillFiles';

/**
 * Has to equal `MAX_PREVIEW_BYTES` in skillFiles, which isn't exported.
 */
const LIMIT = 512 * 1024;
/**
 * The signature that starts each record of a zip's central directory.
 */
const CENTRAL_HEADER = [0x50, 0x4b, 1, 2];

const previews = (archive: Uint8Array) =>
  Object.fromEntries(readSkillPackage(archive).map(({ path, preview }) => [path, preview()]));
const files = (count: number): Zippable =>
  Object.fromEntries(Array.from({ length: count }, (_, n) => [`${n}`, strToU8('')]));

it('lists the skill files first and shows each file in its way', () => {
  // The zero in logo.png is at index 7999, the last of the 8000 bytes scanned, so the file is
  // binary. In late.txt it is at index 8000, just past the scan, so the file is text.
  const archive = zipSync({
    'docs/guide.MD': strToU8('---\nname: x\n---\n\n# Guide\n'),
    'SKILL.md': [strToU8('---\r\nname: x\r\n---\r\n'), { level: 0 }],
    'a.yaml': strToU8('---\na: 1\n'),
    'sub\\Skill.md': strToU8('text'),
    'folder/': new Uint8Array(),
    'folder\\': new Uint8Array(),
    'logo.png': new Uint8Array([...Array(7999).fill(1), 0]),
    'late.txt': new Uint8Array([...Array(8000).fill(65), 0]),
    'pile.txt': strToU8(`e${'\u0301'.repeat(1000)}`),
  });
  const shown = previews(archive);
  // Both readmes rank first whatever their case or folder, and the rest follow by path. The
  // backslash in a stored path comes out as a slash.
  expect(Object.keys(shown).slice(0, 3)).toEqual(['SKILL.md', 'sub/Skill.md', 'a.yaml']);
  expect(shown).toMatchObject({
    'SKILL.md': { kind: 'markdown', text: '' },
    'docs/guide.MD': { kind: 'markdown', text: '# Guide' },
    'a.yaml': { kind: 'text', text: '---\na: 1\n' },
    'logo.png': { kind: 'notice', reason: 'skillFileBinary' },
    'late.txt': { kind: 'text' },
    'pile.txt': { kind: 'text', text: `e${'\u0301'.repeat(30)}` },
  });
  expect(shown).not.toHaveProperty('folder/');
  expect(readmeAsFile('\uFEFF---\na: b\n---\n\nBody ').preview()).toEqual({ kind: 'markdown', text: 'Body' });
});

it('unpacks no more than it shows, whatever size the archive declares', () => {
  // One file has exactly the limit, one a single byte more, and the last eight times as much.
  const content = { 'fits.txt': new Uint8Array(LIMIT).fill(65), 'over.txt': new Uint8Array(LIMIT + 1).fill(65) };
  const archive = zipSync({ ...content, 'bomb.txt': new Uint8Array(8 * LIMIT).fill(65) }, { level: 9 });
  const view = new DataView(archive.buffer);
  // A central record has 46 fixed bytes, so the loop stops where none would fit. With the declared
  // sizes all false, the result has to come from the bytes really unpacked.
  for (let at = 0; at < archive.length - 46; at++) {
    // Every record claims that its file is one byte long.
    if (CENTRAL_HEADER.every((byte, place) => archive[at + place] === byte)) view.setUint32(at + 24, 1, true);
  }
  const tooLarge = { kind: 'notice', reason: 'skillFileTooLarge' };
  expect(previews(archive)).toMatchObject({ 'fits.txt': { kind: 'text' }, 'over.txt': tooLarge, 'bomb.txt': tooLarge });
});

it('says so where one file is damaged, and refuses what is no archive or holds too many files', () => {
  const archive = zipSync({ a: strToU8('a'.repeat(100)), b: [strToU8('b'), { level: 0 }] });
  // A local header takes 30 bytes and the name 'a' one more, so bytes 31 to 33 are the start of
  // the compressed data of `a`. The stored file `b` stays intact and must still show.
  archive.fill(0xff, 31, 34);
  expect(previews(archive)).toEqual({
    a: { kind: 'notice', reason: 'loadError' },
    b: { kind: 'text', text: 'b' },
  });

  expect(readSkillPackage(zipSync(files(500)))).toHaveLength(500);
  const zip64 = zipSync(files(1));
  // The end record is 22 bytes long and holds the directory's offset at byte 16, thus 6 before the
  // end. All ones there is the zip64 mark.
  new DataView(zip64.buffer).setUint32(zip64.length - 6, 0xffffffff, true);
  // 501 files are one over the limit, and 21 bytes are one too few for an end record.
  for (const refused of [zipSync(files(501)), new Uint8Array(21), strToU8('<html>'.repeat(20)), zip64]) {
    expect(() => readSkillPackage(refused)).toThrow();
  }
});
