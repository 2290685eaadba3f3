/*
 * Keeps the user's own report in the store up to date, from the first load to the reveal of the
 * finished text. Loads, polls and second looks share one `LatestAnswer`, since they ask for the
 * same record. An accepted load or poll lands in `#apply`, which patches the store, plans the next
 * poll and sets the timer for the reveal. Starting over blanks the known report before loading,
 * and `stop` ends timers and pending answers together.
 */
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { getPersonalResult, listPersonalSummaryVersions } from '../../service/calls/results';
import { type PersonalSummaryResult, WorkerStatus, type WorkflowStage } from '../../service/records';
import { PERSONAL_RESULT_POLL_INTERVAL_MS, WORKFLOW_COMPLETE_REVEAL_DELAY_MS } from '../../service/stages';
import type { DetailStore } from './DetailStore';
import { markRead } from './readMarks';
import { VersionLoader } from './VersionLoader';
import { isWorkerRunning, progressWith, reachStage, workflowStageIndex } from './workflowProgress';

interface ReportHandlers {
  onLoadFailed(failure: unknown): void;
  /** The report that the page has been watching is written, or has failed. */
  onFinished(): void;
}

/** The user's own report: loaded, watched while it is written, and held back until its stages are through. */
export class PersonalReport {
  readonly #store: DetailStore;
  readonly #handlers: ReportHandlers;
  readonly #versions: VersionLoader;
  /** Loads and polls overtake each other, and nothing else. */
  readonly #answers = new LatestAnswer();
  #pollTimer?: ReturnType<typeof setTimeout>;
  #revealTimer?: ReturnType<typeof setTimeout>;

  constructor(store: DetailStore, handlers: ReportHandlers) {
    this.#store = store;
    this.#handlers = handlers;
    this.#versions = new VersionLoader(store, 'personalVersions', listPersonalSummaryVersions);
  }

  async load(taskId: number): Promise<void> {
    // Otherwise a poll already planned could start while this load is still waiting.
    clearTimeout(this.#pollTimer);
    this.#store.patch({ personalLoading: true });
    await this.#answers.run(
      () => getPersonalResult(taskId),
      (result) => {
        this.#apply(taskId, result);
        // Without text there is nothing to list or to mark as read.
        if (!result.content?.trim()) return this.#versions.clear();
        void this.#versions.load(taskId);
        if (result.current_version_id) void markRead(taskId, { personal_version_id: result.current_version_id });
      },
      (failure) => {
        this.#store.patch({ personalLoading: false });
        // The report known before stays in the store. If it was still being written, polling goes
        // on, so one failed load doesn't end the watch.
        this.#watch(taskId);
        this.#handlers.onLoadFailed(failure);
      },
    );
  }

  /** For a finished one, which the user may have changed in another window: the task's record tells nothing of it. */
  async lookAgain(taskId: number): Promise<void> {
    const { personalResult: known, personalLoading } = this.#store.state;
    // A running report is polled anyway, and a load under way will bring the newest version
    // itself.
    if (!known || personalLoading || isWorkerRunning(known)) return;
    // Only a differing version leads to a full load: known 3 and answered 3 changes nothing,
    // answered 4 loads. A failure stays silent.
    await this.#answers.run(
      () => getPersonalResult(taskId),
      ({ version }) => version !== known.version && void this.load(taskId),
      () => {},
    );
  }

  reachStage(stage: WorkflowStage): void {
    const { workflow } = this.#store.state;
    this.#store.patch({ workflow: reachStage(workflow, workflowStageIndex(stage)) });
  }

  /** For a new run that has just been ordered, before the service tells of it. */
  async startOver(taskId: number): Promise<void> {
    const { personalResult } = this.#store.state;
    this.#versions.clear();
    // The old text and its finished status go at once, or they would pass for the outcome of the
    // new run.
    this.#store.patch({
      personalResult: personalResult && {
        ...personalResult,
        worker_status: WorkerStatus.WAITING,
        workflow_stage: '',
        content: '',
        citations: [],
        submitted_at: null,
        generated_at: null,
        msg_count: 0,
      },
      workflow: { index: 0, isGated: true, isRevealed: false },
    });
    await this.load(taskId);
  }

  stop(): void {
    this.#answers.drop();
    clearTimeout(this.#pollTimer);
    clearTimeout(this.#revealTimer);
  }

  #apply(taskId: number, result: PersonalSummaryResult): void {
    // Worked out before the patch, while the store still holds the previous report and progress.
    const workflow = progressWith(this.#store.state, result);
    this.#store.patch({ personalResult: result, personalLoading: false, workflow });
    // Must follow the patch, as `#watch` reads the status from the store.
    this.#watch(taskId);

    // An earlier timer holds the `workflow` of its own answer and would write that older progress
    // back.
    clearTimeout(this.#revealTimer);
    if (workflow.isRevealed || result.worker_status !== WorkerStatus.FINISHED) return;
    this.#revealTimer = setTimeout(() => {
      this.#store.patch({ workflow: { ...workflow, isRevealed: true } });
    }, WORKFLOW_COMPLETE_REVEAL_DELAY_MS);
  }

  /** Looks again soon, while the service is writing. */
  #watch(taskId: number): void {
    clearTimeout(this.#pollTimer);
    if (!this.#store.isOpen || !isWorkerRunning(this.#store.state.personalResult)) return;
    // A single timeout, renewed after each answer, so slow answers don't pile up requests.
    this.#pollTimer = setTimeout(() => void this.#poll(taskId), PERSONAL_RESULT_POLL_INTERVAL_MS);
  }

  async #poll(taskId: number): Promise<void> {
    await this.#answers.run(
      () => getPersonalResult(taskId),
      (result) => {
        this.#apply(taskId, result);
        // Told from here only: a report that was already finished when loaded isn't announced.
        if (!isWorkerRunning(result)) this.#handlers.onFinished();
      },
      () => this.#watch(taskId),
    );
  }
}
