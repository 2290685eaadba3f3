/*
 * Gathers what the download code needs from the page in one object, so that a caller can pass a
 * substitute. The download functions build the default anew for each call, and then choose between
 * the shell, the file picker and a plain link by which optional members are present.
 */
import type { DesktopIpcBridge } from '@shared/desktopRecords';
import { Zoz } from '../analytics/zoz';
import { toast } from '../controls/toast';
import { getDesktopIpcBridge, isDesktopPowered } from '../desktop/desktopBridge';
import { APIClient } from '../rest/apiClient';

/**
 * The part of the browser's writable file stream that saving uses. What was written reaches the
 * chosen file on close, while abort discards it.
 */
export interface WritableFile {
  write(chunk: Uint8Array<ArrayBuffer>): Promise<void>;
  close(): Promise<void>;
  abort(reason?: unknown): Promise<void>;
}

type SaveFilePicker = (options: { suggestedName: string }) => Promise<{ createWritable(): Promise<WritableFile> }>;

declare global {
  interface Window {
    /**
     * Optional, because not every browser has this picker.
     */
    showSaveFilePicker?: SaveFilePicker;
  }
}

/** What a download needs of its surroundings. */
export interface DownloadHost {
  api: Pick<APIClient, 'get'>;
  /** Only in the desktop host. */
  ipc: Pick<DesktopIpcBridge, 'invoke' | 'on' | 'removeListener'> | undefined;
  /** Only where the browser has one. */
  pickSaveFile: SaveFilePicker | undefined;
  toast: Pick<typeof toast, 'success'>;
  trackDownloaded(fileType: string): void;
}

/**
 * The ipc is left out unless the shell's flag is set. The picker is bound to the window, as
 * browsers refuse such a method when it is called on another object.
 */
export function pageDownloadHost(): DownloadHost {
  return {
    api: APIClient.shared,
    ipc: isDesktopPowered() ? getDesktopIpcBridge() : undefined,
    pickSaveFile: window.showSaveFilePicker?.bind(window),
    toast,
    trackDownloaded: (fileType) => Zoz.shared.track('message_file_downloaded', { file_type: fileType }),
  };
}
