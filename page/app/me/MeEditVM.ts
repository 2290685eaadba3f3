import { canvasToPngFile, isAvatarFileTooLarge, isGifImageFile } from '@/contacts/profile/avatar/avatarFile';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { KeptInput } from '@/framework/leaving/kept/KeptInput';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { MeInfoVM, Sex } from './MeInfoVM';

const CROPPED_AVATAR_NAME = 'profilePicture.png';
const AVATAR_FAILED = 'base.channelAvatar.uploadFailedRetry';

type MeDialog = { kind: 'qrCode' | 'sex' } | { kind: 'avatarCrop' | 'avatarPreview'; file: File };

interface MeEditState {
  /** Present while the name is being edited. */
  nameDraft?: string;
  dialog?: MeDialog;
  savingName?: boolean;
  savingSex?: boolean;
  uploadingAvatar?: boolean;
}

/** What the user is in the middle of in the Me panel: a name being typed, an open dialog, a request on its way. */
export class MeEditVM extends ProviderListener {
  state: MeEditState = {};
  readonly keptName = new KeptInput<string>('own-name');

  readonly #me: MeInfoVM;
  #mounted = false;

  constructor(me: MeInfoVM) {
    super();
    this.#me = me;
  }

  override didMount(): void {
    this.#mounted = true;
  }

  override didUnMount(): void {
    this.#mounted = false;
  }

  reset(): void {
    this.state = {};
    this.notifyListener();
  }

  showDialog(kind: 'qrCode' | 'sex'): void {
    this.#patch({ dialog: { kind } });
  }

  /** A dialog stays while its request runs. */
  readonly closeDialog = (): void => {
    if (!this.state.savingSex && !this.state.uploadingAvatar) this.#patch({ dialog: undefined });
  };

  editName(): void {
    this.#patch({ nameDraft: this.keptName.take() ?? this.#me.name });
  }

  /** Undefined ends the editing. */
  setNameDraft(nameDraft: string | undefined): void {
    this.#patch({ nameDraft });
  }

  async saveName(): Promise<void> {
    const { nameDraft = '', savingName } = this.state;
    if (savingName) return;
    const complain = beginDeed('base.me.updateFailed');
    if (!nameDraft.trim()) return complain(t('base.me.nameRequired'));
    const isCurrent = this.#begin({ savingName: true });
    const saved = await this.keptName.save(nameDraft, () => this.#me.updateName(nameDraft));
    if (isCurrent()) this.#patch({ savingName: false, ...(saved && { nameDraft: undefined }) });
  }

  async chooseSex(sex: Sex): Promise<void> {
    if (this.state.savingSex) return;
    if (sex === this.#me.sex) return this.closeDialog();
    const isCurrent = this.#begin({ savingSex: true });
    const saved = await this.#me.updateSex(sex);
    if (isCurrent()) this.#patch({ savingSex: false, ...(saved && { dialog: undefined }) });
  }

  pickAvatar(file: File): void {
    const complain = beginDeed(AVATAR_FAILED);
    if (isAvatarFileTooLarge(file)) complain(t('base.channelAvatar.fileTooLarge'));
    else this.#patch({ dialog: { kind: isGifImageFile(file) ? 'avatarPreview' : 'avatarCrop', file } });
  }

  /** The picked file has turned out not to be a picture. */
  readonly refuseAvatar = (): void => {
    beginDeed(AVATAR_FAILED)(t('base.channelAvatar.imageProcessFailedRetry'));
    this.closeDialog();
  };

  /** A picked file as it is, or the crop of one. */
  async saveAvatar(picture: File | HTMLCanvasElement): Promise<void> {
    if (this.state.uploadingAvatar) return;
    const isCurrent = this.#begin({ uploadingAvatar: true });
    const complain = beginDeed(AVATAR_FAILED);
    const failureText = await this.#upload(picture, isCurrent);
    if (failureText) complain(failureText);
    if (!isCurrent()) return;
    if (failureText) {
      this.#patch({ uploadingAvatar: false });
    } else {
      this.#me.markAvatarChanged();
      toast.success(t('base.me.avatarUpdated'));
      this.#patch({ uploadingAvatar: false, dialog: undefined });
    }
  }

  /** Answers what went wrong, if anything. */
  async #upload(picture: File | HTMLCanvasElement, isCurrent: () => boolean): Promise<string | undefined> {
    let file: File | undefined;
    try {
      file = picture instanceof File ? picture : await canvasToPngFile(picture, CROPPED_AVATAR_NAME);
      if (isCurrent()) await this.#me.uploadAvatar(file);
      return undefined;
    } catch {
      return t(file ? 'base.channelAvatar.uploadFailedRetry' : 'base.channelAvatar.imageProcessFailedRetry');
    }
  }

  /** Starts a step that waits. The check it answers holds while the panel is open and shows the same user. */
  #begin(busy: MeEditState): () => boolean {
    const { uid } = this.#me;
    this.#patch(busy);
    return () => this.#mounted && this.#me.uid === uid;
  }

  #patch(changes: MeEditState): void {
    this.state = { ...this.state, ...changes };
    this.notifyListener();
  }
}
