// How tasks, sources and people are named and coloured everywhere in the feature. The texts follow the locale, so a view
// that shows one follows it too, by `useI18n`.
import type { Tone } from '@/framework/controls/ToneIcon';
import { i18n, type TextKey, t } from '@/framework/text/i18n';
import {
  ParticipantStatus,
  SourceType,
  SummaryMode,
  type SummaryTask,
  TaskStatus,
  TimeRangeType,
  TriggerType,
} from './records';

/** A number may come from a newer service, so none is taken for granted. */
type Labels = Readonly<Record<number, TextKey | undefined>>;

/**
 * Holds keys, not texts. The text is looked up when a label is asked for, so a change of locale
 * needs no new table.
 */
const STATUS_LABELS: Labels = {
  [TaskStatus.PENDING]: 'summary.status.pending',
  [TaskStatus.WAITING_CONFIRM]: 'summary.status.waitingConfirm',
  [TaskStatus.PROCESSING]: 'summary.status.processing',
  [TaskStatus.COMPLETED]: 'summary.status.completed',
  [TaskStatus.FAILED]: 'summary.status.failed',
  [TaskStatus.CANCELLED]: 'summary.status.cancelled',
};

const SOURCE_TYPE_LABELS: Labels = {
  [SourceType.GROUP_CHAT]: 'summary.source.groupChat',
  [SourceType.THREAD]: 'summary.source.thread',
  [SourceType.DIRECT_MESSAGE]: 'summary.source.directMessage',
  [SourceType.DOCUMENT]: 'summary.source.document',
};

const PARTICIPANT_STATUS_LABELS: Labels = {
  [ParticipantStatus.PENDING]: 'summary.participant.pending',
  [ParticipantStatus.CONFIRMED]: 'summary.participant.confirmed',
  [ParticipantStatus.DECLINED]: 'summary.participant.declined',
};

const TIME_RANGE_TYPE_LABELS: Labels = {
  [TimeRangeType.LAST_24_HOURS]: 'summary.timeRange.last24h',
  [TimeRangeType.LAST_7_DAYS]: 'summary.timeRange.last7d',
  [TimeRangeType.LAST_30_DAYS]: 'summary.timeRange.last30d',
  [TimeRangeType.SINCE_LAST_SUMMARY]: 'summary.timeRange.sinceLastSummary',
};

/**
 * Compares with undefined instead of testing for truth, so that a value of 0 would still be looked
 * up. A missing value and a number without an entry both end at the "unknown" text.
 */
const labelOf = (labels: Labels) => (value: number | undefined) =>
  t((value !== undefined && labels[value]) || 'summary.common.unknown');

/**
 * These four run `labelOf` as the module loads, so it and the tables must stand above them.
 */
export const getStatusLabel = labelOf(STATUS_LABELS);
export const getSourceTypeLabel = labelOf(SOURCE_TYPE_LABELS);
export const getParticipantStatusLabel = labelOf(PARTICIPANT_STATUS_LABELS);
export const getTimeRangeTypeLabel = labelOf(TIME_RANGE_TYPE_LABELS);

/**
 * Anything but `BY_GROUP` reads as by person, a missing or new mode too. Unlike the labels above
 * it has no "unknown".
 */
export function getModeLabel(mode: number | undefined): string {
  return t(mode === SummaryMode.BY_GROUP ? 'summary.mode.byGroup' : 'summary.mode.byPerson');
}

/**
 * The three statuses that can still be cancelled share the warning colour.
 */
const STATUS_COLORS: Readonly<Record<number, string | undefined>> = {
  [TaskStatus.PENDING]: 'var(--vz-color-warning)',
  [TaskStatus.WAITING_CONFIRM]: 'var(--vz-color-warning)',
  [TaskStatus.PROCESSING]: 'var(--vz-color-warning)',
  [TaskStatus.COMPLETED]: 'var(--vz-color-success)',
  [TaskStatus.FAILED]: 'var(--vz-color-danger)',
  [TaskStatus.CANCELLED]: 'var(--vz-text-tertiary)',
};

/**
 * Gives undefined for a status without an entry, so the caller must do without a colour then.
 */
