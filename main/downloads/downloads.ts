/*
 * Pairs downloads that the page asks for with those that the session later reports, and decides
 * where each is saved. A request waits in a set until a download of its address arrives or its
 * time runs out. A matched download is saved to a free name or through a dialog, and its progress
 * and end go back to the window that asked. A download without a request gets a dialog and sends
 * no status.
 */
import { lstatSync, mkdirSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { Download, PlatformWindow } from '@platform/types';
import { IPC_DOWNLOAD_STATUS, IPC_DOWNLOAD_URL } from '@shared/channels';
import type { DownloadSettings, DownloadStatusEvent } from '@shared/desktopRecords';
import { parseHttpUrl } from '../addresses';
import { rejectWith, sendToPage } from '../pageChannels';
import type { Shell } from '../shell';
import { isFilledText } from '../values';
import { firstFreeName, sanitizeDownloadFilename } from './filenames';

const REQUEST_TTL_MS = 60_000;

/** What the page asked for, until the session reports a download of that address. */
interface DownloadRequest {
  id: string;
  /**
   * In normalized form, because it is compared as plain text with what the session reports.
   */
  address: string;
  window: PlatformWindow;
  filename: string;
  saveAs: boolean;
  expiry: NodeJS.Timeout;
}

/**
 * Looks at the entry itself and follows no link, so a symbolic link whose target is gone still
 * counts as taken.
 */
const exists = (path: string) => lstatSync(path, { throwIfNoEntry: false }) !== undefined;

type Status = Omit<DownloadStatusEvent, 'id' | 'filename'> & { filename?: string };

/**
 * The status is spread last, so a file name in it replaces the requested one.
 */
function report({ window, id, filename }: DownloadRequest, status: Status): void {
  sendToPage(window, IPC_DOWNLOAD_STATUS, { id, filename, ...status });
}

export function setUpDownloads(
  { platform, channels, lifecycle }: Shell,
  currentSettings: () => DownloadSettings,
): void {
  /** In the order of arrival. */
  const pendingDownloads = new Set<DownloadRequest>();
  /** The paths that the dialogs propose. */
  const proposedPaths = new WeakMap<Download, string>();

  // Tries the download's own address first and then its redirects. Among equal addresses the
  // oldest request wins. Taking it also stops its timer, so a request ends either matched or
  // expired.
  function takeRequest({ address, redirectChain }: Download): DownloadRequest | undefined {
    for (const candidate of [address, ...redirectChain]) {
      const request = [...pendingDownloads].find((pending) => pending.address === candidate);
      if (!request) continue;
      pendingDownloads.delete(request);
      clearTimeout(request.expiry);
      return request;
    }
    return undefined;
  }

  /** Until a download ends, no file keeps the next one from taking its name, whether the shell or the user chose it. */
  const isReserved = (path: string) =>
    [...lifecycle.runningDownloads].some((download) => (download.savePath() || proposedPaths.get(download)) === path);

  function findFreePath(filename: string, isTaken: (path: string) => boolean): string {
    const { directory } = currentSettings();
    return join(
      directory,
      firstFreeName(filename, (name) => isTaken(join(directory, name))),
    );
  }

  /** The dialog itself asks about a file that it would replace. */
  function ask(download: Download, filename: string): void {
    // This download has neither a save path nor a proposal yet, so it cannot block a name for
    // itself.
    const path = findFreePath(filename, isReserved);
    proposedPaths.set(download, path);
    download.presetSaveDialog(path);
  }

  function save(download: Download, request: DownloadRequest): void {
    const { directory, askBeforeSaving } = currentSettings();
    let userMayCancel = false;
    let path: string | undefined;

    download.on('updated', (progress) => report(request, { state: 'progress', ...progress }));
    // Attached before a place is sought, because the cancel in the catch block below must be
    // reported as well.
    download.once('done', (outcome) => {
      const isFailure = outcome === 'interrupted' || (outcome === 'cancelled' && !userMayCancel);
      report(request, { state: isFailure ? 'failed' : outcome, filename: basename(path ?? request.filename) });
    });

    try {
      if (request.saveAs || askBeforeSaving) {
        ask(download, request.filename);
        // Set only once the dialog is arranged: if that throws, the resulting cancel still counts
        // as a failure.
        userMayCancel = true;
      } else {
        mkdirSync(directory, { recursive: true });
        // Names are tried against running downloads and the disk, since no dialog will ask before
        // a file is replaced.
        path = findFreePath(request.filename, (taken) => isReserved(taken) || exists(taken));
        download.setSavePath(path);
        report(request, { state: 'started', filename: basename(path) });
      }
    } catch (error) {
      console.warn('[download] no place to save the file:', error);
      // Ends the download with "cancelled", which the listener above reports as "failed".
      download.cancel();
    }
  }

  platform.session.on('download', (download) => {
    const request = takeRequest(download);
    if (request) save(download, request);
    else ask(download, sanitizeDownloadFilename(download.suggestedName));
  });

  const refuse = rejectWith('invalid download URL');
  channels.handle(
    IPC_DOWNLOAD_URL,
    (window, value, filename, id, saveAs) => {
      if (typeof value !== 'string') return refuse();
      const address = new URL(value).href;
      if (!parseHttpUrl(address)) return refuse();

      const request: DownloadRequest = {
        id: isFilledText(id) ? id : `${Date.now()}-${Math.random().toString(36).slice(2)}`,
        address,
        window,
        filename: sanitizeDownloadFilename(filename),
        saveAs: saveAs === true,
        expiry: setTimeout(() => {
          pendingDownloads.delete(request);
          report(request, { state: 'expired', filename: '' });
        }, REQUEST_TTL_MS).unref(),
      };
      // Has to come before the start, so that the session's report finds the request waiting.
      pendingDownloads.add(request);
      window.contents.startDownload(address);
      return request.id;
    },
    refuse,
  );
}
