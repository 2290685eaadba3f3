import { copyFile, link, open, rename } from 'node:fs/promises';
import { DesktopUpdateError } from './updateError';
import { discard, type InstallPlan, installPlanFor, isReplaceable } from './updateFiles';
import type { UpdaterHost } from './updaterHost';

const LINUX_ELF_MACHINE_BY_ARCH: Partial<Record<string, number>> = { arm: 40, x64: 62, arm64: 183 };
const ELF_HEADER_BYTES = 20;

/** Swaps the running AppImage for the downloaded one and has it started once this process has ended. */
export async function installLinuxAppImageUpdate(filePath: string, host: UpdaterHost): Promise<void> {
  if (!host.env.APPIMAGE) {
    await discard(filePath);
    throw new DesktopUpdateError(
      'Linux AppImage updates require the app to be running from an AppImage package',
      'linux-appimage-path-unavailable',
    );
  }
  const plan = buildLinuxAppImageInstallPlan(host.env.APPIMAGE);
  if (!(await isReplaceable(plan.targetPath))) {
    throw new DesktopUpdateError('Current Linux AppImage location is not writable', 'updater-permission-denied');
  }
  await verifyLinuxAppImageArchitecture(filePath, host.arch);
  await swapImage(filePath, plan);
  host.relaunchFrom(plan.targetPath);
  await discard(filePath);
}

export function buildLinuxAppImageInstallPlan(currentAppImagePath: string): InstallPlan {
  const targetPath = currentAppImagePath.trim();
  if (!targetPath) throw new Error('Running AppImage path is not available');
  if (!targetPath.toLowerCase().endsWith('.appimage')) throw new Error('Running AppImage path must end with .AppImage');
  return installPlanFor(targetPath);
}

/**
 * The target's name holds a whole program at every moment: the backup is a second name for the old image, and one
 * rename replaces it. Moving the old image away first would leave nothing to start if the process died in between.
 */
async function swapImage(filePath: string, { targetPath, stagingPath, backupPath }: InstallPlan): Promise<void> {
  const discardLeftovers = () => Promise.all([discard(stagingPath), discard(backupPath)]);
  await discardLeftovers();
  try {
    await stageImage(filePath, stagingPath);
    // The file systems of most removable drives have no hard links.
    await link(targetPath, backupPath).catch(() => copyFile(targetPath, backupPath));
    await rename(stagingPath, targetPath);
  } catch (error) {
    await discardLeftovers();
    throw error;
  }
}

async function stageImage(filePath: string, stagingPath: string): Promise<void> {
  await copyFile(filePath, stagingPath);
  const staged = await open(stagingPath);
  try {
    await staged.chmod(0o755);
    // Else a power cut could leave the rename on the disk without the bytes.
    await staged.sync();
  } finally {
    await staged.close();
  }
}

async function verifyLinuxAppImageArchitecture(filePath: string, arch: string): Promise<void> {
  if (isLinuxElfMachineCompatible(parseLinuxElfMachine(await readHeader(filePath)), arch)) return;
  throw new DesktopUpdateError(
    `Linux AppImage architecture does not match this ${arch} client`,
    'updater-architecture-mismatch',
  );
}

async function readHeader(filePath: string): Promise<Buffer> {
  const file = await open(filePath);
  try {
    const { buffer, bytesRead } = await file.read({ buffer: Buffer.alloc(ELF_HEADER_BYTES) });
    return buffer.subarray(0, bytesRead);
  } finally {
    await file.close();
  }
}

function parseLinuxElfMachine(header: Buffer): number | undefined {
  if (header.length < ELF_HEADER_BYTES || header.toString('latin1', 0, 4) !== '\x7fELF') return undefined;
  const byteOrder = header[5];
  if (byteOrder === 1) return header.readUInt16LE(18);
  return byteOrder === 2 ? header.readUInt16BE(18) : undefined;
}

function isLinuxElfMachineCompatible(machine: number | undefined, arch: string): boolean {
  return machine !== undefined && machine === LINUX_ELF_MACHINE_BY_ARCH[arch];
}
