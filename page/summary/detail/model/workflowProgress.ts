import {
  type PersonalSummaryResult,
  SummaryMode,
  TaskStatus,
  WorkerStatus,
  type WorkflowStage,
} from '../../service/records';
import { SUMMARY_WORKFLOW_STAGES } from '../../service/stages';
import type { DetailState, WorkflowProgress } from './state';

const LAST_STAGE = SUMMARY_WORKFLOW_STAGES.length - 1;

/** -1 for none, and for one of a newer service. */
export function workflowStageIndex(stage: WorkflowStage | '' | undefined): number {
  return SUMMARY_WORKFLOW_STAGES.findIndex(({ key }) => key === stage);
}

export function isWorkerRunning(result: PersonalSummaryResult | undefined): boolean {
  return result?.worker_status === WorkerStatus.WAITING || result?.worker_status === WorkerStatus.WORKING;
}

/** A stage is under way, and holds the text back. */
export function reachStage(progress: WorkflowProgress, index: number): WorkflowProgress {
  return index < 0 ? progress : { index: Math.max(progress.index, index), isGated: true, isRevealed: false };
}

/**
 * The progress once this report has arrived. What was finished before the page looked shows at once; what finishes under
 * the reader's eyes is held at the last stage for a moment, which is the caller's to end.
 */
export function progressWith(
  { detail, personalResult: before, workflow }: Pick<DetailState, 'detail' | 'personalResult' | 'workflow'>,
  result: PersonalSummaryResult,
): WorkflowProgress {
  const stage = workflowStageIndex(result.workflow_stage);
  const isHeldBack = workflow.isGated && !workflow.isRevealed;
  const isUnfinished = isWorkerRunning(result) || result.worker_status === WorkerStatus.FAILED;
  if (detail?.summary_mode !== SummaryMode.BY_PERSON || !(isUnfinished || isHeldBack)) {
    return { index: stage, isGated: false, isRevealed: true };
  }
  if (!isUnfinished) return reachStage(workflow, LAST_STAGE);
  const isNewRun = isWorkerRunning(result) && before !== undefined && !isWorkerRunning(before);
  if (isNewRun) return reachStage({ ...workflow, index: -1 }, Math.max(stage, 0));
  // A failed run shows the stage that it reached, as the service says.
  if (result.worker_status === WorkerStatus.FAILED && stage >= 0)
    return { index: stage, isGated: true, isRevealed: false };
  return reachStage(workflow, Math.max(stage, 0));
}

export type StageState = 'done' | 'active' | 'failed' | 'pending';

/** How far each stage is, in their order. */
export function stageStates({ detail, personalResult, workflow }: DetailState): StageState[] {
  const { status } = detail ?? {};
  const isRunning = status === TaskStatus.PENDING || status === TaskStatus.PROCESSING;
  const current = workflow.index < 0 && isRunning ? 0 : workflow.index;
  const isFinished = status === TaskStatus.COMPLETED || personalResult?.worker_status === WorkerStatus.FINISHED;
  const isAllDone = isFinished && workflow.isRevealed;
  return SUMMARY_WORKFLOW_STAGES.map((_, index) => {
    if (isAllDone || index < current) return 'done';
    if (index > current) return 'pending';
    return personalResult?.worker_status === WorkerStatus.FAILED ? 'failed' : 'active';
  });
}
