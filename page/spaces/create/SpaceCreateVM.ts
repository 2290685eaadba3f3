import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { t } from '@/framework/text/i18n';
import { forgetMySpaces } from '@/im/spaces/mySpaces';
import { SpaceJoinMode } from '@/im/spaces/spaceRecords';
import { SpaceService } from '@/im/spaces/spaceService';
import { RequestVM } from '../RequestVM';

export interface SpaceCreateHost {
  onClose: () => void;
  /** Gets the new space's id. The dialog stays open with the invite link. */
  onSuccess: (spaceId: string) => void;
}

interface SpaceForm {
  name: string;
  description: string;
  joinMode: number;
}

interface CreatedSpace {
  spaceId: string;
  /** Absent when only the invitation failed. */
  inviteUrl?: string;
}

const EMPTY_FORM: SpaceForm = { name: '', description: '', joinMode: SpaceJoinMode.open };

export class SpaceCreateVM extends RequestVM {
  form = EMPTY_FORM;
  /** The link of the space just created. While it is set, the dialog shows it in place of the form. */
  inviteUrl = '';

  readonly #host: () => SpaceCreateHost;
  readonly #spaces: SpaceService;

  constructor(host: () => SpaceCreateHost, spaces = SpaceService.shared) {
    super();
    this.#host = host;
    this.#spaces = spaces;
  }

  edit(changes: Partial<SpaceForm>): void {
    this.form = { ...this.form, ...changes };
    this.notifyListener();
  }

  async create(): Promise<void> {
    const complain = beginDeed('base.spaceCreate.failed');
    if (!this.form.name.trim()) return complain(t('base.spaceCreate.nameRequired'), { tone: 'warning' });
    await this.submit(
      () => this.#requestSpace(this.form),
      (created) => this.#afterCreation(created),
      complain,
    );
  }

  /** A creation cannot be called back, so the dialog stays until it knows the outcome. */
  close(): void {
    if (this.busy) return;
    this.inviteUrl = '';
    this.edit(EMPTY_FORM);
    this.#host().onClose();
  }

  async #requestSpace({ name, description, joinMode }: SpaceForm): Promise<CreatedSpace> {
    const { space_id } = await this.#spaces.createSpace(name.trim(), description.trim(), joinMode);
    forgetMySpaces();
    // The space exists from here on. Were this reported as a failure, the next press would create a second one.
    const invite = await this.#spaces.createInvite(space_id).catch(() => undefined);
    return { spaceId: space_id, inviteUrl: invite?.invite_url };
  }

  #afterCreation({ spaceId, inviteUrl = '' }: CreatedSpace): void {
    this.form = EMPTY_FORM;
    this.inviteUrl = inviteUrl;
    toast.success(t('base.spaceCreate.success'));
    this.#host().onSuccess(spaceId);
    if (inviteUrl) return;
    this.close();
    beginDeed('base.spaceSettings.inviteGenerateFailed')();
  }
}
