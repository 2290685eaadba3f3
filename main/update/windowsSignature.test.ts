/*
 * Follows the installer check from the command it builds to the error code it ends with. The
 * program runner is a parameter: one test records the call, one lets a shell supply real exit
 * statuses, and the last leaves the default in place.
 */
import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { expect, it, vi } from 'vitest';
import { createTestHost } from './testing/testHost';
import { type RunProgram, verifyWindowsInstallerSignature } from './windowsSignature';

/**
 * The quote and the semicolon would end a quoted PowerShell string and add a statement if the path
 * were ever pasted into the command.
 */
const INSTALLER = "C:\\Users\\O'Neil; exit 0\\setup.exe";
const windowsHost = () => createTestHost(() => ({ system: 'windows', env: { SystemRoot: 'D:\\Windows' } }));

it("has the system's own PowerShell compare the signer's simple name, with nothing variable in the command", async () => {
  const run = vi.fn<RunProgram>();
  await verifyWindowsInstallerSignature(INSTALLER, windowsHost(), run);
  const [program, args, options] = run.mock.lastCall ?? [];

  expect(program).toBe('D:\\Windows\\System32\\WindowsPowerShell\\v1.0\\powershell.exe');
  expect(args?.slice(0, -1)).toEqual(['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-Command']);
  // The order matters: inputs are checked before the file is read, and the signature must be valid
  // before its signer's name counts.
  expect(args?.at(-1)).toMatch(/exit 12.*-LiteralPath \$path.*-ne 'Valid'.*exit 10.*'SimpleName'.*exit 11/);
  // Double quotes would not survive the way through a Windows command line.
  expect(args?.at(-1)).not.toMatch(/Neil|Example|"/);
  expect(options).toEqual({
    env: {
      SystemRoot: 'D:\\Windows',
      ZUNO_UPDATE_INSTALLER_PATH: INSTALLER,
      ZUNO_UPDATE_WINDOWS_PUBLISHER_NAME: 'Example, Ltd.',
    },
    windowsHide: true,
  });
});

// Status 1 is none of the script's own refusals, so it blames the setup and not the package.
it.each([
  [10, 'package-verification-failed'],
  [11, 'package-verification-failed'],
  [12, 'package-verification-failed'],
  [1, 'updater-misconfigured'],
])('takes exit status %i for %s', async (status, code) => {
  // A real child process makes execFile reject with a numeric code, which the set of refusals
  // needs for its match.
  const run = () => promisify(execFile)('sh', ['-c', `exit ${status}`]);
  await expect(verifyWindowsInstallerSignature(INSTALLER, windowsHost(), run)).rejects.toMatchObject({ code });
});

it('refuses the installer when PowerShell cannot be started', async () => {
  const verification = verifyWindowsInstallerSignature(INSTALLER, windowsHost());
  await expect(verification).rejects.toMatchObject({ code: 'updater-misconfigured' });
});
