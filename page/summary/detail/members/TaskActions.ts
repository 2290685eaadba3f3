/*
 * Carries out what the user decides about a task, and makes the page and the lists follow. Deeds
 * that change the task at the service go through `#run`, which turns away repeats, announces the
 * change and reports failure. The callback given to it then shows a toast and either reloads the
 * detail or closes the page. The names of deeds under way are shared state, from which `isBusy` is
 * derived. Opening the add dialog, refining and viewing the confirmation call no service here and
 * bypass `#run`.
 */
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { type TextKey, t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { refreshSummaryAttentionBadge } from '../../attention/attentionCount';
import { sendSummaryEvent } from '../../events';
import { addMembers, leaveSummary, removeMember, respondToTask } from '../../service/calls/members';
import { submitPersonalResult } from '../../service/calls/results';
import { cancelSummary, deleteSummary } from '../../service/calls/tasks';
import { isReferenceable } from '../../service/labels';
import { isDocumentSummaryDetail } from '../model/detailRules';
import type { SummaryDetailVM } from '../model/SummaryDetailVM';

/** What the user does with the task as a whole and with its people. */
export class TaskActions extends ProviderListener {
  isAddingMembers = false;

  readonly #vm: SummaryDetailVM;
  /** A second press must not repeat the first. */
  readonly #underWay = new Set<string>();

  constructor(vm: SummaryDetailVM) {
    super();
    this.#vm = vm;
  }

  /**
   * True during any deed, not just the one a button stands for. Deeds with different names may
   * still overlap.
   */
  get isBusy(): boolean {
    return this.#underWay.size > 0;
  }

  respond(answer: 'accept' | 'reject'): void {
    void this.#run(
      'respond',
      (taskId) => respondToTask(taskId, answer),
      'summary.common.operationFailed',
      () => {
        toast.success(t(answer === 'accept' ? 'summary.action.accepted' : 'summary.action.rejected'));
        this.#vm.sendStatusChange();
        return this.#vm.loadDetail();
      },
    );
  }

  submitPersonal(): void {
    void this.#run('submit', submitPersonalResult, 'summary.detail.submitFailed', () => {
      toast.success(t('summary.detail.submitSuccess'));
      return this.#vm.loadDetail();
    });
  }

  cancel(): void {
    void this.#run(
      'cancel',
      (taskId) => cancelSummary(taskId, 'detail'),
      'summary.common.operationFailed',
      () => {
        toast.success(t('summary.detail.cancelSuccess'));
        return this.#vm.loadDetail();
      },
    );
  }

  leave(): void {
    // Nothing is reloaded here, as the page closes.
    void this.#run('leave', leaveSummary, 'summary.detail.leaveFailed', () => {
      toast.success(t('summary.detail.leaveSuccess'));
      this.#vm.closePage();
    });
  }

  /** Deletes the task for everybody. */
  remove(): void {
    // Read at the press, before the deletion starts; an empty string stands for a task without a
    // known channel.
    const { origin_channel_id: channelId = '' } = this.#vm.state.detail ?? {};
    // The event is part of the deed, not of the callback, which is skipped once the page has
    // closed. So a deletion is announced even then.
    const remove = async (taskId: number) => {
      await deleteSummary(taskId, 'detail');
      sendSummaryEvent('chat-summary-deleted', { taskId, channelId });
    };
    void this.#run('remove', remove, 'summary.common.deleteFailed', () => {
      toast.success(t('summary.list.deleteSuccess'));
      this.#vm.closePage();
    });
  }

  /** Takes the summary along into a new conversation with the agent. */
  continueRefine(): void {
    const { detail } = this.#vm.state;
    if (!detail || !isReferenceable(detail)) return;
    Zoz.shared.track('smart_summary_continue_refine_clicked', { summary_id: detail.task_id });
    // Only these fields go along; the texts of the detail stay behind.
    const { task_id, title, trigger_type, status, creator_id, summary_mode, time_range_start, time_range_end } = detail;
    const range = { time_range_start, time_range_end, sources: detail.sources ?? [] };
    const task = { task_id, title, trigger_type, status, creator_id, summary_mode, ...range };
    const { onContinueRefine } = this.#vm.props;
    // A handler from the page's props replaces the event, so the task is never handed over twice.
    if (onContinueRefine) onContinueRefine(task);
    else sendSummaryEvent('summary-open-chat-with-reference', task);
  }

  viewConfirm(): void {
    const { taskId, state, props } = this.#vm;
    if (taskId === undefined || isDocumentSummaryDetail(state)) return;
    if (props.onViewConfirm) props.onViewConfirm(taskId);
    else ZERuv.routeLeft.push(ZERuv.route.get('/summary/confirm', { taskId, onBack: () => ZERuv.routeLeft.pop() }));
  }

  /**
   * The uid is part of the deed's name: two people can be removed side by side, but the same one
   * not twice at once.
   */
  removeMember(uid: string): void {
    void this.#run(
      `remove ${uid}`,
      (taskId) => removeMember(taskId, uid),
      'summary.detail.removeMemberFailed',
      () => {
        toast.success(t('summary.detail.removeMemberSuccess'));
        return this.#vm.loadDetail();
      },
    );
  }

  openAddMember(): void {
    // The candidates are worked out from the detail, so the dialog waits for one.
    if (this.#vm.state.detail) this.#set({ isAddingMembers: true });
  }

  /**
   * An arrow function in a field, because the dialog passes it on as a bare callback and `this`
   * must hold.
   */
  readonly closeAddMember = (): void => this.#set({ isAddingMembers: false });

  addMembers(uids: string[]): Promise<void> {
    return this.#run(
      'add',
      (taskId) => addMembers(taskId, uids),
      'summary.detail.addMemberFailed',
      () => {
        toast.success(t('summary.detail.addMemberSuccess'));
        // Closed only after success, so a failure leaves the dialog and its choice in place. It
        // comes before the reload, which the dialog needn't wait for.
        this.closeAddMember();
        return this.#vm.loadDetail();
      },
    );
  }

  /**
   * The lists hear of it in any case. What the page says and does afterwards concerns nobody once it has closed. The
   * buttons rest until it shows the outcome, or a double click would do the same again, and fail.
   */
  async #run(
    name: string,
    deed: (taskId: number) => Promise<void>,
    failedText: TextKey,
    onDone: () => unknown,
  ): Promise<void> {
    const { taskId } = this.#vm;
    // No `await` stands between this check and the `add`, so a second click can't slip through.
    if (taskId === undefined || this.#underWay.has(name)) return;
    this.#underWay.add(name);
    this.notifyListener();
    const complain = beginDeed(failedText);
    try {
      await deed(taskId);
      // Sent after each deed that succeeds, whatever its kind, and skipped when `deed` throws.
      sendSummaryEvent('summary-task-regenerated', { taskIds: [taskId] });
      void refreshSummaryAttentionBadge();
      // Awaited, so that the name stays in the set until a reload is through. If `onDone` rejects,
      // that ends in the same complaint as a failed deed.
      if (this.#vm.isOpen) await onDone();
    } catch (failure) {
      complain(failure);
    } finally {
      this.#underWay.delete(name);
      this.notifyListener();
    }
  }

  #set(change: Pick<TaskActions, 'isAddingMembers'>): void {
    Object.assign(this, change);
    this.notifyListener();
  }
}
