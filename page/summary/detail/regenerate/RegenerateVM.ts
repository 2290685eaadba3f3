import { KeptInput } from '@/conversation/drafts/KeptInput';
import { Zoz } from '@/framework/analytics/zoz';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { cutText } from '@/framework/format/cutText';
import type { DictationTarget, TextRange } from '@/framework/format/dictatedText';
import type { UnfinishedWork } from '@/framework/leaving/places';
import { isCanceled } from '@/framework/rest/normalizeApiError';
import { type TextKey, t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { sendSummaryEvent } from '../../events';
import type { DateRange } from '../../selectors/TimeRangePicker';
import { regeneratePersonalSummary } from '../../service/calls/results';
import {
  type GenerationSettings,
  getSummaryDetail,
  regenerateSummary,
  saveGenerationConfig,
} from '../../service/calls/tasks';
import {
  canCompleteGenerationConfig,
  hasGenerationTimeRange,
  savedGenerationRequirement,
  supportsGenerationConfig,
} from '../../service/generationConfig';
import { isReferenceable } from '../../service/labels';
import { type SummarySource, TaskStatus, TriggerType } from '../../service/records';
import {
  AGENT_GENERATION_INPUT_MAX_LENGTH,
  applyRegenerateVoiceInput,
  SUMMARY_INPUT_MAX_LENGTH,
} from '../../service/requestTexts';
import { parseBackendTime } from '../../service/times';
import { isByPerson, isMultiCollab, shouldOperateOnTeamSummary } from '../model/detailRules';
import { failureText } from '../model/failures';
import type { SummaryDetailVM } from '../model/SummaryDetailVM';
import { resetInstruction } from '../model/scheduleInstruction';
import { hasRefineBase, RefinementFailure, refine } from './refinement';

/** "refine" changes the present text by feedback; "full" reads everything again and writes a new one. */
export type RegenerateMode = 'refine' | 'full';

interface RegenerateForm {
  mode: RegenerateMode;
  /** What is typed in each mode. */
  texts: Record<RegenerateMode, string>;
  sources: readonly SummarySource[];
  range?: DateRange;
  /** The dialog completes what a schedule needs; this opens the schedule's own dialog afterwards. */
  onCompleted?: () => void;
}

/** Writes a finished summary anew, or changes it by feedback. */
export class RegenerateVM extends ProviderListener implements UnfinishedWork {
  readonly name = 'base.leaving.window';
  readonly outlives = 'place';
  /** While the dialog is open. */
  form?: RegenerateForm;
  isSubmitting = false;

  readonly #vm: SummaryDetailVM;
  readonly #kept: KeptInput<Partial<Record<RegenerateMode, string>>>;
  /** Typed and not carried out yet. Neither closing the dialog nor a failure or a reload loses it. */
  #unsent: Partial<Record<RegenerateMode, string>>;
  /** In which a dictation began: the text belongs there, whatever is chosen meanwhile. */
  #dictationMode?: RegenerateMode;

  constructor(vm: SummaryDetailVM) {
    super();
    this.#vm = vm;
    this.#kept = new KeptInput(`summary-regenerate:${vm.props.taskId}`);
    this.#unsent = this.#kept.read() ?? {};
  }

  isUnfinished(): boolean {
    return Object.values(this.#unsent).some((text) => text.trim() !== '');
  }

  open(): void {
    this.#openWith({});
  }

  /** An agent's task may lack what each run of a schedule needs. */
  completeForSchedule(onCompleted: () => void): void {
    this.#openWith({ mode: 'full', onCompleted });
  }

  #openWith(change: Partial<RegenerateForm>): void {
    const { detail } = this.#vm.state;
    if (!detail) return;
    const start = parseBackendTime(detail.time_range_start);
    const end = parseBackendTime(detail.time_range_end);
    this.#dictationMode = undefined;
    this.#set({
      form: {
        mode: 'refine',
        texts: { refine: '', full: savedGenerationRequirement(detail), ...this.#unsent },
        sources: detail.sources ?? [],
        range: start && end && hasGenerationTimeRange(detail) ? { start, end } : undefined,
        ...change,
      },
    });
  }

  /** A refinement that runs goes on. */
  readonly close = (): void => this.#set({ form: undefined });

  edit(change: Partial<Pick<RegenerateForm, 'mode' | 'sources' | 'range'>>): void {
    if (this.form) this.#set({ form: { ...this.form, ...change } });
  }

  // The text field

  get limit(): number {
    return this.#countsCodePoints(this.form?.mode) ? AGENT_GENERATION_INPUT_MAX_LENGTH : SUMMARY_INPUT_MAX_LENGTH;
  }

  get text(): string {
    return this.form ? this.form.texts[this.form.mode] : '';
  }

  get textLength(): number {
    return this.#countsCodePoints(this.form?.mode) ? [...this.text].length : this.text.length;
  }

  readonly type = (text: string): void => {
    const isCounted = this.#countsCodePoints(this.form?.mode);
    this.#setText(isCounted ? [...text].slice(0, this.limit).join('') : cutText(text, this.limit));
  };

  readonly startDictation = (): void => {
    this.#dictationMode = this.form?.mode;
  };

  readonly dictatedText = (): string => {
    const mode = this.#dictationMode ?? this.form?.mode;
    return (mode && this.form?.texts[mode]) ?? '';
  };

  readonly addDictation = (spoken: string, target: DictationTarget, range: TextRange): void => {
    const mode = this.#dictationMode ?? this.form?.mode;
    this.#dictationMode = undefined;
    if (!this.form || !mode) return;
    const isCounted = this.#countsCodePoints(mode);
    const limit = isCounted ? AGENT_GENERATION_INPUT_MAX_LENGTH : SUMMARY_INPUT_MAX_LENGTH;
    this.#setText(applyRegenerateVoiceInput(this.form.texts[mode], spoken, target, range, limit, isCounted), mode);
  };

  #setText(text: string, mode = this.form?.mode): void {
    if (!this.form || !mode) return;
    this.#unsent = { ...this.#unsent, [mode]: text };
    this.#kept.keep(this.#unsent);
    this.#set({ form: { ...this.form, texts: { ...this.form.texts, [mode]: text } } });
  }

  #forgetTexts(): void {
    this.#unsent = {};
    this.#kept.forget();
  }

  /** The agent's own requests may be long, and the service counts them by characters. */
  #countsCodePoints(mode: RegenerateMode | undefined): boolean {
    const { detail } = this.#vm.state;
    return mode === 'full' && detail?.trigger_type === TriggerType.AGENT && supportsGenerationConfig(detail);
  }

  // What the dialog offers

  /** An older service can't write an agent's task anew. */
  get needsServiceUpgrade(): boolean {
    const { detail } = this.#vm.state;
    return detail?.trigger_type === TriggerType.AGENT && !supportsGenerationConfig(detail);
  }

  get #isCompleting(): boolean {
    const { detail } = this.#vm.state;
    return this.form?.mode === 'full' && canCompleteGenerationConfig(detail, Boolean(this.form.onCompleted));
  }

  get asksForSources(): boolean {
    return this.#isCompleting && !this.#vm.state.detail?.sources?.length;
  }

  get asksForRange(): boolean {
    const { detail } = this.#vm.state;
    return this.#isCompleting && detail !== undefined && !hasGenerationTimeRange(detail);
  }

  get maySubmit(): boolean {
    const { form } = this;
    if (!form || this.isSubmitting || !this.text.trim()) return false;
    if (form.mode === 'refine') return hasRefineBase(this.#vm.state);
    return !this.needsServiceUpgrade && !(this.#isCompleting && (form.sources.length === 0 || !form.range));
  }

  // Carrying it out

  retry(): void {
    const { taskId, state } = this.#vm;
    if (taskId === undefined || !state.detail) return;
    const { status, trigger_type } = state.detail;
    Zoz.shared.track('smart_summary_retried', { summary_id: taskId, prev_status: status });
    if (trigger_type !== TriggerType.AGENT) {
      void this.#submit(async () => {
        await regenerateSummary(taskId, undefined, status);
        sendSummaryEvent('summary-task-regenerated', { taskIds: [taskId] });
        void this.#vm.loadDetail();
      });
    } else if (this.needsServiceUpgrade) {
      beginDeed(FAILED)(t('summary.generation.serviceUpgradeRequired'));
    } else {
      this.#openWith({ mode: 'full' });
    }
  }

  async confirm(): Promise<void> {
    const { taskId } = this.#vm;
    const { form } = this;
    if (taskId === undefined || !form || !this.maySubmit) return;
    const text = this.text.trim();
    const unsent = this.#unsent;
    // The new text is what the user wants to see next, not an older version.
    this.#vm.patch({ versionPreview: undefined });
    await this.#submit(async () => {
      if (form.onCompleted) return this.#saveConfig(taskId, text, form.onCompleted);
      if (form.mode === 'refine') await this.#refine(taskId, text);
      else await this.#regenerate(taskId, text);
      if (this.#unsent === unsent) this.#forgetTexts();
      if (this.#vm.isOpen) sendSummaryEvent('summary-task-regenerated', { taskIds: [taskId] });
    });
  }

  /** A failure leaves a dialog that is still open as it was. */
  async #submit(work: () => Promise<void>): Promise<void> {
    if (this.isSubmitting) return;
    this.#set({ isSubmitting: true });
    const complain = beginDeed(FAILED);
    try {
      await work();
    } catch (failure) {
      if (!isCanceled(failure)) complain(textOf(failure));
    } finally {
      this.#set({ isSubmitting: false });
    }
  }

  async #saveConfig(taskId: number, text: string, onCompleted: () => void): Promise<void> {
    if (this.#vm.state.detail?.schedule_id || !this.form?.sources.length) {
      return beginDeed(FAILED)(t('summary.generation.scheduleSourceFixed'), { tone: 'warning' });
    }
    await saveGenerationConfig(taskId, this.#settings(text));
    this.#vm.patch({ detail: await getSummaryDetail(taskId) });
    this.#forgetTexts();
    if (!this.#vm.isOpen) return;
    this.close();
    onCompleted();
  }

  async #refine(taskId: number, feedback: string): Promise<void> {
    this.close();
    const version = await refine(this.#vm, taskId, feedback);
    toast.success(t('summary.detail.refineSuccess', { values: { version: version ?? '' } }));
    // The outcome tells of its text only. The load also marks it as read, for the user has been watching.
    void this.#vm.loadDetail();
  }

  async #regenerate(taskId: number, text: string): Promise<void> {
    const { state } = this.#vm;
    const status = state.detail?.status;
    const isTeam = shouldOperateOnTeamSummary(state);
    // Before the team has a result, each person's report is their own affair.
    const isOwnReport = !isTeam && isMultiCollab(state);

    if (isOwnReport) await regeneratePersonalSummary(taskId, { topic: text }, status);
    else await regenerateSummary(taskId, isTeam ? { topic: text } : this.#settings(text), status);
    if (!this.#vm.isOpen) return;

    toast.success(t('summary.detail.regenerateStarted'));
    this.close();
    if (isOwnReport) {
      this.#vm.startPersonalRun();
      return;
    }
    this.#vm.patch(resetInstruction(this.#vm.state, text));
    if (isTeam) {
      this.#vm.followNewRun('team');
      const title = state.detail?.trigger_type === TriggerType.AGENT ? state.detail.title : text;
      this.#vm.patchDetail({ topic: text, title, status: TaskStatus.PENDING });
    } else if (isByPerson(state)) {
      this.#vm.followNewRun('personal');
    }
    void this.#vm.loadDetail();
  }

  /** What the dialog asked for, beside the request itself. */
  #settings(topic: string): GenerationSettings {
    const { sources = [], range } = this.form ?? {};
    return {
      topic,
      ...(this.asksForSources && { sources: [...sources] }),
      ...(this.asksForRange &&
        range && { time_range: { start: range.start.toISOString(), end: range.end.toISOString() } }),
    };
  }

  /** Takes the summary along into a new conversation with the agent. */
  continueRefine(): void {
    const { detail } = this.#vm.state;
    if (!detail || !isReferenceable(detail)) return;
    Zoz.shared.track('smart_summary_continue_refine_clicked', { summary_id: detail.task_id });
    const { task_id, title, trigger_type, status, creator_id, summary_mode, time_range_start, time_range_end } = detail;
    const range = { time_range_start, time_range_end, sources: detail.sources ?? [] };
    const task = { task_id, title, trigger_type, status, creator_id, summary_mode, ...range };
    const { onContinueRefine } = this.#vm.props;
    if (onContinueRefine) onContinueRefine(task);
    else sendSummaryEvent('summary-open-chat-with-reference', task);
  }

  #set(change: Partial<RegenerateVM>): void {
    Object.assign(this, change);
    this.notifyListener();
  }
}

const FAILED: TextKey = 'summary.common.operationFailed';

function textOf(failure: unknown): string {
  return (failure instanceof RefinementFailure && failure.message) || failureText(failure, FAILED);
}
