import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { failureText } from '../../client/marketFailure';
import { getCurrentSpaceId } from '../../client/marketRequest';
import { publishPlugin } from '../../client/reviewApi';
import { publishedText } from '../../parts/ListingActions';
import type { SaveOutcome } from '../../parts/saveOutcome';
import type { ChosenVisibility } from '../../parts/VisibilityField';
import type { Visibility } from '../../records/vocabulary';
import { offersPublication, unlists } from '../../rules/publication';
import { updateExpertVisibility } from '../expertApi';
import type { ExpertListItem, ExpertRef } from '../records';

/** What the dialog needs to know of an expert or a squad. */
export type EditableExpert = ExpertRef & Pick<ExpertListItem, 'visibility' | 'listingState' | 'version'>;

const API = { publishPlugin, updateExpertVisibility };

/** Changes who sees an expert or a squad, and publishes it. */
export class ExpertEditVM extends ProviderListener {
  /** Undefined where the platform alone decides. */
  visibility: ChosenVisibility | undefined;
  saving: 'none' | 'save' | 'publish' = 'none';
  error = '';

  readonly #expert: EditableExpert;
  readonly #api: typeof API;
  /** As the service holds it: a new visibility stays stored when the publication after it fails. */
  #stored: Pick<EditableExpert, 'visibility' | 'listingState'>;
  #isOpen = false;

  constructor(expert: EditableExpert, api = API) {
    super();
    this.#expert = expert;
    this.#api = api;
    this.#stored = expert;
    this.visibility = tenantVisibility(expert.visibility);
  }

  override didMount(): void {
    this.#isOpen = true;
  }

  override didUnMount(): void {
    this.#isOpen = false;
  }

  readonly setVisibility = (visibility: ChosenVisibility): void => this.#set({ visibility });

  get isSaving(): boolean {
    return this.saving !== 'none';
  }

  get isChanged(): boolean {
    return this.visibility !== undefined && this.visibility !== this.#stored.visibility;
  }

  get unlists(): boolean {
    return unlists(this.#stored, this.visibility);
  }

  get needsPublishing(): boolean {
    return offersPublication(this.#stored, this.visibility);
  }

  /**
   * All requests name the space in which the save began. Once the dialog has gone, nothing more is sent, and the
   * outcome concerns nobody: only a change of space or of the page takes it away meanwhile.
   */
  async save(publishes: boolean): Promise<SaveOutcome> {
    const outcome: SaveOutcome = { isStored: false };
    if (this.isSaving) return outcome;
    const scope = { spaceId: getCurrentSpaceId() };
    this.#set({ saving: publishes ? 'publish' : 'save', error: '' });
    try {
      const { visibility } = this;
      if (visibility && this.isChanged) {
        await this.#api.updateExpertVisibility(this.#expert.id, visibility, scope);
        this.#stored = { visibility, listingState: 'draft' };
        outcome.isStored = true;
      }
      if (this.#isOpen) outcome.notice = await this.#finish(publishes, scope);
    } catch (failure) {
      this.#set({ error: failureText(failure, t('skillMarket.form.saveFailed')) });
    }
    this.#set({ saving: 'none' });
    return this.#isOpen ? outcome : { isStored: false };
  }

  async #finish(publishes: boolean, scope: { spaceId: string }): Promise<string> {
    if (!publishes) return t('skillMarket.plugin.draftSavedToast');
    const { id: pluginId, version } = this.#expert;
    return publishedText(await this.#api.publishPlugin({ pluginId, version }, scope));
  }

  #set(change: Partial<Pick<ExpertEditVM, 'visibility' | 'saving' | 'error'>>): void {
    Object.assign(this, change);
    this.notifyListener();
  }
}

/** The platform alone shows an expert to everyone, and that isn't changed here. */
function tenantVisibility(visibility: Visibility): ChosenVisibility | undefined {
  return visibility === 'private' || visibility === 'space' ? visibility : undefined;
}
