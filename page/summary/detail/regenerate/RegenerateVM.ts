import { Zoz } from '@/framework/analytics/zoz';
import { beginDeed } from '@/framework/controls/deed';
import { isCanceled } from '@/framework/rest/normalizeApiError';
import { type TextKey, t } from '@/framework/text/i18n';
import { sendSummaryEvent } from '../../events';
import type { DateRange } from '../../selectors/TimeRangePicker';
import { type GenerationSettings, regenerateSummary } from '../../service/calls/tasks';
import {
  canCompleteGenerationConfig,
  hasGenerationTimeRange,
  needsServiceUpgrade,
} from '../../service/generationConfig';
import { type SummarySource, TriggerType } from '../../service/records';
import { parseBackendTime } from '../../service/times';
import { regenerate, saveForSchedule } from './newRequest';
import { type RegenerateMode, RequestTexts } from './RequestTexts';
import { hasRefineBase, refine } from './refinement';

interface RegenerateForm {
  sources: readonly SummarySource[];
  range?: DateRange;
  /** The dialog completes what a schedule needs; this opens the schedule's own dialog afterwards. */
  onCompleted?: () => void;
}

const FAILED: TextKey = 'summary.common.operationFailed';

/** The dialog that asks how a summary is to be changed, or what its schedule still needs, and has it done. */
export class RegenerateVM extends RequestTexts {
  /** While the dialog is open. */
  form?: RegenerateForm;
  isSubmitting = false;

  open(mode: RegenerateMode = 'refine', onCompleted?: () => void): void {
    const { detail } = this.vm.state;
    if (!detail) return;
    const start = parseBackendTime(detail.time_range_start);
    const end = parseBackendTime(detail.time_range_end);
    const range = start && end && hasGenerationTimeRange(detail) ? { start, end } : undefined;
    this.beginIn(mode);
    this.#set({ form: { sources: detail.sources ?? [], range, onCompleted } });
  }

  /** A refinement that runs goes on. */
  readonly close = (): void => this.#set({ form: undefined });

  edit(change: Partial<Pick<RegenerateForm, 'sources' | 'range'>>): void {
    if (this.form) this.#set({ form: { ...this.form, ...change } });
  }

  get needsServiceUpgrade(): boolean {
    return needsServiceUpgrade(this.vm.state.detail);
  }

  /** An agent's task may not have kept what a run reads. */
  get #isCompleting(): boolean {
    return this.mode === 'full' && canCompleteGenerationConfig(this.vm.state.detail, Boolean(this.form?.onCompleted));
  }

  get asksForSources(): boolean {
    return this.#isCompleting && !this.vm.state.detail?.sources?.length;
  }

  get asksForRange(): boolean {
    const { detail } = this.vm.state;
    return this.#isCompleting && detail !== undefined && !hasGenerationTimeRange(detail);
  }

  get maySubmit(): boolean {
    const { form } = this;
    if (!form || this.isSubmitting || !this.text.trim()) return false;
    if (this.mode === 'refine') return hasRefineBase(this.vm.state);
    return !this.needsServiceUpgrade && !(this.#isCompleting && (form.sources.length === 0 || !form.range));
  }

  /** What an agent's task was asked for may be missing, so the user is asked. Any other runs as it did before. */
  retry(): void {
    const { detail } = this.vm.state;
    if (!detail) return;
    const { task_id: taskId, status, trigger_type } = detail;
    Zoz.shared.track('smart_summary_retried', { summary_id: taskId, prev_status: status });
    if (this.needsServiceUpgrade) {
      beginDeed(FAILED)(t('summary.generation.serviceUpgradeRequired'));
    } else if (trigger_type === TriggerType.AGENT) {
      this.open('full');
    } else {
      void this.#submit(async () => {
        await regenerateSummary(taskId, undefined, status);
        sendSummaryEvent('summary-task-regenerated', { taskIds: [taskId] });
        void this.vm.loadDetail();
      });
    }
  }

  async confirm(): Promise<void> {
    const { form, mode, vm } = this;
    const { detail } = vm.state;
    if (!detail || !form || !this.maySubmit) return;
    const { task_id: taskId, schedule_id } = detail;
    const { onCompleted, sources } = form;
    if (onCompleted && (schedule_id || sources.length === 0)) {
      return beginDeed(FAILED)(t('summary.generation.scheduleSourceFixed'), { tone: 'warning' });
    }
    const settings = this.#settingsOf(form);
    const forgetText = this.takeText();
    // The new text is what the user wants to see next, not an older version.
    vm.patch({ versionPreview: undefined });
    await this.#submit(async () => {
      if (mode === 'refine') {
        this.close();
        await refine(vm, taskId, settings.topic);
      } else {
        await (onCompleted ? saveForSchedule : regenerate)(vm, taskId, settings);
        this.close();
      }
      forgetText();
      if (!vm.isOpen) return;
      if (onCompleted) onCompleted();
      else sendSummaryEvent('summary-task-regenerated', { taskIds: [taskId] });
    });
  }

  #settingsOf({ sources, range }: RegenerateForm): GenerationSettings {
    return {
      topic: this.text.trim(),
      ...(this.asksForSources && { sources: [...sources] }),
      ...(this.asksForRange &&
        range && { time_range: { start: range.start.toISOString(), end: range.end.toISOString() } }),
    };
  }

  /** A failure leaves a dialog that is still open as it was. */
  async #submit(work: () => Promise<void>): Promise<void> {
    if (this.isSubmitting) return;
    this.#set({ isSubmitting: true });
    const complain = beginDeed(FAILED);
    try {
      await work();
    } catch (failure) {
      if (!isCanceled(failure)) complain(failure);
    } finally {
      this.#set({ isSubmitting: false });
    }
  }

  #set(change: Partial<Pick<RegenerateVM, 'form' | 'isSubmitting'>>): void {
    Object.assign(this, change);
    this.notifyListener();
  }
}