export function getStatusColor(status: number): string | undefined {
  return STATUS_COLORS[status];
}

/**
 * A missing or unknown status gets the same tone as a pending one.
 */
export function getParticipantTone(status: ParticipantStatus | undefined): Tone {
  if (status === ParticipantStatus.CONFIRMED) return 'success';
  return status === ParticipantStatus.DECLINED ? 'error' : 'warning';
}

/** Of chats. */
export function getSourceTypeOptions(): { value: SourceType; label: string }[] {
  // `DOCUMENT` has a label but is left out, since the choice is among chats.
  const types = [SourceType.GROUP_CHAT, SourceType.THREAD, SourceType.DIRECT_MESSAGE];
  return types.map((value) => ({ value, label: getSourceTypeLabel(value) }));
}

export function getTimeRangeTypeOptions(): { value: TimeRangeType; label: string }[] {
  // Relies on `TimeRangeType` being a plain object of values. A numeric enum would list its names
  // here as well.
  return Object.values(TimeRangeType).map((value) => ({ value, label: getTimeRangeTypeLabel(value) }));
}

/**
 * The order has no effect. `as const` keeps the exact words, from which the type of the text key
 * below is built.
 */
const AGENT_PHASES = ['understand', 'retrieve', 'filter', 'distill', 'compose', 'reply'] as const;

/** What the agent is doing. */
export function getPhaseLabel(phase: string | undefined): string {
  // `find` gives back the known word with its narrow type, which `includes` would not. "filter"
  // ends in `progress.filter`, while an unknown or missing phase ends in `progress.fallback`.
  return t(`summary.common.agentChat.progress.${AGENT_PHASES.find((known) => known === phase) ?? 'fallback'}`);
}

// What a status allows

const ACTIVE_STATUSES: readonly TaskStatus[] = [TaskStatus.PENDING, TaskStatus.WAITING_CONFIRM, TaskStatus.PROCESSING];
/**
 * A new status has to be entered in one of these two lists by hand.
 */
const TERMINAL_STATUSES: readonly TaskStatus[] = [TaskStatus.COMPLETED, TaskStatus.FAILED, TaskStatus.CANCELLED];

/**
 * Not the opposite of `isTerminalStatus`: for a status in neither list both are false.
 */
export const canCancel = (status: TaskStatus) => ACTIVE_STATUSES.includes(status);
export const isTerminalStatus = (status: TaskStatus) => TERMINAL_STATUSES.includes(status);

// What a task is

export type SummaryTypeKind = 'multi' | 'quick';

/**
 * One participant or none is "quick", two are "multi". The default covers a missing list but not
 * null, which `withoutNulls` has removed from the service's answers. `canCompleteGenerationConfig`
 * depends on this too.
 */
export function getSummaryTypeKind({ participants = [] }: Pick<SummaryTask, 'participants'>): SummaryTypeKind {
  return participants.length > 1 ? 'multi' : 'quick';
}

export function getSummaryTypeLabel(kind: SummaryTypeKind): string {
  return t(kind === 'multi' ? 'summary.summaryCard.teamType' : 'summary.summaryCard.personalType');
}

/** Whether a new agent conversation may quote the task. */
export function isReferenceable({ referenceable, trigger_type }: Partial<SummaryTask>): boolean {
  // The service's own flag decides when present, even when it is false. The comparison binds
  // tighter than `??`, so the trigger counts only without a flag.
  return referenceable ?? trigger_type === TriggerType.AGENT;
}

/** "From Launch and 2 other chats"; nothing without a source. */
export function getSourceInfo({ sources = [] }: Pick<SummaryTask, 'sources'>): string | undefined {
  const [first] = sources;
  if (!first) return undefined;
  // An empty name falls back to the id too, which `??` would not do.
  const name = first.source_name || first.source_id;
  if (sources.length === 1) return t('summary.summaryCard.sourceFrom', { values: { name } });
  // The Chinese text counts the named chat too.
  const count = i18n.getLocale() === 'zh-CN' ? sources.length : sources.length - 1;
  // With three sources the English text gets a count of 2 and the Chinese one gets 3.
  return t('summary.summaryCard.sourceFromMultiple', { values: { name, count } });
}
