/*
 * Keeps the user's stickers for the panel, with the state of their loading and of an upload.
 * Changes to these fields go through one method that also notifies the listeners. A successful
 * upload or deletion doesn't edit the list: it is announced on the bus, and each mounted model
 * that has asked before loads its list again, the announcing one included. That is why a model
 * must be mounted before it uploads or deletes.
 */
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { isNotFound } from '@/framework/rest/normalizeApiError';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { Sticker } from '@/im/sources/commonDataSource';
import { refusalOfStickerFile } from './stickerRules';

type Dimensions = { width: number; height: number };

/** The user's own stickers. Nothing is asked for before they are first looked at. */
export class StickerListVM extends ProviderListener {
  stickers: Sticker[] = [];
  /**
   * Stays 'loaded' during a reload, so the old stickers remain in view until the new ones arrive.
   */
  status: 'unasked' | 'loading' | 'loaded' | 'failed' = 'unasked';
  uploading = false;

  readonly #readDimensions: (file: File) => Promise<Dimensions | undefined>;
  readonly #latest = new LatestAnswer();
  /** Present while mounted. */
  #stopListening?: () => void;
  /** The load that the last announced change has started. */
  #refresh?: Promise<void>;

  constructor(readDimensions = readStickerImageDimensions) {
    super();
    this.#readDimensions = readDimensions;
  }

  override didMount(): void {
    this.#stopListening = subscribeBus('stickers-updated', () => {
      if (this.status !== 'unasked') this.#refresh = this.requestStickers();
    });
  }

  override didUnMount(): void {
    this.#stopListening?.();
    // Its absence also tells an upload still under way that the list is gone.
    this.#stopListening = undefined;
  }

  ensureLoaded(): void {
    if (this.status === 'unasked' || this.status === 'failed') void this.requestStickers();
  }

  /**
   * Reloads quietly: a failure here leaves the old list standing, whereas requestStickers would
   * turn the status to 'failed'.
   */
  override renew(): void {
    if (this.status === 'loaded') void this.#load(() => {});
  }

  /**
   * An arrow function in a field keeps its `this` when it is handed over bare, as the retry button
   * does.
   */
  readonly requestStickers = (): Promise<void> => {
    if (this.status !== 'loaded') this.#change({ status: 'loading' });
    return this.#load(() => this.#change({ status: 'failed' }));
  };

  #load(onFailure: () => void): Promise<void> {
    return this.#latest.run(
      () => ZERuv.dataSource.commonDataSource.userStickers(),
      ({ list }) => this.#change({ stickers: list, status: 'loaded' }),
      onFailure,
    );
  }

  async upload(file: File): Promise<void> {
    const { remoteConfig, dataSource } = ZERuv;
    if (!remoteConfig.stickerCustomEnabled || this.uploading) return;
    const complain = beginDeed('base.sticker.addFailed');
    const refusal = refusalOfStickerFile(file, remoteConfig.stickerUploadLimits);
    if (refusal) return complain(refusal);

    // Set before the first await, so a second call made meanwhile stops at the check above.
    this.#change({ uploading: true });
    try {
      // A picture that can't be decoded here is left for the service to judge.
      const { width = 0, height = 0 } = (await this.#readDimensions(file)) ?? {};
      // Time has passed while the picture was decoded: the list may have been unmounted or the
      // feature switched off. Nothing has been sent yet, and `finally` still resets the flag.
      if (!this.#stopListening || !remoteConfig.stickerCustomEnabled) return;
      const dimension = remoteConfig.stickerUploadLimits.maxDimension;
      // The longer side decides. With a limit of 512, a picture of 600 by 300 is refused; one that
      // couldn't be decoded counts as 0 by 0 and passes.
      if (Math.max(width, height) > dimension) {
        return complain(t('base.sticker.dimensionTooLarge', { values: { dimension } }));
      }
      await dataSource.commonDataSource.addSticker(await dataSource.commonDataSource.uploadSticker(file));
      // Awaited inside the try, so the add button stays busy until this list has been loaded
      // again.
      await this.#announceChange();
    } catch {
      complain();
    } finally {
      this.#change({ uploading: false });
    }
  }

  async remove({ sticker_id }: Sticker): Promise<void> {
    const complain = beginDeed('base.sticker.deleteFailed', sticker_id);
    try {
      await ZERuv.dataSource.commonDataSource.deleteSticker(sticker_id);
    } catch (failure) {
      // One that is gone already was deleted in another window or on another device.
      if (!isNotFound(failure)) return complain();
    }
    // Also reached after a 404, so that the lists drop a sticker that no longer exists.
    await this.#announceChange();
  }

  /** Every list in the page shows the same stickers: a thread's beside this one, or that of the chat opened meanwhile. */
  #announceChange(): Promise<void> | undefined {
    ZERuv.mittBus.emit('stickers-updated');
    // This model's own bus handler has to have run within the emit for this to be the new load. It
    // is undefined if the list was never asked for.
    return this.#refresh;
  }

  #change(changes: Partial<Pick<StickerListVM, 'stickers' | 'status' | 'uploading'>>): void {
    Object.assign(this, changes);
    this.notifyListener();
  }
}

async function readStickerImageDimensions(file: File): Promise<Dimensions | undefined> {
  const bitmap = await createImageBitmap(file).catch(() => undefined);
  const dimensions = bitmap && { width: bitmap.width, height: bitmap.height };
  // The size is copied first, since a closed bitmap reports 0 by 0.
  bitmap?.close();
  return dimensions;
}
