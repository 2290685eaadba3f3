/*
 * Prepares the macOS installation and leaves the work to a shell script that outlives the
 * application. What can be checked beforehand is checked first; then the script is written into a
 * fresh folder within the update folder and launched. The launcher waits only until the process
 * has started, so a failure of the script itself reaches the next start through the result file.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import installScript from './installMacUpdate.sh?raw';
import { macInstallFiles } from './macInstallResult';
import { DesktopUpdateError } from './updateError';
import { discard, isReplaceable } from './updateFiles';
import type { UpdaterHost } from './updaterHost';

const MAC_MACHO_ARCH_BY_NODE_ARCH: Partial<Record<string, string>> = { x64: 'x86_64', arm64: 'arm64' };

/**
 * Starts the script that checks the archive and swaps the bundles once the application has quit.
 * The script's text is fixed: everything variable reaches it as an argument.
 */
export async function installMacZipUpdate(
  zipPath: string,
  expectedVersion: string,
  { config, execPath, arch, updateFolder }: UpdaterHost,
  launch: (program: string, args: string[]) => Promise<void> = launchDetached,
): Promise<void> {
  if (!config.updaterCodeSigningTeamId) {
    throw new DesktopUpdateError('macOS update signing Team ID is not configured', 'updater-misconfigured');
  }
  const bundlePath = getMacAppBundlePath(execPath);
  if (!(await isReplaceable(bundlePath))) {
    throw new DesktopUpdateError('Current macOS installation location is not writable', 'updater-permission-denied');
  }
  const expectedArch = getMacExpectedMachOArch(arch);

  // The checks above throw before anything is written, so a refusal leaves the update folder as it
  // was.
  const installFolder = await mkdtemp(join(updateFolder, 'install-'));
  const scriptFile = join(installFolder, 'install-macos-update.sh');
  const { resultFile, logFile } = macInstallFiles(updateFolder);
  // A result left by an earlier run could otherwise be taken for the outcome of this one.
  await discard(resultFile);
  await writeFile(scriptFile, installScript, { mode: 0o700 });
  // The script gets its values by position, so their order must match the order in which it reads
  // them. The shell takes scriptFile for itself, which makes zipPath the first argument.
  await launch('/bin/sh', [
    scriptFile,
    zipPath,
    bundlePath,
    join(installFolder, 'staging'),
    String(process.pid),
    config.appId,
    basename(bundlePath),
    expectedVersion,
    config.updaterCodeSigningTeamId,
    installFolder,
    resultFile,
    logFile,
    '/bin/ps',
    expectedArch,
  ]);
}

export function getMacAppBundlePath(execPath: string): string {
  const segments = execPath.split('/');
  // The last match is the innermost bundle: '/Applications/A.app/Contents/MacOS/a' gives
  // '/Applications/A.app', but a program in a bundle nested inside A.app would give the nested
  // one.
  const bundleIndex = segments.findLastIndex((segment) => segment.toLowerCase().endsWith('.app'));
  if (bundleIndex < 0) throw new Error('Current executable is not inside a macOS app bundle');
  return segments.slice(0, bundleIndex + 1).join('/');
}

function getMacExpectedMachOArch(arch: string): string {
  const name = MAC_MACHO_ARCH_BY_NODE_ARCH[arch];
  if (name) return name;
  throw new DesktopUpdateError(`Unsupported macOS updater architecture: ${arch}`, 'updater-architecture-mismatch');
}

async function launchDetached(program: string, args: string[]): Promise<void> {
  const child = spawn(program, args, { detached: true, stdio: 'ignore' });
  // once rejects if the child emits 'error' instead, so a shell that can't be started fails the
  // installation.
  await once(child, 'spawn');
  // Together with detached and the ignored streams, this lets the application quit while the
  // script goes on.
  child.unref();
}
