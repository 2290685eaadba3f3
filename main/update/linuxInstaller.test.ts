/*
 * Runs the AppImage installation against files in a test home and judges it by what is on the disk
 * afterwards. setUp writes an old image and a downloaded one, and each test then calls the
 * installer and compares the image, its backup or the rejection code. A refused installation must
 * leave the old image in place and start nothing.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { installLinuxAppImageUpdate } from './linuxInstaller';
import { createTestHost } from './testing/testHost';

/**
 * The machine field starts at offset 18, after 4 bytes of magic, the class, the byte order and 12
 * zeros. Two machine bytes complete the 20 that the parser demands, and a single one gives the
 * cut-off header of 19.
 */
function elfHeader(byteOrder: number, ...machine: number[]): Buffer {
  return Buffer.from([...Buffer.from('\x7fELF'), 2, byteOrder, ...Buffer.alloc(12), ...machine]);
}

function setUp(download: Buffer, imageName = 'a.AppImage') {
  // An empty name has to stay empty: joined to the home folder, it would become a path and
  // APPIMAGE would count as set.
  const host = createTestHost((home) => ({ arch: 'arm64', env: { APPIMAGE: imageName && join(home, imageName) } }));
  const [image, filePath] = [join(host.home, 'a.AppImage'), join(host.updateFolder, 'b.appimage')];
  writeFileSync(image, 'old');
  writeFileSync(filePath, download);
  return { host, image, filePath };
}

it.each([elfHeader(1, 183, 0), elfHeader(2, 0, 183)])('reads the processor in either byte order', async (download) => {
  const { host, image, filePath } = setUp(download);
  await installLinuxAppImageUpdate(filePath, host);
  expect(readFileSync(image)).toEqual(download);
  expect(readFileSync(`${image}.previous-update`, 'utf8')).toBe('old');
});

it.each([
  ['another processor', elfHeader(1, 62, 0), 'a.AppImage', 'updater-architecture-mismatch'],
  ['a cut-off header', elfHeader(1, 183), 'a.AppImage', 'updater-architecture-mismatch'],
  ['no executable', elfHeader(1, 183, 0).fill('#', 0, 1), 'a.AppImage', 'updater-architecture-mismatch'],
  ['a folder it cannot write to', elfHeader(1, 183, 0), 'gone/a.AppImage', 'updater-permission-denied'],
  ['a program that is no AppImage', elfHeader(1, 183, 0), '', 'linux-appimage-path-unavailable'],
])('replaces nothing for %s', async (_, download, imageName, code) => {
  const { host, image, filePath } = setUp(download, imageName);
  await expect(installLinuxAppImageUpdate(filePath, host)).rejects.toMatchObject({ code });
  expect(readFileSync(image, 'utf8')).toBe('old');
  // The exact listing also rules out a staged image or a backup that was left behind.
  expect(readdirSync(host.home).sort()).toEqual(['a.AppImage', 'updates']);
  // The installer discards the download only when APPIMAGE is not set; after the other refusals
  // the file is kept.
  expect(existsSync(filePath)).toBe(imageName !== '');
  expect(host.relaunchFrom).not.toHaveBeenCalled();
});
