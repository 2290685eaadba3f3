import { createHash } from 'node:crypto';
import { chmod, mkdir, open, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { UpdateDownloadProgress } from '@shared/desktopRecords';
import { getHashConfig, verifyDownloadedPackageHash } from './packageDigest';
import { getDownloadedUpdateFileName } from './packageFileName';
import { DesktopUpdateError } from './updateError';
import { discard, UNFINISHED_DOWNLOAD_SUFFIX } from './updateFiles';
import type { UpdateInfo } from './updatePayload';
import type { UpdaterHost } from './updaterHost';

const DOWNLOAD_STALL_TIMEOUT_MS = 120_000;
const MAX_UPDATE_PACKAGE_BYTES = 2 * 1024 ** 3;

export interface DownloadOptions {
  /** Aborting fails the download with the signal's reason, unless the last chunk has already been read. */
  cancel: AbortSignal;
  onProgress(progress: UpdateDownloadProgress): void;
}

/**
 * Streams the package into the update folder and resolves to its path. The bytes go under a temporary name that every
 * failure removes, so only a package of the right length and digest ever carries its final name.
 */
export async function downloadUpdatePackage(
  update: UpdateInfo,
  { system, updateFolder }: UpdaterHost,
  { cancel, onProgress }: DownloadOptions,
): Promise<string> {
  const { algorithm, encoding, expected } = getHashConfig(update);
  const finalPath = join(updateFolder, getDownloadedUpdateFileName(update.url, update.version, system));
  const temporaryPath = finalPath + UNFINISHED_DOWNLOAD_SUFFIX;
  const transfer = watchTransfer(cancel);
  try {
    const { body, length } = await requestPackage(update.url, transfer.signal);
    await mkdir(updateFolder, { recursive: true });
    await rm(temporaryPath, { force: true });

    const hash = createHash(algorithm);
    const report = progressReporter(length, onProgress);
    let received = 0;
    const file = await open(temporaryPath, 'wx');
    try {
      onProgress(length === undefined ? { percent: -1, downloadedBytes: 0 } : 0);
      transfer.resetStallTimer();
      const sink = new WritableStream<Uint8Array>({
        async write(chunk) {
          received += chunk.byteLength;
          checkSize(received, length);
          hash.update(chunk);
          await file.appendFile(chunk);
          report(received);
          transfer.resetStallTimer();
        },
      });
      await body.pipeTo(sink, { signal: transfer.signal });
    } finally {
      await file.close();
    }

    if (length !== undefined && received !== length) {
      throw new Error('Update download ended before content-length was reached');
    }
    verifyDownloadedPackageHash(expected, hash.digest(encoding), encoding);
    if (finalPath.toLowerCase().endsWith('.appimage')) await chmod(temporaryPath, 0o755);
    await rename(temporaryPath, finalPath);
    onProgress({ percent: 100, downloadedBytes: received, ...(length !== undefined && { totalBytes: length }) });
    return finalPath;
  } catch (error) {
    await discard(temporaryPath);
    throw error;
  } finally {
    transfer.end();
  }
}

/** One signal for both ways in which a transfer is given up: the user cancels, or nothing arrives for too long. */
function watchTransfer(cancel: AbortSignal) {
  const controller = new AbortController();
  const onCancel = () => controller.abort(cancel.reason);
  const onStall = () => controller.abort(new DesktopUpdateError('Update download timed out', 'download-timeout'));
  let stallTimer = setTimeout(onStall, DOWNLOAD_STALL_TIMEOUT_MS);
  cancel.addEventListener('abort', onCancel);
  return {
    signal: controller.signal,
    resetStallTimer() {
      clearTimeout(stallTimer);
      stallTimer = setTimeout(onStall, DOWNLOAD_STALL_TIMEOUT_MS);
    },
    /** Also closes the connection of a reply whose body was never read. */
    end() {
      clearTimeout(stallTimer);
      cancel.removeEventListener('abort', onCancel);
      controller.abort();
    },
  };
}

async function requestPackage(url: string, signal: AbortSignal) {
  const { ok, status, body, headers } = await fetch(url, { credentials: 'omit', redirect: 'error', signal });
  if (!ok) throw new Error(`Update download failed with status ${status}`);
  if (!body) throw new Error('Update download response has no body');
  // The length of a compressed reply says nothing of the bytes that come out of it.
  const isCompressed = (headers.get('content-encoding') ?? 'identity') !== 'identity';
  return { body, length: isCompressed ? undefined : parseContentLength(headers.get('content-length')) };
}

function parseContentLength(header: string | null): number | undefined {
  if (header === null) return undefined;
  const length = Number(header);
  if (!Number.isSafeInteger(length) || length <= 0) throw new Error('Update download content-length is invalid');
  checkSize(length);
  return length;
}

function checkSize(bytes: number, announced = Number.POSITIVE_INFINITY): void {
  if (bytes > MAX_UPDATE_PACKAGE_BYTES) throw new Error('Update download package is too large');
  if (bytes > announced) throw new Error('Update download exceeded content-length');
}

/** Reports each whole percent once and stops at 99: 100 means that the package has been verified. */
function progressReporter(length: number | undefined, onProgress: DownloadOptions['onProgress']) {
  let lastPercent: number | undefined;
  return (received: number) => {
    if (length === undefined) return onProgress({ percent: -1, downloadedBytes: received });
    const percent = Math.min(99, Math.floor((received / length) * 100));
    if (percent !== lastPercent) onProgress(percent);
    lastPercent = percent;
  };
}
