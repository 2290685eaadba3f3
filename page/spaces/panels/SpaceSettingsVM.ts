import type { ConfirmOptions } from '@/framework/controls/ConfirmDialog';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { type ConfirmHandle, vzConfirm } from '@/framework/controls/vzConfirm';
import { cutText } from '@/framework/format/cutText';
import { type DictationTarget, type TextRange, withTranscription } from '@/framework/format/dictatedText';
import { type TextKey, t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { SpaceRecord } from '@/im/spaces/spaceRecords';
import { SpaceService } from '@/im/spaces/spaceService';
import { MAX_SPACE_DESCRIPTION_LENGTH } from '../spaceLimits';

export interface SpaceSettingsHost {
  /** Its role is the signed-in user's. */
  space: Pick<SpaceRecord, 'space_id' | 'name' | 'description' | 'role'>;
  onClose: () => void;
  onMembersClick: () => void;
  /** The space was saved, left or disbanded. The host hears of it even when the panel has gone meanwhile. */
  onSpaceUpdated: () => void;
}

export class SpaceSettingsVM extends ProviderListener {
  name: string;
  description: string;
  saving = false;
  inviteCode = '';
  inviteLoading = false;

  readonly #spaceId: string;
  readonly #host: () => SpaceSettingsHost;
  readonly #service: SpaceService;
  #confirmation: ConfirmHandle | undefined;

  constructor(host: () => SpaceSettingsHost, service = SpaceService.shared) {
    super();
    const { space } = host();
    this.name = space.name;
    this.description = space.description ?? '';
    this.#spaceId = space.space_id;
    this.#host = host;
    this.#service = service;
  }

  override didUnMount(): void {
    this.#confirmation?.destroy();
  }

  setName(text: string): void {
    this.name = text;
    this.notifyListener();
  }

  setDescription(text: string): void {
    this.description = cutText(text, MAX_SPACE_DESCRIPTION_LENGTH);
    this.notifyListener();
  }

  /** `range` is the selection or the cursor at the time when the recording started. */
  handleVoiceTranscribed(text: string, target: DictationTarget, range?: TextRange): void {
    this.setDescription(withTranscription(this.description, text, target, range, MAX_SPACE_DESCRIPTION_LENGTH));
  }

  async handleSave(): Promise<void> {
    if (this.saving) return;
    const fields = { name: this.name.trim(), description: this.description.trim() };
    const complain = beginDeed('base.spaceSettings.saveFailed');
    if (!fields.name) return complain(t('base.spaceSettings.validation.nameRequired'), { tone: 'warning' });
    this.saving = true;
    this.notifyListener();
    const saving = this.#service.updateSpace(this.#spaceId, fields);
    await this.#report(saving, 'base.spaceSettings.saveSuccess', 'base.spaceSettings.saveFailed');
    this.saving = false;
    this.notifyListener();
  }

  async handleInvite(): Promise<void> {
    if (this.inviteLoading) return;
    const complain = beginDeed('base.spaceSettings.inviteGenerateFailed');
    this.inviteLoading = true;
    this.notifyListener();
    try {
      this.inviteCode = (await this.#service.createInvite(this.#spaceId)).invite_code;
    } catch {
      complain();
    }
    this.inviteLoading = false;
    this.notifyListener();
  }

  handleLeave(): void {
    this.#confirmParting(() => this.#service.leaveSpace(this.#spaceId), 'base.spaceSettings.leaveSuccess', {
      title: t('base.spaceSettings.leaveTitle'),
      content: t('base.spaceSettings.leaveContent'),
    });
  }

  handleDisband(): void {
    this.#confirmParting(() => this.#service.disbandSpace(this.#spaceId), 'base.spaceSettings.disbandSuccess', {
      title: t('base.spaceSettings.disbandTitle'),
      content: t('base.spaceSettings.disbandContent'),
      okText: t('base.spaceSettings.disbandAction'),
      okType: 'danger',
    });
  }

  #confirmParting(send: () => Promise<unknown>, doneText: TextKey, question: ConfirmOptions): void {
    this.#confirmation = vzConfirm({
      ...question,
      onOk: async () => {
        const done = await this.#report(send(), doneText, 'base.spaceSettings.operationFailed');
        if (done) this.#host().onClose();
      },
    });
  }

  /** Tells the user how a change of the space went, and the host that it happened. */
  async #report(change: Promise<unknown>, doneText: TextKey, failedText: TextKey): Promise<boolean> {
    const complain = beginDeed(failedText);
    try {
      await change;
    } catch {
      complain();
      return false;
    }
    toast.success(t(doneText));
    this.#host().onSpaceUpdated();
    return true;
  }
}
