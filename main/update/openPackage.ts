import { installLinuxAppImageUpdate } from './linuxInstaller';
import { installMacZipUpdate } from './macInstaller';
import { getUpdaterPackageExtension } from './updateCore';
import type { UpdateInfo } from './updatePayload';
import type { UpdaterHost } from './updaterHost';
import { verifyWindowsInstallerSignature } from './windowsSignature';

/**
 * Hands a verified package to this system's way of installing. When it resolves, the application has to quit for the
 * update to take effect; when it rejects, nothing has been replaced.
 */
export async function openDownloadedUpdatePackage(
  update: UpdateInfo,
  filePath: string,
  host: UpdaterHost,
): Promise<void> {
  const extension = getUpdaterPackageExtension(update.url, host.system);
  if (host.system === 'macos') return installMacZipUpdate(filePath, update.version, host);
  if (extension === '.appimage') return installLinuxAppImageUpdate(filePath, host);
  if (host.system === 'windows') await verifyWindowsInstallerSignature(filePath, host);
  return host.openPackage(filePath);
}
