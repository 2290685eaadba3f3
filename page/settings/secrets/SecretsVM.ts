/*
 * Keeps the list of secrets, whether reading it failed, and which editor is open. Mounting loads
 * the list, and an edit or a deletion loads it again. There are two ways to read: load reports a
 * failure and drops the list, whereas renew leaves what is shown if it fails. Both share one
 * LatestAnswer, which is dropped on unmounting, and both hand their result to #show, which sets
 * list and flag together.
 */
import { Zoz } from '@/framework/analytics/zoz';
import { copyWithToast } from '@/framework/clipboard/copyWithToast';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { type ConfirmHandle, vzConfirm } from '@/framework/controls/vzConfirm';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { isNotFound } from '@/framework/rest/normalizeApiError';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { SecretEditorState } from './SecretEditVM';
import type { SecretListItem } from './secretRules';
import { SecretsService } from './secretsService';

const LOAD_FAILED = 'base.secrets.error.loadFailed';

export class SecretsVM extends ProviderListener {
  /** A list that is read again stays in view meanwhile, and the focus with it. */
  secrets: SecretListItem[] | undefined;
  hasFailed = false;
  editor: SecretEditorState | undefined;

  readonly #answers = new LatestAnswer();
  #confirmation: ConfirmHandle | undefined;

  constructor(editor?: SecretEditorState) {
    super();
    this.editor = editor;
  }

  override didMount(): void {
    Zoz.shared.track('settings_secrets_opened');
    void this.load();
  }

  override didUnMount(): void {
    this.#answers.drop();
    // The confirmation is opened from here and not rendered by the panel, so it has to be closed
    // by hand when the panel goes.
    this.#confirmation?.destroy();
  }

  override renew(): void {
    // With neither a list nor a failure, the first load has yet to answer, and there is nothing to
    // renew.
    if (!this.secrets && !this.hasFailed) return;
    const show = (secrets: SecretListItem[]) => {
      // Withdraws the notice of an earlier failure.
      beginDeed(LOAD_FAILED);
      this.#show(secrets);
    };
    // The empty failure handler is deliberate in effect: the list or the earlier error stays as it
    // was, and nobody is told.
    void this.#answers.run(SecretsService.list, show, () => {});
  }

  async load(): Promise<void> {
    // Clearing the flag but not the list shows the skeleton after a failure, yet keeps existing
    // cards in view during a reload.
    this.hasFailed = false;
    const complain = beginDeed(LOAD_FAILED);
    this.notifyListener();
    await this.#answers.run(SecretsService.list, this.#show, (failure) => {
      this.#show(undefined);
      complain(failure);
    });
  }

  /**
   * An arrow function in a field, since it is handed over as a bare callback and would lose "this"
   * as a method.
   */
  readonly #show = (secrets: SecretListItem[] | undefined): void => {
    this.secrets = secrets;
    // An empty array is truthy, so a list without secrets does not count as a failure; only
    // undefined does.
    this.hasFailed = !secrets;
    this.notifyListener();
  };

  showEditor(editor: SecretEditorState | undefined): void {
    this.editor = editor;
    this.notifyListener();
  }

  async copyName({ display_name }: SecretListItem): Promise<void> {
    await copyWithToast(display_name, 'base.secrets.toast.nameCopied', 'base.secrets.error.copyFailed');
  }

  confirmDelete(secret: SecretListItem): void {
    this.#confirmation = vzConfirm({
      title: t('base.secrets.delete.title'),
      content: t('base.secrets.delete.content', { values: { name: secret.display_name } }),
      okText: t('base.secrets.delete.confirm'),
      okType: 'danger',
      onOk: () => this.#delete(secret),
    });
  }

  /** Rejects when it fails, which keeps the question open. */
  async #delete({ secret_id }: SecretListItem): Promise<void> {
    const complain = beginDeed('base.secrets.error.deleteFailed', secret_id);
    try {
      await SecretsService.remove(secret_id);
    } catch (failure) {
      // Not found means that the secret is already gone, which is what was wanted, so it goes on
      // to the success message and the reload.
      if (!isNotFound(failure)) {
        complain(failure);
        throw failure;
      }
    }
    toast.success(t('base.secrets.toast.deleted'));
    // Not awaited, so the promise given to onOk settles with the deletion and does not wait for
    // the list.
    void this.load();
  }
}
