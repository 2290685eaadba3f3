import { beginDeed } from '../controls/deed';
import { isSafeUrl } from '../format/security';
import { isCanceled } from '../rest/normalizeApiError';
import { t } from '../text/i18n';
import { invokeDesktopDownload } from './desktopDownload';
import { type DownloadHost, pageDownloadHost, type WritableFile } from './downloadHost';
import { classifyDownloadFileType } from './fileType';
import { getPresignedDownloadUrl } from './presignedUrl';
import { openSaveProgressModal } from './saveProgressModal';
import { StorageRefusal, streamToWritable } from './streamToWritable';

/** The storage has begun to answer by then. */
const FRAME_LIFE_MS = 300_000;

let frameCount = 0;

interface RemoteFile {
  name: string;
  type: string;
  crossOrigin: boolean;
  /** Asked anew for every attempt, because a presigned address expires. */
  address(): Promise<string>;
}

/** Stores a file where downloads go, without asking. An address that is not http or https is ignored. */
export async function downloadFile(url: string, name: string, host: DownloadHost = pageDownloadHost()): Promise<void> {
  const file = remoteFile(url, name, host);
  if (file) await download(file, host);
}

/** Lets the user choose the place. Where that cannot be done, or fails, the file is downloaded as usual. */
export async function saveFileAs(url: string, name: string, host: DownloadHost = pageDownloadHost()): Promise<void> {
  const file = remoteFile(url, name, host);
  if (!file) return;
  if (host.ipc && (await invokeDesktopDownload(await file.address(), name, file.type, true, host))) return;
  if (!host.pickSaveFile) return download(file, host);

  let target: { createWritable(): Promise<WritableFile> };
  try {
    target = await host.pickSaveFile({ suggestedName: name || 'download' });
  } catch (error) {
    if (isCanceled(error)) return;
    console.warn('[download] the save dialog failed, downloading instead', error);
    return download(file, host);
  }
  await saveInto(() => target.createWritable(), file, host);
}

function remoteFile(url: string, name: string, { api }: DownloadHost): RemoteFile | undefined {
  if (!url || !URL.canParse(url, location.href)) return undefined;
  const { href, origin } = new URL(url, location.href);
  if (!isSafeUrl(href)) return undefined;

  // A link's download name counts on its own origin only; elsewhere the name has to be signed into the address.
  const crossOrigin = origin !== location.origin;
  return {
    name,
    type: classifyDownloadFileType(name),
    crossOrigin,
    address: async () => (crossOrigin && name ? getPresignedDownloadUrl(href, name, api) : href),
  };
}

async function download(file: RemoteFile, host: DownloadHost): Promise<void> {
  const address = await file.address();
  if (await invokeDesktopDownload(address, file.name, file.type, false, host)) return;
  try {
    clickDownloadLink(address, file.name, file.crossOrigin);
    host.trackDownloaded(file.type);
  } catch (error) {
    console.warn('[download] the download link failed, opening the address instead', error);
    openInNewWindow(address, file.name);
  }
}

async function saveInto(
  openWritable: () => Promise<WritableFile>,
  file: RemoteFile,
  host: DownloadHost,
): Promise<void> {
  const complain = beginDeed('base.download.failed', file.name);
  const values = { filename: file.name };
  const cancellation = new AbortController();
  const progress = openSaveProgressModal(file.name, true, () => cancellation.abort());
  try {
    await streamToWritable(await file.address(), progress, openWritable, cancellation.signal);
    if (!cancellation.signal.aborted) host.trackDownloaded(file.type);
  } catch (error) {
    progress.close();
    if (cancellation.signal.aborted || isCanceled(error)) return;
    // The ordinary download would bring the refusal's text.
    if (error instanceof StorageRefusal) return complain(t('base.download.failed', { values }));
    console.warn('[download] saving failed, downloading instead', error);
    complain(t('base.download.fallback', { values }), { duration: 4 });
    await download(file, host);
  }
}

/** An address of another origin needs a frame of its own, since a failure there would replace the page. */
export function clickDownloadLink(address: string, name: string, inFrame: boolean): void {
  const link = document.createElement('a');
  link.href = address;
  link.download = name;
  if (inFrame) {
    link.target = addDownloadFrame(address, name);
    link.rel = 'noreferrer';
  }
  document.body.append(link);
  try {
    link.click();
  } finally {
    link.remove();
  }
}

/**
 * A new tab would be a pop-up for Safari, as the address was asked for since the click. What is saved never loads into
 * the frame. What does is a file that the browser shows, or an error page: it gets a tab to be seen in.
 */
function addDownloadFrame(address: string, name: string): string {
  const frame = document.createElement('iframe');
  frame.name = `download-${++frameCount}`;
  frame.hidden = true;
  frame.addEventListener('load', () => {
    if (frame.contentDocument?.URL === 'about:blank') return;
    frame.remove();
    openInNewWindow(address, name);
  });
  document.body.append(frame);
  setTimeout(() => frame.remove(), FRAME_LIFE_MS);
  return frame.name;
}

function openInNewWindow(address: string, name: string): void {
  const complain = beginDeed('base.download.failed', name);
  const opened = window.open(address, '_blank');
  if (opened) opened.opener = null;
  else complain(t('base.download.failed', { values: { filename: name } }));
}
