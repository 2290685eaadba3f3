/*
 * Holds the input for one submission: a version proposed from the listed one, a changelog and an
 * uploaded package. The upload hands its parse result to takePackage, which either answers with a
 * reason to reject it or lets the task id be set. submit then sends that id through the shared
 * run.
 */
import { t } from '@/framework/text/i18n';
import { createReviewRequest } from '../../client/reviewApi';
import { submittedText } from '../../parts/ListingActions';
import type { ParseResult, Skill } from '../../records/skills';
import { nextPatch, versionErrorKey } from '../../rules/versions';
import { nameMismatch } from './nameMismatch';
import { SkillFormVM, type SkillSaveOutcome } from './SkillFormVM';

/** Offers a new package for a skill that the organization sees. The listed one stays until the new one is approved. */
export class NewVersionVM extends SkillFormVM {
  readonly #skill: Skill;
  readonly #firstVersion: string;

  constructor(skill: Skill) {
    super(`version:${skill.id}`);
    this.#skill = skill;
    this.#firstVersion = nextPatch(skill.version);
    this.version = this.#firstVersion;
  }

  /** A package that names no version leaves the proposed one. */
  override takePackage({ name, version, hasOwnVersion }: ParseResult): string | undefined {
    const mismatch = nameMismatch(this.#skill, name);
    // With 1.2.0 listed, a package that says 1.3.0 replaces the version in the field, while one
    // that still says 1.2.0 leaves it alone.
    if (!mismatch && hasOwnVersion && version !== this.#skill.version) this.set({ version });
    return mismatch;
  }

  override get isChanged(): boolean {
    const hasPackage = this.upload.file !== undefined || this.upload.parseTaskId !== undefined;
    // Compares with the proposal and not with the listed version, so an untouched form closes
    // without a question.
    return hasPackage || this.version !== this.#firstVersion || this.changelog !== '';
  }

  get versionError(): string | undefined {
    const key = versionErrorKey(this.#skill.version, this.version);
    return key && t(key);
  }

  get maySubmit(): boolean {
    const isComplete = this.version.trim() !== '' && this.changelog.trim() !== '';
    return isComplete && !this.versionError && this.upload.parseTaskId !== undefined && !this.isSaving;
  }

  async submit(): Promise<SkillSaveOutcome> {
    // run marks the form as saving before it first waits, so a second press ends here with an
    // empty outcome and sends nothing.
    if (!this.maySubmit) return {};
    const [version, changelog] = [this.version.trim(), this.changelog.trim()];
    const request = { pluginId: this.#skill.id, version, changelog, parseTaskId: this.upload.parseTaskId };
    return this.run('publish', t('skillMarket.review.submitFailed'), async (scope) => {
      return submittedText(await createReviewRequest(request, scope));
    });
  }
}
