/*
 * Keeps the state of one opening of the avatar editor and saves it. A picked file passes the size
 * check, waits in `cropFile` and becomes `edit.file` once it is cut. `save` either hands a draft
 * to the caller, for a group that doesn't exist yet, or sends the file or the design to the group.
 * Converting and sending both run through `#while`, which lets in one at a time, and the view
 * hears of changes by `notifyListener`.
 */
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { fetchCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { type TextKey, t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { Channel } from '@/imClient/records';
import { canvasToPngFile, isAvatarFileTooLarge } from '../profile/avatar/avatarFile';
import {
  type AvatarEdit,
  customAvatarChange,
  draftOf,
  type GroupAvatarDraft,
  type GroupAvatarValues,
  startOfEdit,
  withForm,
} from './avatarDraft';

/** Choosing, cutting and storing a picture are one deed. */
const FAILED = 'base.channelAvatar.updateFailedRetry';
/**
 * `log` is for the console, `text` for the user. `save` chooses between `upload` and `update` by
 * whether it sends a file.
 */
const FAILURES = {
  crop: { log: 'Avatar crop failed:', text: 'base.channelAvatar.imageProcessFailedRetry' },
  upload: { log: 'Avatar upload failed:', text: 'base.channelAvatar.uploadFailedRetry' },
  update: { log: 'Custom avatar update failed:', text: 'base.channelAvatar.updateFailedRetry' },
} as const;

/** Saves to a group, or hands the choice back for one that doesn't exist yet. */
export type AvatarTarget =
  { channel: Channel } | { initialUploadFile?: File; onDraftSave(draft: GroupAvatarDraft): void };

/** One opening of the editor of a group's avatar. Nothing is sent before `save`. */
export class ChannelAvatarVM extends ProviderListener {
  edit: AvatarEdit;
  /** The picture in the crop step. */
  cropFile: File | undefined;
  /**
   * Undefined when idle. Only `#while` sets it, and `cancel` refuses to close as long as it is
   * set.
   */
  busy: 'converting' | 'saving' | undefined;

  readonly #values: GroupAvatarValues;
  readonly #target: AvatarTarget;
  readonly #onClose: () => void;
  readonly #initialFile: File | undefined;

  constructor(values: GroupAvatarValues, target: AvatarTarget, onClose: () => void) {
    super();
    this.#values = values;
    this.#target = target;
    this.#onClose = onClose;
    // Stays undefined for an existing group, so there any file in the edit counts as new.
    this.#initialFile = 'channel' in target ? undefined : target.initialUploadFile;
    this.edit = { ...startOfEdit(values), file: this.#initialFile };
  }

  get hasNewDesign(): boolean {
    return customAvatarChange(this.#values, this.edit) !== undefined;
  }

  /**
   * Compares the objects, not their contents: a picture cut from the initial file counts as new,
   * even if nothing was cut off.
   */
  get hasNewFile(): boolean {
    return this.edit.file !== this.#initialFile;
  }

  /**
   * An arrow in a field keeps its `this` when the view passes it on as a bare callback.
   * `pickFile`, `acceptCrop` and `save` are plain methods and have to be called on the view model.
   */
  readonly changeForm = (change: Partial<AvatarEdit>): void => {
    this.edit = withForm(this.#values, this.edit, change);
    this.notifyListener();
  };

  /**
   * A file that is too large never reaches the crop step, and the edit keeps the picture it had.
   */
  pickFile(file: File): void {
    const complain = beginDeed(FAILED);
    if (isAvatarFileTooLarge(file)) complain(t('base.channelAvatar.fileTooLarge'));
    else this.#crop(file);
  }

  readonly cancelCrop = (): void => this.#crop(undefined);

  /**
   * For a picture the crop dialog can't load. It leaves the crop step, while `edit` stays as it
   * was.
   */
  readonly refuseFile = (): void => {
    beginDeed(FAILED)(t('base.channelAvatar.imageProcessFailedRetry'));
    this.#crop(undefined);
  };

  async acceptCrop(picture: File | HTMLCanvasElement): Promise<void> {
    await this.#while('converting', FAILURES.crop, async () => {
      const file = picture instanceof File ? picture : await canvasToPngFile(picture, 'channelAvatarPicture.png');
      this.edit = { ...this.edit, file };
      // Cleared only after the conversion, so a failure leaves the crop dialog open for another
      // try. The view learns of both changes when `#while` ends.
      this.cropFile = undefined;
    });
  }

  async save(): Promise<void> {
    const target = this.#target;
    const { file } = this.edit;
    const change = customAvatarChange(this.#values, this.edit);
    if (!('channel' in target)) {
      target.onDraftSave(draftOf(this.edit));
      this.#onClose();
      return;
    }
    const { channel } = target;
    const { channelDataSource } = ZERuv.dataSource;
    // A file goes first: if there is one it is uploaded, and `change` isn't sent. Without a file
    // and without a change, `send` is undefined and the editor just closes, with no request and no
    // tracking.
    const send = file
      ? () => channelDataSource.uploadGroupAvatar(channel, file)
      : change && (() => channelDataSource.updateChannelAvatarCustom(channel, change));
    if (!send) return this.cancel();

    await this.#while('saving', file ? FAILURES.upload : FAILURES.update, async () => {
      await send();
      ZERuv.shared.changeChannelAvatarTag(channel);
      // Not awaited. The avatar is already stored at this point, so a failed refresh is only
      // logged; it neither delays closing nor counts as a failed save.
      fetchCurrentImChannelInfo(channel).catch((error) =>
        console.warn('[ChannelAvatar] fetchChannelInfo failed', error),
      );
      Zoz.shared.track('group_avatar_edited');
      this.#onClose();
    });
  }

  readonly cancel = (): void => {
    if (!this.busy) this.#onClose();
  };

  #crop(file: File | undefined): void {
    this.cropFile = file;
    this.notifyListener();
  }

  /**
   * Runs one slow step at a time. A call that comes while another is running returns without doing
   * its work, so a second click on save sends nothing twice. Failures end here, logged and shown,
   * and `busy` is cleared after them too, so the user can try again.
   */
  async #while(
    busy: typeof this.busy,
    failure: { log: string; text: TextKey },
    work: () => Promise<void>,
  ): Promise<void> {
    if (this.busy) return;
    this.busy = busy;
    const complain = beginDeed(FAILED);
    // Tells the view before the work starts, so that it can lock its controls in the meantime.
    this.notifyListener();
    try {
      await work();
    } catch (error) {
      console.error(failure.log, error);
      complain(t(failure.text));
    }
    this.busy = undefined;
    this.notifyListener();
  }
}
