import { execFile } from 'node:child_process';
import { win32 } from 'node:path';
import { promisify } from 'node:util';
import { errorMessage } from '../errorMessage';
import { DesktopUpdateError } from './updateError';
import type { UpdaterHost } from './updaterHost';

const EXIT_BAD_SIGNATURE = 10;
const EXIT_OTHER_PUBLISHER = 11;
const EXIT_MISSING_INPUT = 12;
const REFUSALS = new Set<unknown>([EXIT_BAD_SIGNATURE, EXIT_OTHER_PUBLISHER, EXIT_MISSING_INPUT]);

/** Rejects, with the exit status as the error's `code`, unless the program ends with 0. */
export type RunProgram = (
  program: string,
  args: string[],
  options: { env: NodeJS.ProcessEnv; windowsHide: boolean },
) => Promise<unknown>;

/** Resolves when the installer carries a valid Authenticode signature of the configured publisher. */
export async function verifyWindowsInstallerSignature(
  filePath: string,
  { config, env }: UpdaterHost,
  run: RunProgram = promisify(execFile),
): Promise<void> {
  const publisher = config.updaterWindowsPublisherName;
  if (!publisher) {
    throw new DesktopUpdateError('Windows update signing publisher is not configured', 'updater-misconfigured');
  }
  // By its bare name it would be looked for in the current folder first, where anyone may have put one.
  const powershell = win32.join(env.SystemRoot || 'C:\\Windows', 'System32\\WindowsPowerShell\\v1.0\\powershell.exe');
  const command = buildWindowsInstallerSignatureCommand();
  try {
    await run(powershell, ['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-Command', command], {
      env: { ...env, ZUNO_UPDATE_INSTALLER_PATH: filePath, ZUNO_UPDATE_WINDOWS_PUBLISHER_NAME: publisher },
      windowsHide: true,
    });
  } catch (error) {
    const refused = error instanceof Error && 'code' in error && REFUSALS.has(error.code);
    throw new DesktopUpdateError(
      errorMessage(error) || 'Windows update package signature verification failed',
      refused ? 'package-verification-failed' : 'updater-misconfigured',
    );
  }
}

/** A fixed text: the path and the publisher reach it through the environment, where they can't become code. */
function buildWindowsInstallerSignatureCommand(): string {
  return [
    '$path = $env:ZUNO_UPDATE_INSTALLER_PATH',
    '$publisher = $env:ZUNO_UPDATE_WINDOWS_PUBLISHER_NAME',
    `if ([string]::IsNullOrWhiteSpace($path) -or [string]::IsNullOrWhiteSpace($publisher)) { exit ${EXIT_MISSING_INPUT} }`,
    '$signature = Get-AuthenticodeSignature -LiteralPath $path',
    `if ($signature.Status -ne 'Valid') { exit ${EXIT_BAD_SIGNATURE} }`,
    // The certificate is asked for the name, because its subject text puts a name with a comma in quotes.
    "$signer = $signature.SignerCertificate.GetNameInfo('SimpleName', $false)",
    `if ($signer -ne $publisher) { exit ${EXIT_OTHER_PUBLISHER} }`,
  ].join('; ');
}
