import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { subscribeSpaceEntered } from '@/im/spaces/subscribeSpaceEntered';
import { getReviewPolicy, updateReviewPolicy } from '../client/reviewApi';
import { messageOf } from '../client/skillRequest';
import { isSpaceReviewerRole } from '../records/vocabulary';

const POLICY_API = { getReviewPolicy, updateReviewPolicy };

/** Whether the space approves publications by itself. Mount it for a reviewer. */
export class PolicyVM extends ProviderListener {
  /** As stored; nothing while that isn't known. */
  isAutomatic?: boolean;
  loadError = '';
  saveError = '';
  isSaving = false;
  /** Switching it off is asked about first. */
  isAsking = false;

  readonly #api: typeof POLICY_API;
  readonly #latest = new LatestAnswer();
  readonly #saves = new LatestAnswer();
  #stopListening: (() => void) | undefined;

  constructor(api = POLICY_API) {
    super();
    this.#api = api;
  }

  override didMount(): void {
    // Where the user turns out to be no reviewer, the view goes, and nothing is asked for.
    this.#stopListening = subscribeSpaceEntered((space) => {
      if (space?.role === undefined || isSpaceReviewerRole(space.role)) this.#load();
    });
    this.#load();
  }

  override didUnMount(): void {
    this.#stopListening?.();
    this.#latest.drop();
    this.#saves.drop();
  }

  #load(): void {
    this.#saves.drop();
    this.#set({ isAutomatic: undefined, loadError: '', saveError: '', isSaving: false, isAsking: false });
    this.renew();
  }

  override renew(): void {
    const earlier = this.saveError;
    void this.#latest.run(
      () => this.#api.getReviewPolicy(),
      ({ isAutoApproveEnabled }) => {
        // A choice that was refused causes this, and is told meanwhile.
        const saveError = this.saveError === earlier ? '' : this.saveError;
        this.#set({ isAutomatic: isAutoApproveEnabled, loadError: '', saveError });
      },
      (failure) => this.#set({ loadError: messageOf(failure, t('skillMarket.review.policyLoadFailed')) }),
    );
  }

  readonly press = (isOn: boolean): void => {
    if (isOn) this.save(true);
    else this.#set({ isAsking: true, saveError: '' });
  };

  readonly keep = (): void => {
    if (!this.isSaving) this.#set({ isAsking: false });
  };

  save(isOn: boolean): void {
    if (this.isSaving) return;
    this.#set({ isSaving: true, saveError: '' });
    void this.#saves.run(
      () => this.#api.updateReviewPolicy(isOn),
      ({ isAutoApproveEnabled }) => {
        // It may have been read before the choice.
        this.#latest.drop();
        this.#set({ isAutomatic: isAutoApproveEnabled, loadError: '', isSaving: false, isAsking: false });
      },
      (failure) =>
        this.#set({ isSaving: false, saveError: messageOf(failure, t('skillMarket.review.policySaveFailed')) }),
    );
  }

  #set(change: Partial<PolicyVM>): void {
    Object.assign(this, change);
    this.notifyListener();
  }
}
