import { IPC_DOWNLOAD_STATUS, IPC_DOWNLOAD_URL } from '@shared/channels';
import type { DownloadStatusEvent } from '@shared/desktopRecords';
import { beginDeed } from '../controls/deed';
import { t } from '../text/i18n';
import { type DownloadHost, pageDownloadHost } from './downloadHost';

/** A download that stays silent for this long is no longer followed. */
const SILENCE_LIMIT_MS = 600_000;
const MAX_NAME_LENGTH = 48;
const SHORTENED_NAME_LENGTH = 45;

/** Hands a download to the shell and reports its end with a toast. False when there is no shell, or it refuses. */
export async function invokeDesktopDownload(
  url: string,
  name: string,
  fileType: string,
  saveAs: boolean,
  host: DownloadHost = pageDownloadHost(),
): Promise<boolean> {
  const { ipc, toast } = host;
  if (!ipc) return false;

  const complain = beginDeed('base.download.failed', name);
  const requestId = `${Date.now()}-${Math.random().toString(36).slice(2)}`;
  let guard = setTimeout(stopFollowing, SILENCE_LIMIT_MS);

  function stopFollowing() {
    clearTimeout(guard);
    ipc?.removeListener(IPC_DOWNLOAD_STATUS, onStatus);
  }

  function onStatus(_event: object, status?: DownloadStatusEvent) {
    if (status?.id !== requestId) return;
    if (status.state === 'started' || status.state === 'progress') {
      clearTimeout(guard);
      guard = setTimeout(stopFollowing, SILENCE_LIMIT_MS);
      return;
    }
    stopFollowing();
    const values = { filename: shorten(status.filename || name) };
    if (status.state === 'completed') {
      host.trackDownloaded(fileType);
      toast.success(t('base.download.completed', { values }), { duration: 2.5 });
    } else if (status.state === 'failed') {
      complain(t('base.download.failed', { values }), { duration: 3 });
    }
  }

  try {
    // Listening comes first: a small file may be complete before the request is answered.
    ipc.on(IPC_DOWNLOAD_STATUS, onStatus);
    await ipc.invoke(IPC_DOWNLOAD_URL, url, name, requestId, saveAs);
    return true;
  } catch (error) {
    stopFollowing();
    console.warn('[download] the shell refused, using the browser download instead', error);
    return false;
  }
}

function shorten(name: string): string {
  const characters = [...name];
  return characters.length > MAX_NAME_LENGTH ? `${characters.slice(0, SHORTENED_NAME_LENGTH).join('')}…` : name;
}
