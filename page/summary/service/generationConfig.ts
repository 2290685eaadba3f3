// The request, sources and period that a task made by the agent may keep, for regenerating or scheduling it later.
import { getSummaryTypeKind } from './labels';
import { SummaryMode, type SummaryTask, TriggerType } from './records';
import { parseBackendTime } from './times';

/** An older service keeps none. */
export function supportsGenerationConfig({ generation_requirement }: SummaryTask): boolean {
  return typeof generation_requirement === 'string';
}

/** For an agent's task to be written anew or repeated. */
export function needsServiceUpgrade(task: SummaryTask | undefined): boolean {
  return task?.trigger_type === TriggerType.AGENT && !supportsGenerationConfig(task);
}

export function savedGenerationRequirement(task: SummaryTask | null | undefined): string {
  if (!task) return '';
  const { generation_requirement: saved, trigger_type, topic, title } = task;
  if (saved?.trim()) return saved;
  // The agent's title and topic say what came out, not what was asked for.
  return trigger_type === TriggerType.AGENT ? '' : topic || title || '';
}

export function hasGenerationTimeRange({ time_range_start, time_range_end }: SummaryTask): boolean {
  const start = parseBackendTime(time_range_start);
  const end = parseBackendTime(time_range_end);
  return start !== undefined && end !== undefined && end > start;
}

export function canCompleteGenerationConfig(task: SummaryTask | null | undefined, forSchedule = false): boolean {
  if (!task || task.schedule_id || task.trigger_type !== TriggerType.AGENT || !supportsGenerationConfig(task)) {
    return false;
  }
  return forSchedule || (task.summary_mode === SummaryMode.BY_PERSON && getSummaryTypeKind(task) === 'quick');
}
