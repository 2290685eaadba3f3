/*
 * Sets up, changes, switches off and confirms the schedule of a summary task. open() checks
 * whether a schedule is possible and fills config, which shows the dialog; save() and disable()
 * send the choice to the service, write the outcome into the detail view model's state and close
 * the dialog. The requests go through #run, which bars repeats and reports failures. The page may
 * be left while one runs, so isOpen is checked before that state is changed.
 */
import { Zoz } from '@/framework/analytics/zoz';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { type TextKey, t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { refreshSummaryAttentionBadge } from '../../attention/attentionCount';
import { confirmSchedule, createSchedule, toggleSchedule, updateSchedule } from '../../service/calls/schedules';
import {
  hasGenerationTimeRange,
  needsServiceUpgrade,
  savedGenerationRequirement,
} from '../../service/generationConfig';
import { type ScheduleItem, type SummaryTask, TimeRangeType, TriggerType } from '../../service/records';
import {
  DEFAULT_CONFIG,
  type ScheduleConfig,
  scheduleItemToConfig,
  scheduleToParams,
  shouldReactivateOnSave,
} from '../../service/scheduleRules';
import {
  buildScheduleParticipants,
  canDisableLegacyDocumentSchedule,
  isDocumentSummaryDetail,
  isMembersReadyForSave,
  isMultiPerson,
} from '../model/detailRules';
import type { SummaryDetailVM } from '../model/SummaryDetailVM';
import { defaultScheduleInstruction, scheduleInstructionForConfig } from '../model/scheduleInstruction';
import type { DetailState } from '../model/state';
import type { RegenerateVM } from '../regenerate/RegenerateVM';

/** Each person confirms a recurring team summary once. */
const EVERYBODY_CONFIRMS = 1;

/** The schedule that writes the summary again and again. */
export class SchedulingVM extends ProviderListener {
  /** While the dialog is open. */
  config?: ScheduleConfig;
  isSaving = false;
  isDisabling = false;
  isConfirming = false;

  readonly #vm: SummaryDetailVM;
  readonly #regenerate: RegenerateVM;

  constructor(vm: SummaryDetailVM, regenerate: RegenerateVM) {
    super();
    this.#vm = vm;
    this.#regenerate = regenerate;
  }

  readonly open = (): void => {
    const { state, taskId } = this.#vm;
    const { detail, scheduleItem } = state;
    if (!detail) return;
    const complain = beginDeed('summary.common.loadingFailed');
    if (!scheduleItem && detail.schedule_id) {
      // It couldn't be loaded, and a new one must not be set up beside it. The dialog opens once it is there.
      this.#vm.queuedAction = 'schedule';
      void this.#vm.loadDetail();
      return;
    }
    const refusal = findRefusal(state, detail);
    if (refusal) {
      complain(t(refusal), { tone: 'warning' });
      return;
    }
    if (!scheduleItem && lacksSettings(detail)) {
      // open itself is the callback: once the missing settings are saved it runs again from the
      // top, finds them in the task and goes on to the schedule's dialog.
      this.#regenerate.open('full', this.open);
      return;
    }
    Zoz.shared.track('smart_summary_timer_dialog_opened', { summary_id: taskId });
    const config = scheduleItem
      ? {
          ...scheduleItemToConfig(scheduleItem),
          generationInstruction: scheduleInstructionForConfig(state, scheduleItem.generation_instruction),
        }
      : { ...DEFAULT_CONFIG, generationInstruction: defaultScheduleInstruction(state) };
    this.#set({ config });
  };

  /**
   * A save that is under way isn't stopped by this.
   */
  readonly close = (): void => this.#set({ config: undefined });

  readonly save = async (config: ScheduleConfig): Promise<void> => {
    const { taskId, state } = this.#vm;
    const { detail, scheduleItem } = state;
    if (taskId === undefined || !detail) return;
    const complain = beginDeed('summary.common.operationFailed', 'schedule');
    if (isDocumentSummaryDetail(state))
      return complain(t('summary.detail.documentScheduleUnsupported'), { tone: 'warning' });
    // The participants are built from the same state just below, so members that aren't ready must
    // not get that far.
    if (!isMembersReadyForSave(state)) return complain(t('summary.detail.membersLoadingRetry'), { tone: 'warning' });

    const participants = buildScheduleParticipants(state);
    const fields = {
      ...scheduleToParams(config),
      generation_instruction: config.generationInstruction?.trim() ?? '',
      scope: 'task' as const,
      task_id: taskId,
      ...(participants.length > 0 && { participants }),
      ...(isMultiPerson(state) && { confirm_policy: EVERYBODY_CONFIRMS }),
    };
    await this.#run('isSaving', 'summary.common.saveFailed', async () => {
      let saved: ScheduleItem;
      // Another window may have set one up that this page hasn't read yet.
      const knownId = scheduleItem?.schedule_id ?? detail.schedule_id;
      if (knownId) {
        const answer = await updateSchedule(knownId, fields, config);
        // Later entries win: the answer overrides what was known, and an answer without an id, or
        // with 0, keeps knownId. With knownId 7 and an answered id of 0, the schedule stays 7.
        saved = { ...scheduleItem, ...answer, schedule_id: answer?.schedule_id || knownId };
        // Decided by the schedule as it stood before the update, if it was loaded. If this call
        // fails, no success is told and the dialog stays open, though the update has already gone
        // through.
        if (shouldReactivateOnSave(scheduleItem ?? saved)) await toggleSchedule(saved.schedule_id, true, taskId);
        toast.success(t('summary.detail.scheduleSaved'));
      } else {
        const { title, summary_mode, sources = [] } = detail;
        const range = { time_range_type: TimeRangeType.LAST_7_DAYS };
        // fields is spread last, so the last seven days apply only where the config's parameters
        // give no time range type of their own.
        saved = await createSchedule({ title, summary_mode, sources, ...range, ...fields }, config);
        toast.success(t('summary.detail.scheduleCreated'));
      }
      if (!this.#vm.isOpen) return;
      // The task's next change of schedule must be an update that begins from this one, also before it is read again.
      this.#vm.patchDetail({ schedule_id: saved.schedule_id });
      this.#vm.patch({ scheduleItem: { ...saved, is_active: true } });
      void this.#vm.loadSchedule(saved.schedule_id);
      this.close();
    });
  };

  readonly disable = async (): Promise<void> => {
    const { taskId, state } = this.#vm;
    const { scheduleItem } = state;
    if (!scheduleItem) return;
    // A document's schedule can't be set up or changed here, but one that exists may still be
    // switched off where this rule allows it.
    if (isDocumentSummaryDetail(state) && !canDisableLegacyDocumentSchedule(state)) return;
    await this.#run('isDisabling', 'summary.common.operationFailed', async () => {
      const answer = await toggleSchedule(scheduleItem.schedule_id, false, taskId);
      if (!this.#vm.isOpen) return;
      toast.success(t('summary.detail.scheduleDisabled'));
      this.#vm.patch({ scheduleItem: { ...scheduleItem, ...answer, is_active: false } });
      this.close();
    });
  };

  readonly confirmParticipation = async (): Promise<void> => {
    const { taskId, state } = this.#vm;
    const { scheduleItem } = state;
    if (!scheduleItem || isDocumentSummaryDetail(state)) return;
    await this.#run('isConfirming', 'summary.common.operationFailed', async () => {
      await confirmSchedule(scheduleItem.schedule_id, taskId);
      // Comes before the isOpen check, so the badge is refreshed even when the page has been left.
      void refreshSummaryAttentionBadge();
      if (!this.#vm.isOpen) return;
      toast.success(t('summary.detail.scheduleConfirmed'));
      void this.#vm.loadSchedule(scheduleItem.schedule_id);
    });
  };

  /** The flag stands while it runs, so that a second press doesn't repeat it. */
  async #run(flag: 'isSaving' | 'isDisabling' | 'isConfirming', failed: TextKey, work: () => Promise<void>) {
    // No await lies between this check and setting the flag, so two quick presses can't both pass.
    // Each flag bars only its own action.
    if (this[flag]) return;
    this.#set({ [flag]: true });
    const complain = beginDeed(failed, 'schedule');
    try {
      await work();
    } catch (failure) {
      complain(failure);
    } finally {
      this.#set({ [flag]: false });
    }
  }

  #set(change: Partial<SchedulingVM>): void {
    Object.assign(this, change);
    this.notifyListener();
  }
}

/**
 * The first reason that applies is the one shown: a document task without permission is told about
 * documents. With undefined, open() goes on.
 */
function findRefusal(state: DetailState, detail: SummaryTask): TextKey | undefined {
  if (isDocumentSummaryDetail(state)) return 'summary.detail.documentScheduleUnsupported';
  if (!detail.permissions?.can_schedule) return 'summary.generation.schedulePermissionDenied';
  // A schedule that is already loaded can be opened even if the task lists no sources.
  if (!detail.sources?.length && !state.scheduleItem) return 'summary.generation.scheduleSourceFixed';
  return needsServiceUpgrade(detail) ? 'summary.generation.serviceUpgradeRequired' : undefined;
}

/**
 * Only an agent's task is sent back for settings. It needs both a request and a time range; a
 * request of blanks trims to an empty string and counts as missing.
 */
function lacksSettings(detail: SummaryTask): boolean {
  const isComplete = savedGenerationRequirement(detail).trim() && hasGenerationTimeRange(detail);
  return detail.trigger_type === TriggerType.AGENT && !isComplete;
}
