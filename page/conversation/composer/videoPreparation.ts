import type { ZunoDesktopBridge } from '@shared/desktopRecords';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { getDesktopVideoBridge, isDesktopPowered } from '@/framework/desktop/desktopBridge';
import { getSendOriginalVideo } from '@/framework/desktop/sendOriginalVideo';
import { t } from '@/framework/text/i18n';
import { wait } from '@/im/services/wait';
import { systemClock } from '@/imClient/clock';
import type { AttachmentFile, ComposerTopAttachment } from '../contracts';
import type { AttachmentStore } from './parts/attachmentStore';
import { readVideoCover } from './videoCover';

export const VIDEO_COMPRESS_THRESHOLD_BYTES = 8 * 1024 * 1024;
const PATH_PATIENCE = { tries: 40, pauseMs: 50 };

/** Gives each video of the strip its cover, and has the shell compress the large ones. A failure keeps the original. */
export class VideoPreparation {
  readonly #store: AttachmentStore;
  /** By id. */
  readonly #compressions = new Map<string, Promise<void>>();
  /** Those of them that a send has taken out of the strip. */
  readonly #taken = new Map<string, ComposerTopAttachment>();

  constructor(store: AttachmentStore) {
    this.#store = store;
  }

  /** For a send, as it takes these files. Settles when each of them is as it should go out. */
  async whenCompressed(files: readonly ComposerTopAttachment[]): Promise<void> {
    const awaited = files.filter(({ id }) => this.#compressions.has(id));
    for (const video of awaited) this.#taken.set(video.id, video);
    await Promise.all(awaited.map(({ id }) => this.#compressions.get(id)));
  }

  start(video: AttachmentFile): void {
    void this.#showCover(video);
    if (video.file.size <= VIDEO_COMPRESS_THRESHOLD_BYTES) return;
    const bridge = getDesktopVideoBridge();
    if (bridge && !getSendOriginalVideo()) this.#compressions.set(video.id, this.#compress(video, bridge));
    else if (!bridge && !isDesktopPowered()) toast.warning(t('base.messageInput.video.webLargeVideoTip'));
  }

  async #showCover({ id, file }: AttachmentFile): Promise<void> {
    const previewUrl = await readVideoCover(file);
    if (previewUrl) this.#update(id, { previewUrl });
  }

  #update(id: string, changes: Partial<ComposerTopAttachment>): void {
    const taken = this.#taken.get(id);
    if (taken) Object.assign(taken, changes);
    else this.#store.updateTop(id, changes);
  }

  async #compress({ id, file }: AttachmentFile, bridge: ZunoDesktopBridge['video']): Promise<void> {
    this.#update(id, { compressPercent: 0 });
    const complain = beginDeed('base.messageInput.video.compressFailed', file.name);
    const stopListening = bridge.onProgress(({ jobId, percent }) => {
      if (jobId === id) this.#update(id, { compressPercent: Math.round(percent) });
    });
    try {
      const inputPath = await diskPathOf(file);
      // Handing over the bytes stops the page for seconds, so only a video that lies on no disk goes that way.
      const input = inputPath ? { inputPath } : { inputData: new Uint8Array(await file.arrayBuffer()) };
      const result = await bridge.compress({ jobId: id, name: file.name, ...input });
      if (!this.#store.hasTop(id) && !this.#taken.has(id)) return;
      if (!result.ok) return complain();
      const smaller = new File([result.data.slice()], result.name || `${file.name}.mp4`, { type: 'video/mp4' });
      this.#update(id, { file: smaller, compressedFromSize: file.size });
      void this.#showCover({ id, file: smaller });
    } catch (error) {
      console.error('[MessageInput] video compress failed', error);
    } finally {
      stopListening();
      this.#update(id, { compressPercent: undefined });
      this.#compressions.delete(id);
      this.#taken.delete(id);
    }
  }
}

/** The shell names the place of a picked or dropped file a moment after the page has first seen it. */
async function diskPathOf(file: File & { path?: string }): Promise<string | undefined> {
  for (let left = PATH_PATIENCE.tries; !file.path && left > 0; left--) await wait(systemClock, PATH_PATIENCE.pauseMs);
  return file.path;
}
