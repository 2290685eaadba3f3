import type { ZunoDesktopBridge } from '@shared/desktopRecords';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { getDesktopVideoBridge, isDesktopPowered } from '@/framework/desktop/desktopBridge';
import { getSendOriginalVideo } from '@/framework/desktop/sendOriginalVideo';
import { t } from '@/framework/text/i18n';
import { wait } from '@/im/services/wait';
import { systemClock } from '@/imClient/clock';
import type { AttachmentFile } from '../contracts';
import type { AttachmentStore } from './parts/attachmentStore';
import { readVideoCover } from './videoCover';

export const VIDEO_COMPRESS_THRESHOLD_BYTES = 8 * 1024 * 1024;
const PATH_PATIENCE = { tries: 40, pauseMs: 50 };

/** Gives each video of the strip its cover, and has the shell compress the large ones. A failure keeps the original. */
export class VideoPreparation {
  readonly #store: AttachmentStore;

  constructor(store: AttachmentStore) {
    this.#store = store;
  }

  /** A video that was removed meanwhile holds nothing up. */
  get isCompressing(): boolean {
    return this.#store.top.some(({ compressPercent }) => compressPercent !== undefined);
  }

  whenCompressed(): Promise<void> {
    return new Promise((resolve) => {
      const stop = this.#store.addListener(() => {
        if (this.isCompressing) return;
        stop();
        resolve();
      });
    });
  }

  start(video: AttachmentFile): void {
    void this.#showCover(video);
    if (video.file.size <= VIDEO_COMPRESS_THRESHOLD_BYTES) return;
    const bridge = getDesktopVideoBridge();
    if (bridge && !getSendOriginalVideo()) void this.#compress(video, bridge);
    else if (!bridge && !isDesktopPowered()) toast.warning(t('base.messageInput.video.webLargeVideoTip'));
  }

  async #showCover({ id, file }: AttachmentFile): Promise<void> {
    const previewUrl = await readVideoCover(file);
    if (previewUrl) this.#store.updateTop(id, { previewUrl });
  }

  async #compress({ id, file }: AttachmentFile, bridge: ZunoDesktopBridge['video']): Promise<void> {
    const store = this.#store;
    store.updateTop(id, { compressPercent: 0 });
    const complain = beginDeed('base.messageInput.video.compressFailed', file.name);
    const stopListening = bridge.onProgress(({ jobId, percent }) => {
      if (jobId === id) store.updateTop(id, { compressPercent: Math.round(percent) });
    });
    try {
      const inputPath = await diskPathOf(file);
      // Handing over the bytes stops the page for seconds, so only a video that lies on no disk goes that way.
      const input = inputPath ? { inputPath } : { inputData: new Uint8Array(await file.arrayBuffer()) };
      const result = await bridge.compress({ jobId: id, name: file.name, ...input });
      if (!store.hasTop(id)) return;
      if (!result.ok) return complain();
      const smaller = new File([result.data.slice()], result.name || `${file.name}.mp4`, { type: 'video/mp4' });
      store.updateTop(id, { file: smaller, compressedFromSize: file.size });
      void this.#showCover({ id, file: smaller });
    } catch (error) {
      console.error('[MessageInput] video compress failed', error);
    } finally {
      stopListening();
      store.updateTop(id, { compressPercent: undefined });
    }
  }
}

/** The shell names the place of a picked or dropped file a moment after the page has first seen it. */
async function diskPathOf(file: File & { path?: string }): Promise<string | undefined> {
  for (let left = PATH_PATIENCE.tries; !file.path && left > 0; left--) await wait(systemClock, PATH_PATIENCE.pauseMs);
  return file.path;
}
