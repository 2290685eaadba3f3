/*
 * Holds the state behind an invitation: the task, its participants, the sources picked by the
 * user, and whether loading or sending is under way. Both load and renew fetch the task and its
 * participants together through one shared LatestAnswer, and what they find reaches the page
 * through #set, which notifies it. The two answers, confirm and decline, share #submit, which
 * forgets the kept sources and has the other views refreshed once the service has taken the
 * answer. After that confirm loads again, while decline leaves the next step to its caller.
 */
import { bus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { KeptInput } from '@/framework/leaving/kept/KeptInput';
import { CHOICE } from '@/framework/leaving/kept/keptDrafts';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { type TextKey, t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { refreshSummaryAttentionBadge } from '../attention/attentionCount';
import { isInvited } from '../detail/model/detailRules';
import { failureText, isGone } from '../detail/model/failures';
import { listenToSummaryEvent } from '../events';
import { confirmParticipation, declineParticipation, getParticipants } from '../service/calls/members';
import { getSummaryDetail } from '../service/calls/tasks';
import type { SummaryParticipant, SummarySource, SummaryTask, SummaryTaskId } from '../service/records';

/** An invitation to a team summary, and the sources that the user would bring along. */
export class ConfirmVM extends ProviderListener {
  detail?: SummaryTask;
  participants: readonly SummaryParticipant[] = [];
  sources: readonly SummarySource[] = [];
  isLoading = true;
  error = '';
  isSubmitting = false;

  readonly #taskId: SummaryTaskId;
  /** What the user has taken away doesn't come back by itself. */
  readonly #kept: KeptInput<readonly SummarySource[]>;
  #stop?: () => void;
  readonly #latest = new LatestAnswer();
  #isMounted = false;

  constructor(taskId: SummaryTaskId) {
    super();
    this.#taskId = taskId;
    this.#kept = new KeptInput(`${CHOICE}summary-confirm:${taskId}`);
  }

  /** The user's own answer is awaited, also while the others' reports are already being written. */
  get isInvited(): boolean {
    const { detail, participants } = this;
    const { uid } = ZERuv.loginInfo;
    // The task's own participant list is replaced by the one fetched separately, so this follows
    // the same list that the page shows. Without a detail nobody counts as invited.
    return detail !== undefined && isInvited({ detail: { ...detail, participants: [...participants] }, uid });
  }

  override didMount(): void {
    this.#isMounted = true;
    // The task's own page, which stands beside this one, has the same two answers.
    this.#stop = listenToSummaryEvent('summary-task-regenerated', () => this.renew());
    this.load();
  }

  override didUnMount(): void {
    this.#isMounted = false;
    this.#stop?.();
    this.#latest.drop();
  }

  readonly load = (): void => {
    this.#set({ isLoading: true, error: '' });
    void this.#latest.run(
      () => Promise.all([getSummaryDetail(this.#taskId), getParticipants(this.#taskId)]),
      ([detail, participants]) => {
        // A kept choice wins over the task's sources, even an empty one: with [] kept and two
        // sources on the task, the page shows none.
        const sources = this.#kept.read() ?? detail.sources ?? [];
        this.#set({ detail, participants, sources, isLoading: false });
      },
      (failure) => this.#set({ error: failureText(failure, 'summary.common.loadingFailed'), isLoading: false }),
    );
  };

  /** The sources stay as the user has chosen them. */
  override renew(): void {
    // Only load sets isLoading back to false and fills the sources, so a renewal must not take the
    // place of a load that is under way or hasn't succeeded yet.
    if (this.isLoading || !this.detail) {
      this.load();
      return;
    }
    // The page stays as it is meanwhile, and a failure shows only if isGone accepts it; after
    // others the earlier state remains.
    void this.#latest.run(
      () => Promise.all([getSummaryDetail(this.#taskId), getParticipants(this.#taskId)]),
      ([detail, participants]) => this.#set({ detail, participants, error: '' }),
      (failure) => isGone(failure) && this.#set({ error: failureText(failure, 'summary.common.loadingFailed') }),
    );
  }

  readonly choose = (sources: readonly SummarySource[]): void => {
    this.#kept.keep(sources);
    this.#set({ sources });
  };

  readonly confirm = async (): Promise<void> => {
    const complain = beginDeed('summary.confirmPage.confirmFailed');
    // Checked before #submit, so an empty choice sends nothing.
    if (this.sources.length === 0) return complain(t('summary.confirmPage.sourceRequired'), { tone: 'warning' });
    const isDone = await this.#submit(
      () => confirmParticipation(this.#taskId, [...this.sources]),
      'summary.confirmPage.confirmed',
      'summary.confirmPage.confirmFailed',
    );
    if (isDone) this.load();
  };

  /** Answers whether the service took it. */
  readonly decline = (): Promise<boolean> =>
    this.#submit(
      () => declineParticipation(this.#taskId),
      'summary.confirmPage.declined',
      'summary.common.operationFailed',
    );

  async #submit(send: () => Promise<void>, done: TextKey, failed: TextKey): Promise<boolean> {
    // One guard for both answers: a second press while the first is awaited sends nothing and
    // gives false.
    if (this.isSubmitting) return false;
    this.#set({ isSubmitting: true });
    const complain = beginDeed(failed);
    try {
      await send();
      // Not before the service has taken the answer, so that a failed try leaves the kept choice
      // in place.
      this.#kept.forget();
      // The lists show who takes part, and so does the task's own page.
      bus.emit('summary-list-refresh-requested');
      void refreshSummaryAttentionBadge();
      if (this.#isMounted) toast.success(t(done));
      // False once the page has closed, although the answer was taken: confirm then doesn't load
      // again, and the page doesn't navigate after decline.
      return this.#isMounted;
    } catch (failure) {
      complain(failure);
      return false;
    } finally {
      this.#set({ isSubmitting: false });
    }
  }

  /**
   * Takes plain fields only: isInvited has no setter, so Object.assign would throw on it.
   */
  #set(change: Partial<ConfirmVM>): void {
    Object.assign(this, change);
    this.notifyListener();
  }
}
