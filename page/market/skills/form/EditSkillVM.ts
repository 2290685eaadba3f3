/*
 * Holds the state and the rules of the form for an existing skill. The record from the opening
 * stays as the measure for changes and version checks, while a second one follows each save and
 * decides about publication. A new package is optional: it raises the version, may bring tags, and
 * makes a changelog necessary. save stores the changes first and publishes them afterwards if
 * asked, so a failed publication leaves the changes stored.
 */
import { t } from '@/framework/text/i18n';
import { updateSkill } from '../../client/skillApi';
import { keepChangelog, publishSaved } from '../../parts/ListingActions';
import type { ParseResult, Skill } from '../../records/skills';
import { offersPublication, unlists } from '../../rules/publication';
import { bumpPatch, versionErrorKey } from '../../rules/versions';
import { nameMismatch } from './nameMismatch';
import { SkillDraft } from './SkillDraft';
import { SkillFormVM, type SkillSaveOutcome } from './SkillFormVM';

/** Changes a skill that the organization doesn't see, with or without a new package. */
export class EditSkillVM extends SkillFormVM {
  override readonly draft: SkillDraft;

  /**
   * The record as it was when the form opened. It isn't replaced after a save, so isChanged and
   * the version checks keep measuring against the opening.
   */
  readonly #skill: Skill;
  /** As the service holds it, also after a save whose publication failed. */
  #stored: Skill;

  constructor(skill: Skill) {
    super(`edit:${skill.id}`);
    this.#skill = skill;
    this.#stored = skill;
    this.version = skill.version;
    this.draft = new SkillDraft(skill);
    this.draft.addListener(() => this.notifyListener());
  }

  override takePackage({ name, tags }: ParseResult): string | undefined {
    // Checked before anything is touched: a package refused for its name leaves tags and version
    // as they were, and the returned text says why.
    const mismatch = nameMismatch(this.#skill, name);
    if (mismatch) return mismatch;
    // Unlike in the form for a new skill, a package without tags leaves the present ones alone.
    if (tags.length > 0) this.draft.tags.replace(tags);
    // Counts from the version at the opening, not from the field, so choosing a second package
    // doesn't raise it twice. A version that was typed before is overwritten.
    this.set({ version: bumpPatch(this.#skill.version) });
    return undefined;
  }

  override didUnMount(): void {
    super.didUnMount();
    this.draft.didUnMount();
  }

  override get isChanged(): boolean {
    const hasText = this.changelog !== '' || this.version !== this.#skill.version;
    return hasText || this.draft.isChanged || this.upload.file !== undefined;
  }

  get #hasPackage(): boolean {
    return this.upload.parseTaskId !== undefined;
  }

  get offersPublication(): boolean {
    return offersPublication(this.#stored, this.draft.visibility);
  }

  get unlists(): boolean {
    return unlists(this.#stored, this.draft.visibility);
  }

  get needsChangelog(): boolean {
    // Without a package and outside 'space' the changelog has no use, and the form shows it
    // read-only.
    return this.#hasPackage || this.draft.visibility === 'space';
  }

  /** An older free-form label may stay. */
  get versionError(): string | undefined {
    const key = versionErrorKey(this.#skill.version, this.version, this.#skill.version);
    return key && t(key);
  }

  /** Such a label can't be submitted to the organization, though. */
  get isVersionTooFree(): boolean {
    const isForSpace = this.draft.visibility === 'space';
    // Asks the same check twice. The opening version passes in versionError because it is given as
    // the allowed label; without that third argument the check judges it like any other. A label
    // that passes only the first way may be saved but not published to 'space'.
    return isForSpace && !this.versionError && versionErrorKey(this.#skill.version, this.version) !== undefined;
  }

  /** A missing category is told when it comes to saving: the form may have been opened without one. */
  get maySave(): boolean {
    const isComplete = this.draft.displayName.trim() !== '' && this.version.trim() !== '';
    // No package at all is fine, but one that is still being read or has failed blocks the save.
    const isPackageReady = !this.upload.isBusy && this.upload.stage !== 'failed';
    const lacksChangelog = this.#hasPackage && this.changelog.trim() === '';
    const hasError = Boolean(this.versionError || this.draft.tags.error);
    return isComplete && isPackageReady && !lacksChangelog && !hasError && !this.isSaving;
  }

  get mayPublish(): boolean {
    // maySave asks for a changelog only with a new package. For 'space' it is needed here even
    // without one, so a change of the display name alone can be saved without a changelog but not
    // published.
    const lacksChangelog = this.draft.visibility === 'space' && this.changelog.trim() === '';
    return this.maySave && !this.isVersionTooFree && !lacksChangelog;
  }

  async save(publishes: boolean): Promise<SkillSaveOutcome> {
    if (!(publishes ? this.mayPublish : this.maySave)) return {};
    if (!this.draft.categoryId) {
      this.showError(t('skillMarket.form.validationRequired'));
      return {};
    }
    // What is typed while the save runs belongs to the next one.
    const { version, changelog } = this;
    const { id, name } = this.#skill;
    const { parseTaskId, parsedDescription } = this.upload;
    // Without a package the stored description stays.
    const fromPackage = this.#hasPackage && { parseTaskId, changelog, description: parsedDescription };
    const fields = { name, version, ...fromPackage };
    const forSpace = this.draft.visibility === 'space' ? { changelog } : {};
    return this.run(publishes ? 'publish' : 'save', t('skillMarket.form.saveFailed'), async (scope, keep) => {
      // Replaced before the publication starts. If that fails, offersPublication and unlists
      // already judge by what the service now holds.
      this.#stored = await updateSkill(id, { ...fields, ...(await this.draft.toInput(scope)) }, scope);
      keep(this.#stored);
      const publication = { pluginId: id, version, ...forSpace };
      keepChangelog({ ...publication, ...fromPackage });
      if (!publishes) return t('skillMarket.list.saved');
      return publishSaved(publication, scope);
    });
  }
}
