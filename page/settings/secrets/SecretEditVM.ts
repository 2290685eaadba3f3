/*
 * Holds the state of the secret form and saves it. The constructor fills the fields from the
 * stored secret or from the prefilled values, edit replaces them, and save checks them, sends them
 * and then tells the host to reload its list and close. The host is read through a function at the
 * time of use, so later props count. Changes are followed by notifyListener, which the dialog
 * relies on to render.
 */
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { ApiFailure, extractErrorMsg } from '@/framework/rest/normalizeApiError';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { changesTo, normalizeName, type SecretFields, type SecretListItem } from './secretRules';
import { SecretsService } from './secretsService';

/** With a secret it is edited; otherwise a new one is made. */
export interface SecretEditorState {
  secret?: SecretListItem;
  prefillName?: string;
  prefillValue?: string;
}

export interface SecretEditHost extends SecretEditorState {
  existing: readonly SecretListItem[];
  onListChanged(): void;
  onClose(): void;
}

export class SecretEditVM extends ProviderListener {
  fields: SecretFields;
  isSaving = false;

  readonly #host: () => SecretEditHost;

  constructor(host: () => SecretEditHost) {
    super();
    const { secret, prefillName = '', prefillValue = '' } = host();
    this.#host = host;
    // A stored secret carries no value, so its key starts empty, and empty means unchanged when it
    // is saved.
    this.fields = secret
      ? { display_name: secret.display_name, kind: secret.kind, key: '' }
      : { display_name: prefillName, kind: 'llm', key: prefillValue };
  }

  /** The list is an argument, since it may arrive after the dialog has opened. */
  isDuplicateIn(existing: readonly SecretListItem[]): boolean {
    // Names are compared without regard to case or extra spaces: "  Build   Key " becomes "build
    // key" and clashes with "Build key". The secret's own id is left out, so that editing it
    // without a new name is no duplicate; for a new secret ownId is undefined and excludes
    // nothing.
    const [name, ownId] = [normalizeName(this.fields.display_name), this.#host().secret?.secret_id];
    return (
      name !== '' && existing.some((other) => other.secret_id !== ownId && normalizeName(other.display_name) === name)
    );
  }

  get isComplete(): boolean {
    // A key is demanded only for a new secret. Spaces alone count as empty for both fields.
    return Boolean(this.fields.display_name.trim() && (this.#host().secret || this.fields.key.trim()));
  }

  edit(changes: Partial<SecretFields>): void {
    this.fields = { ...this.fields, ...changes };
    this.notifyListener();
  }

  async save(): Promise<void> {
    const { secret, existing, onListChanged, onClose } = this.#host();
    // Guards against a second Enter during a running save as well as against incomplete or
    // duplicate input.
    if (this.isSaving || !this.isComplete || this.isDuplicateIn(existing)) return;
    const fields = { ...this.fields, display_name: this.fields.display_name.trim(), key: this.fields.key.trim() };
    const complain = beginDeed('base.secrets.error.saveFailed');
    this.isSaving = true;
    this.notifyListener();
    try {
      await (secret
        ? SecretsService.update(secret.secret_id, changesTo(secret, fields))
        : SecretsService.create(fields));
    } catch (failure) {
      complain(describeFailure(failure));
      // Only a failure clears isSaving. After a success it stays set, so nothing can be saved
      // twice while the dialog closes.
      this.isSaving = false;
      return this.notifyListener();
    }
    toast.success(t(`base.secrets.toast.${secret ? 'updated' : 'created'}`));
    onListChanged();
    onClose();
  }
}

function describeFailure(failure: unknown): string {
  // The shown list may be out of date, so the service can still find a duplicate; a status of 409
  // or a code containing "duplicate" gets the same text as the local check.
  const isDuplicate = failure instanceof ApiFailure && (failure.status === 409 || failure.code?.includes('duplicate'));
  return isDuplicate
    ? t('base.secrets.error.duplicate')
    : extractErrorMsg(failure) || t('base.secrets.error.saveFailed');
}
