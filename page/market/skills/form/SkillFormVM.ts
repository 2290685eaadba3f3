import { beginDeed } from '@/framework/controls/deed';
import { KeptInput } from '@/framework/leaving/kept/KeptInput';
import type { Loss, UnfinishedWork } from '@/framework/leaving/places';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { getCurrentSpaceId, type RequestScope } from '../../client/marketRequest';
import { messageOf } from '../../client/skillRequest';
import type { ParseResult, Skill } from '../../records/skills';
import { type PackageForm, PackageUpload, type ReadPackage } from './PackageUpload';
import type { SkillDraft } from './SkillDraft';

/** What a press on a save button came to. */
export interface SkillSaveOutcome {
  /** All is done, and this tells so. Without it the form stays open. */
  notice?: string;
  /** What the service holds now, if that has changed. */
  stored?: Skill;
}

interface KeptForm {
  version: string;
  changelog: string;
  read?: ReadPackage;
  texts?: SkillDraft['texts'];
}

/** What the forms of a skill have in common: a package, a version, and a save that runs once and ends well or is told. */
export abstract class SkillFormVM extends ProviderListener implements PackageForm, UnfinishedWork {
  readonly name = 'base.leaving.form';
  version = '';
  changelog = '';
  saving: 'none' | 'save' | 'publish' = 'none';
  /** Why the last package or the last save failed. */
  error = '';
  /** The user has yet to say whether to leave, because of this. */
  leaving?: 'busy' | 'changed';
  /** The user was asked and stays. */
  hasStayed = false;
  readonly upload = new PackageUpload(this);
  readonly draft?: SkillDraft;

  readonly #kept: KeptInput<KeptForm>;
  #isOpen = false;

  constructor(form: string) {
    super();
    this.#kept = new KeptInput(`skill:${form}`);
    this.upload.addListener(() => this.notifyListener());
  }

  abstract takePackage(result: ParseResult): string | undefined;

  readonly showError = (error: string): void => this.set({ error });

  /** Whether leaving would lose something. */
  abstract readonly isChanged: boolean;

  isUnfinished(): boolean {
    return this.isChanged || this.upload.isBusy;
  }

  /** A form also closes once it is sent. */
  keep(loss: Loss): void {
    const { version, changelog, upload, draft } = this;
    if (loss !== 'view') this.#kept.keep({ version, changelog, read: upload.read, texts: draft?.texts });
  }

  override didMount(): void {
    this.#isOpen = true;
    const kept = this.#kept.read();
    if (!kept) return;
    this.#kept.forget();
    const { read, texts, ...fields } = kept;
    if (read) this.upload.restore(read);
    if (texts) this.draft?.restore(texts);
    this.set(fields);
  }

  override didUnMount(): void {
    this.#isOpen = false;
    this.upload.stop();
  }

  get isOpen(): boolean {
    return this.#isOpen;
  }

  get isSaving(): boolean {
    return this.saving !== 'none';
  }

  readonly setVersion = (version: string): void => this.set({ version });

  readonly setChangelog = (changelog: string): void => this.set({ changelog });

  /** Answers whether the form may close at once. */
  readonly leave = (): boolean => {
    const isChanged = this.isChanged && !this.isSaving;
    const leaving = this.upload.isBusy ? 'busy' : isChanged ? 'changed' : undefined;
    if (leaving) this.set({ leaving });
    return !leaving;
  };

  readonly stay = (): void => this.set({ leaving: undefined, hasStayed: true });

  /** All requests of one save name the space in which it began. Once the form is closed, a toast tells of a failure. */
  protected async run(
    saving: 'save' | 'publish',
    failedText: string,
    work: (scope: RequestScope, keep: (stored: Skill) => void) => Promise<string>,
  ): Promise<SkillSaveOutcome> {
    this.set({ saving, error: '' });
    const complain = beginDeed('skillMarket.review.submitFailed');
    let stored: Skill | undefined;
    try {
      const notice = await work({ spaceId: getCurrentSpaceId() }, (skill) => {
        stored = skill;
      });
      this.#kept.forget();
      return { notice, stored };
    } catch (failure) {
      // Only its publication failed.
      if (stored) this.#kept.forget();
      else if (!this.#isOpen) this.keep('place');
      const error = messageOf(failure, failedText);
      if (this.#isOpen) this.set({ error });
      else complain(error);
      return { stored };
    } finally {
      this.set({ saving: 'none' });
    }
  }

  protected set(change: Partial<SkillFormVM>): void {
    Object.assign(this, change);
    this.notifyListener();
  }
}
