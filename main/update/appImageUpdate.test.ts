/*
 * Lets a fake AppImage update itself in real processes, on real files, from a test service.
 * Whether an update succeeds, fails or is killed, the program folder must in the end hold one
 * whole image that starts, with no leftovers. `install` prepares a program and returns the checks;
 * `FAULT` names the file-system step at which a run is to fail or die.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, it } from 'vitest';
import { outcomeOf, useChildScript } from '../testing/childScript';
import { scratchFolder, smallVolume } from '../testing/scratchDisk';
import { buildFakeAppImage, startImage } from './testing/fakeAppImage';
import { startUpdaterService } from './testing/updaterService';

describe.runIf(process.platform === 'linux')('a program that runs from an AppImage', () => {
  // Gives a function, because the bundle exists only once `beforeAll` has run; `start` therefore
  // asks for the path at each call.
  const script = useChildScript(new URL('./testing/fakeProgram.ts', import.meta.url));
  const images = { '1.0.0': buildFakeAppImage('1.0.0'), '2.0.0': buildFakeAppImage('2.0.0') };
  const imageBytes = images['1.0.0'].length;

  // Program and user data get separate folders, so that a test can put either of them on a volume
  // that is too small.
  async function install({ programFolder = scratchFolder(), userData = scratchFolder() } = {}) {
    const image = join(programFolder, 'Suilan.AppImage');
    const updateFolder = join(userData, 'updates');
    mkdirSync(updateFolder);
    writeFileSync(image, images['1.0.0'], { mode: 0o755 });
    const service = await startUpdaterService('Suilan-2.AppImage', images['2.0.0']);
    // Without `UPDATER_URL` a start prints nothing but its version, which `expectStartOf` relies
    // on.
    const start = (env = {}) => startImage(image, script(), { USER_DATA: userData, ...env });
    const startUpdate = (FAULT?: string) => start({ UPDATER_URL: service.url, FAULT });

    /** That version is installed, and nothing else is there but, at most, the whole verified package. */
    function expectOnly(version: keyof typeof images): void {
      expect(readFileSync(image).equals(images[version])).toBe(true);
      // The exact listing also rules out a forgotten backup or a half-copied image beside the
      // program.
      expect(readdirSync(programFolder)).toEqual(['Suilan.AppImage']);
      for (const name of readdirSync(updateFolder)) {
        expect(name).toBe('Suilan-2.appimage');
        expect(readFileSync(join(updateFolder, name)).equals(images['2.0.0'])).toBe(true);
      }
    }

    async function expectStartOf(version: keyof typeof images): Promise<void> {
      // The start comes before the look at the files, because after a kill it's this start that
      // has to tidy up.
      expect((await outcomeOf(start())).lines).toEqual([`started ${version}`]);
      expectOnly(version);
    }

    async function expectFailedUpdate(failure: string, fault?: string): Promise<void> {
      expect((await outcomeOf(startUpdate(fault))).lines.at(-1)).toMatch(new RegExp(`^error .*${failure}`));
      // Checked before the next start as well: a run that fails without being killed must clean up
      // after itself.
      expectOnly('1.0.0');
      await expectStartOf('1.0.0');
    }

    return { service, updateFolder, startUpdate, expectOnly, expectStartOf, expectFailedUpdate };
  }

  it.each([
    ['with hard links', undefined],
    ['without hard links', 'EPERM before link .previous-update'],
  ])('updates itself on a volume %s, restarts in the new version and drops the backup', async (_, fault) => {
    const { service, updateFolder, startUpdate, expectOnly } = await install();
    // The lines of both versions arrive here, since `outcomeOf` waits until the restarted program,
    // too, has closed the output it inherited. With the `EPERM` fault the backup must come about
    // without a link, and the lines stay the same.
    expect((await outcomeOf(startUpdate(fault))).lines).toEqual([
      'started 1.0.0',
      'downloaded',
      'quit, leaving Suilan.AppImage Suilan.AppImage.previous-update',
      'started 2.0.0',
      'up to date',
    ]);
    expect(service.requests.map(({ url }) => url)).toEqual([
      '/updater/linux/1.0.0',
      '/packages/Suilan-2.AppImage',
      '/updater/linux/2.0.0',
    ]);
    expectOnly('2.0.0');
    // Stricter than `expectOnly`, which would let the verified package stay.
    expect(readdirSync(updateFolder)).toEqual([]);
  });

  it('refuses a package with one wrong byte', async () => {
    const { service, expectFailedUpdate } = await install();
    // `Buffer.from` copies, so the shared image stays intact. Only the byte at 300,000 changes and
    // the length stays right, which leaves the content as the one thing to notice.
    service.onDownload = (response) => response.end(Buffer.from(images['2.0.0']).fill(0xff, 300_000, 300_001));
    await expectFailedUpdate('package-verification-failed');
  });

  it('survives a dead service, and one that dies in the middle of the package', async () => {
    const { service, expectFailedUpdate } = await install();
    // The service stops once the first 100,000 bytes are written. It stays down, so the second run
    // fails at the check already.
    service.onDownload = (response) => response.write(images['2.0.0'].subarray(0, 100_000), service.stop);
    await expectFailedUpdate('update-failed');
    await expectFailedUpdate('check-failed');
  });

  it('survives a disk that fills up during the download', async ({ skip }) => {
    // Half an image's size, so the download can't fit, while the program lies on another volume.
    const { expectFailedUpdate } = await install({ userData: smallVolume(skip, imageBytes >> 1) });
    await expectFailedUpdate('ENOSPC');
  });

  it('survives a disk that fills up beside the program', async ({ skip }) => {
    // Room for the installed image and 100,000 bytes more: the download succeeds elsewhere, but
    // the copy beside the program doesn't fit.
    const { expectFailedUpdate } = await install({ programFolder: smallVolume(skip, imageBytes + 100_000) });
    await expectFailedUpdate('ENOSPC');
  });

  it.each([
    'ENOSPC after chmod .download',
    'ENOSPC during copyFile .update-in-progress',
    'ENOSPC before rename .update-in-progress',
  ])('survives %s', async (fault) => {
    await (await install()).expectFailedUpdate('ENOSPC', fault);
  });

  it('starts as before when it was killed in the middle of the download', async () => {
    const { service, updateFolder, startUpdate, expectStartOf } = await install();
    // The response is never ended, so the download hangs at exactly 100,000 bytes and the kill
    // surely hits it halfway.
    service.onDownload = (response) => response.write(images['2.0.0'].subarray(0, 100_000));
    const program = startUpdate();
    const halfFile = join(updateFolder, 'Suilan-2.appimage.download');
    await expect.poll(() => existsSync(halfFile) && statSync(halfFile).size, { timeout: 15_000 }).toBe(100_000);
    program.kill('SIGKILL');
    await outcomeOf(program);
    await expectStartOf('1.0.0');
  });

  // The rename of `.update-in-progress` is the turning point: killed at any listed moment before
  // it, the old version starts, and after it the new one.
  it.each([
    ['before open .download', '1.0.0'],
    ['after open .download', '1.0.0'],
    ['before chmod .download', '1.0.0'],
    ['before rename .download', '1.0.0'],
    ['after rename .download', '1.0.0'],
    ['before copyFile .update-in-progress', '1.0.0'],
    ['during copyFile .update-in-progress', '1.0.0'],
    ['after copyFile .update-in-progress', '1.0.0'],
    ['before link .previous-update', '1.0.0'],
    ['before rename .update-in-progress', '1.0.0'],
    ['after rename .update-in-progress', '2.0.0'],
    ['after rm .appimage', '2.0.0'],
  ] as const)('killed %s, starts as %s', async (moment, version) => {
    const { startUpdate, expectStartOf } = await install();
    // Proves that the fault struck. If no step matched the name, the update would run to its end,
    // and the cases for 2.0.0 would pass without a kill.
    expect((await outcomeOf(startUpdate(`kill ${moment}`))).killed).toBe(true);
    await expectStartOf(version);
  });
});
