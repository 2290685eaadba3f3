/*
 * Holds the state and the rules of the form for a new skill. A parsed package fills in the
 * version, changelog and tags through takePackage, the user completes the draft, and maySave and
 * mayPublish tell which of the two ways of saving is open. save stores the skill first and
 * publishes it afterwards if asked. The id of the stored skill outlives a failed publication, so
 * the next attempt goes on from there.
 */
import type { Loss } from '@/framework/leaving/places';
import { t } from '@/framework/text/i18n';
import { createSkill, updateSkill } from '../../client/skillApi';
import { keepChangelog, publishSaved } from '../../parts/ListingActions';
import type { ParseResult } from '../../records/skills';
import { DEFAULT_CREATE_VERSION, versionErrorKey } from '../../rules/versions';
import { SkillDraft } from './SkillDraft';
import { SkillFormVM, type SkillSaveOutcome } from './SkillFormVM';

/** Makes a skill of an uploaded package. */
export class CreateSkillVM extends SkillFormVM {
  override version = DEFAULT_CREATE_VERSION;
  override readonly draft = new SkillDraft();
  readonly offersPublication = true;

  /** What an earlier attempt has stored. Another one changes it, and makes no second skill. */
  #draftId?: string;

  constructor() {
    super('new');
    // Passes on the draft's changes, since isChanged, maySave and mayPublish are worked out from
    // it and whoever listens here has to read them again.
    this.draft.addListener(() => this.notifyListener());
  }

  /**
   * A new package replaces the tags, even with none, and the category has to be chosen again. Its
   * version wins over a typed one, with the default standing in where it has none, while a
   * changelog that was already typed is kept.
   */
  override takePackage({ tags, version }: ParseResult): undefined {
    this.draft.tags.replace(tags);
    this.draft.edit({ categoryId: '' });
    const changelog = this.changelog || t('skillMarket.form.initialChangelog');
    this.set({ version: version || DEFAULT_CREATE_VERSION, changelog });
  }

  override didUnMount(): void {
    super.didUnMount();
    this.draft.didUnMount();
  }

  /** What is stored lies among the user's own skills. A later form must neither repeat nor replace it. */
  override keep(loss: Loss): void {
    if (this.#draftId === undefined) super.keep(loss);
  }

  override get isChanged(): boolean {
    // The default version doesn't count as a change. Once a draft is stored, the form counts as
    // changed whatever its fields hold.
    const hasText = this.changelog.trim() !== '' || this.version !== DEFAULT_CREATE_VERSION;
    return hasText || this.upload.file !== undefined || this.draft.isChanged || this.#draftId !== undefined;
  }

  /** The fields show once there is a package to describe. */
  get hasPackage(): boolean {
    return this.upload.parseTaskId !== undefined;
  }

  get versionError(): string | undefined {
    const key = versionErrorKey(undefined, this.version);
    return key && t(key);
  }

  get maySave(): boolean {
    const isDescribed =
      this.upload.parsedName.trim() !== '' && this.draft.displayName.trim() !== '' && this.draft.categoryId !== '';
    const hasVersion = this.version.trim() !== '' && !this.versionError;
    return this.hasPackage && isDescribed && hasVersion && !this.isSaving && !this.draft.tags.error;
  }

  get mayPublish(): boolean {
    // Publishing asks for one thing more than saving: a changelog with more than blanks when the
    // audience is 'space'. A draft for that audience can be saved without one.
    return this.maySave && (this.draft.visibility !== 'space' || this.changelog.trim() !== '');
  }

  async save(publishes: boolean): Promise<SkillSaveOutcome> {
    if (!(publishes ? this.mayPublish : this.maySave)) return {};
    // What is typed while the save runs belongs to the next one.
    const { version, changelog } = this;
    const fields = {
      parseTaskId: this.upload.parseTaskId,
      name: this.upload.parsedName,
      description: this.upload.parsedDescription,
      version,
      changelog: changelog || t('skillMarket.form.initialChangelog'),
    };
    return this.run(publishes ? 'publish' : 'save', t('skillMarket.form.createFailed'), async (scope, keep) => {
      const input = { ...fields, ...(await this.draft.toInput(scope)) };
      const skill = await (this.#draftId ? updateSkill(this.#draftId, input, scope) : createSkill(input, scope));
      // Noted before anything is published. If the publication then fails, the next save finds the
      // id and calls updateSkill instead of creating a second skill. For the same reason keep gets
      // the skill here, so that the outcome can tell of it without a notice.
      this.#draftId = skill.id;
      keep(skill);
      const publication = { pluginId: skill.id, version, changelog };
      keepChangelog(publication);
      if (!publishes) return t('skillMarket.plugin.draftSavedToast');
      return publishSaved(publication, scope);
    });
  }
}
