/*
 * Carries one request for review from the opening of its form to the answer. Mounting loads a
 * snapshot, and `submit` sends it with the version and the changelog. Both report back only while
 * their context is the current one; a new load or submission, another space or unmounting replaces
 * it, so late answers change nothing. Typed input can outlive the form and is read again by the
 * next instance for the same plugin.
 */
import { KeptInput } from '@/framework/leaving/kept/KeptInput';
import type { Loss, UnfinishedWork } from '@/framework/leaving/places';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { subscribeSpaceEntered } from '@/im/spaces/subscribeSpaceEntered';
import { failureText } from '../client/marketFailure';
import { createReviewRequest } from '../client/reviewApi';
import { submittedText } from '../parts/ListingActions';
import type { ReviewSnapshot } from '../records/reviews';
import { proposedVersion, versionErrorKey } from '../rules/versions';

export interface ReviewTarget {
  pluginId: string;
  name: string;
  version?: string;
  /** The organization sees an earlier version already. */
  isUpgrade: boolean;
  /**
   * Called on mounting and for each retry. A rejection ends in the `failed` state, with its
   * reason.
   */
  loadSnapshot(): Promise<ReviewSnapshot>;
}

/** One submission of an expert or a squad for review. */
export class ReviewSubmissionVM extends ProviderListener implements UnfinishedWork {
  readonly name = 'base.leaving.form';
  version: string;
  changelog = '';
  isSubmitting = false;
  error = '';
  snapshot: { status: 'loading' } | { status: 'failed'; reason: string } | ({ status: 'ready' } & ReviewSnapshot) = {
    status: 'loading',
  };

  readonly #target: ReviewTarget;
  readonly #submit: typeof createReviewRequest;
  readonly #kept: KeptInput<{ version: string; changelog: string }>;
  /** Another one with each load, and once the space or the dialog has gone. */
  #context = Symbol();
  #stopListening: (() => void) | undefined;

  constructor(target: ReviewTarget, submit = createReviewRequest) {
    super();
    this.#target = target;
    this.#submit = submit;
    this.version = proposedVersion(target.version);
    // The plugin's id is part of the key, so text typed for one plugin isn't offered for another.
    this.#kept = new KeptInput(`review:${target.pluginId}`);
    // Comes after the proposal, so that a kept version replaces it.
    Object.assign(this, this.#kept.read());
  }

  override didMount(): void {
    // The constructor has read it already. Forgetting it there would lose the text if the instance
    // were never mounted.
    this.#kept.forget();
    this.#stopListening = subscribeSpaceEntered(this.#forgetSpace);
    void this.load();
  }

  override didUnMount(): void {
    // Outdates whatever is still running. A request already sent isn't called back, but its
    // `submit` answers `undefined`.
    this.#context = Symbol();
    this.#stopListening?.();
  }

  /** What was read belongs to the space before. Another attempt reads it anew. */
  readonly #forgetSpace = (): void => {
    this.#context = Symbol();
    const reason = t('mcp.review.relationsFailed');
    // `isSubmitting` is reset here because an outdated `submit` returns before it would do so.
    this.#set({ isSubmitting: false, error: '', snapshot: { status: 'failed', reason } });
  };

  override renew(): void {
    // A snapshot that is ready stays as it is, and one being loaded isn't asked for twice.
    if (this.snapshot.status === 'failed') void this.load();
  }

  readonly load = async (): Promise<void> => {
    // Taken before the wait: if two loads overlap, the later one counts, whichever answers first.
    const isCurrent = this.#renewContext();
    this.#set({ snapshot: { status: 'loading' } });
    await this.#target.loadSnapshot().then(
      (snapshot) => isCurrent() && this.#set({ snapshot: { status: 'ready', ...snapshot } }),
      (failure: unknown) => {
        const reason = failureText(failure, t('mcp.review.relationsFailed'));
        if (isCurrent()) this.#set({ snapshot: { status: 'failed', reason } });
      },
    );
  };

  readonly setVersion = (version: string): void => this.#set({ version });

  readonly setChangelog = (changelog: string): void => this.#set({ changelog });

  isUnfinished(): boolean {
    // The version is compared with the proposal, not with an empty text, so an untouched form
    // isn't unfinished.
    return this.changelog !== '' || this.version !== proposedVersion(this.#target.version);
  }

  /** A form also closes once it is sent. */
  keep(loss: Loss): void {
    const { version, changelog } = this;
    if (loss !== 'view') this.#kept.keep({ version, changelog });
  }

  get versionError(): string | undefined {
    const key = versionErrorKey(this.#target.version, this.version);
    return key && t(key);
  }

  get maySubmit(): boolean {
    // A missing changelog doesn't count here. `submit` refuses it with a message instead.
    return this.snapshot.status === 'ready' && !this.versionError;
  }

  /** Answers the notice once the request is made. */
  async submit(): Promise<string | undefined> {
    const { snapshot } = this;
    // A second press while the first request runs must not send another.
    if (this.isSubmitting || snapshot.status !== 'ready') return undefined;
    const [version, changelog] = [this.version.trim(), this.changelog.trim()];
    if (!version || !changelog) {
      this.#set({ error: t('skillMarket.review.versionAndChangelogRequired') });
      return undefined;
    }

    const isCurrent = this.#renewContext();
    this.#set({ isSubmitting: true, error: '' });
    const { relations, content } = snapshot;
    const request = { pluginId: this.#target.pluginId, version, changelog, relations, ...content };
    let notice: string | undefined;
    let error = '';
    try {
      notice = submittedText(await this.#submit(request));
    } catch (failure) {
      error = failureText(failure, t('skillMarket.review.submitFailed'));
    }
    // Even a request that succeeded gives no notice once the form or its space has gone.
    if (!isCurrent()) return undefined;
    // After a failure `notice` is still undefined, which tells the dialog to stay open.
    this.#set({ isSubmitting: false, error });
    return notice;
  }

  #renewContext(): () => boolean {
    // Each `Symbol()` is unique, so the function returned holds true until the next one is stored.
    const context = Symbol();
    this.#context = context;
    return () => context === this.#context;
  }

  #set(change: Partial<ReviewSubmissionVM>): void {
    Object.assign(this, change);
    this.notifyListener();
  }
}
