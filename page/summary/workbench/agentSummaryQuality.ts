/*
 * Sends one analytics event about a saved agent summary, with its finish status, its number of
 * gaps and the kind of the first gap.
 */
import { Zoz } from '@/framework/analytics/zoz';
import { type CreationSetting, originProperties } from '../create/announceTask';
import type { SavedAgentSummary } from '../service/records';

/**
 * A first gap of a kind outside this list is counted as 'other'.
 */
const QUALITY_GAP_KINDS = [
  'channel',
  'coverage',
  'truncation',
  'output_truncation',
  'dropped',
  'citation',
  'tool_error',
  'evidence',
];

/** Reports how complete the agent says a saved summary is, without a word of it. */
export function trackAgentSummaryQuality(
  { task_id, finish_status, gaps = [] }: Pick<SavedAgentSummary, 'task_id' | 'finish_status' | 'gaps'>,
  setting: CreationSetting,
): void {
  // Without gaps this is undefined, and the event has no first_gap_kind.
  const kind = gaps[0]?.kind;
  Zoz.shared.track('smart_summary_quality_gate', {
    ...originProperties(setting),
    trigger_mode: 'agent',
    task_id,
    finish_status: finish_status ?? 'unreported',
    gap_count: gaps.length,
    ...(kind && { first_gap_kind: QUALITY_GAP_KINDS.includes(kind) ? kind : 'other' }),
  });
}
