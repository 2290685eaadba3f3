// What the page of a task shows and offers, decided from what is known of the task.
import {
  ParticipantStatus,
  type PersonalSummaryResult,
  SourceType,
  type SummaryMember,
  SummaryMode,
  type SummaryParticipant,
  type SummaryTask,
  TaskStatus,
  TriggerType,
  WorkerStatus,
} from '../../service/records';
import { deriveSummaryDisplayContent } from '../../service/requestTexts';
import type { DetailState, RefineTarget, VersionHistory } from './state';
import { isWorkerRunning } from './workflowProgress';

const hasText = (text: string | null | undefined) => Boolean(text?.trim());

// The task

/** The agent's title says what came out; anybody else's topic says what was asked for. */
export function taskHeading({ trigger_type, title, topic }: SummaryTask): string {
  return deriveSummaryDisplayContent((trigger_type !== TriggerType.AGENT && topic) || title || '');
}

export function isDocumentSummaryDetail({ detail }: DetailState): boolean {
  return detail?.sources?.some(({ source_type }) => source_type === SourceType.DOCUMENT) ?? false;
}

export function isByPerson({ detail }: DetailState): boolean {
  return detail?.summary_mode === SummaryMode.BY_PERSON;
}

export function isMultiPerson({ detail, members }: Pick<DetailState, 'detail' | 'members'>): boolean {
  return (detail?.participants?.length || members.length) > 1;
}

/** A team summary: each person writes a report of their own. */
export function isMultiCollab(state: DetailState): boolean {
  return isByPerson(state) && isMultiPerson(state);
}

/** Whether refining and regenerating are about the team's result instead of the user's own report. */
export function shouldOperateOnTeamSummary(state: DetailState): boolean {
  return isMultiCollab(state) && Boolean(state.detail?.result && state.detail.result_id);
}

export function isRunning({ detail }: Pick<DetailState, 'detail'>): boolean {
  return detail?.status === TaskStatus.PENDING || detail?.status === TaskStatus.PROCESSING;
}

/** The first generation counts too. */
export function isMultiCollabRegenerating(state: DetailState): boolean {
  return isMultiCollab(state) && isRunning(state);
}

// The user

/** A task with the user who looks at it. */
type Viewed = Pick<DetailState, 'detail' | 'uid'>;

export function isCreator({ detail, uid }: Viewed): boolean {
  return Boolean(detail?.creator_id) && detail?.creator_id === uid;
}

export function ownParticipation({ detail, uid }: Viewed): SummaryParticipant | undefined {
  return detail?.participants?.find(({ user_id }) => user_id === uid);
}

/** Whether the task has ended without a result. Then it takes neither answers nor reports. */
export function endedInVain({ detail }: Pick<DetailState, 'detail'>): boolean {
  return detail?.status === TaskStatus.FAILED || detail?.status === TaskStatus.CANCELLED;
}

export function isInvited(state: Viewed): boolean {
  if (endedInVain(state)) return false;
  const own = ownParticipation(state);
  const isPending = own !== undefined && (own.status ?? ParticipantStatus.PENDING) === ParticipantStatus.PENDING;
  return isPending && (state.detail?.participants?.length ?? 0) > 1;
}

// The user's own report

export function canRevealPersonalContent({ detail, personalResult, workflow }: DetailState): boolean {
  if (detail?.status === TaskStatus.FAILED && hasText(personalResult?.content)) return true;
  return !workflow.isGated || workflow.isRevealed;
}

export function personalReady(state: DetailState): boolean {
  return isByPerson(state) && hasText(state.personalResult?.content) && canRevealPersonalContent(state);
}

export function shouldShowWorkflowCard(state: DetailState): boolean {
  if (!isByPerson(state)) return false;
  const { personalResult, workflow } = state;
  const isUnfinished = isWorkerRunning(personalResult) || personalResult?.worker_status === WorkerStatus.FAILED;
  return isUnfinished || (workflow.isGated && !workflow.isRevealed);
}

export function shouldShowProcessingCard(state: DetailState): boolean {
  return shouldShowWorkflowCard(state) || (!isByPerson(state) && isRunning(state));
}

/** A finished report that the team doesn't have yet. */
export function isUnsubmitted(result: PersonalSummaryResult | undefined): boolean {
  return result?.worker_status === WorkerStatus.FINISHED && !result.submitted_at;
}

export function shouldShowMySubmit(state: DetailState): boolean {
  return !state.edit && canRevealPersonalContent(state) && awaitsSubmission(state);
}

function awaitsSubmission(state: DetailState): boolean {
  return isMultiCollab(state) && isUnsubmitted(state.personalResult) && state.members.length > 1;
}

/** The row stays while its text is edited, and takes in a report whose edit a new round has overtaken. */
function shouldShowPendingSubmitRow(state: DetailState): boolean {
  const { edit, members, uid } = state;
  if (edit?.target !== 'report') return edit ? edit.target === 'draft' : shouldShowMySubmit(state);
  return !members.some((member) => member.user_id === uid && hasSubmitted(member));
}

// Editing

/** The report of one's own falls back to the general right where the service names no other. */
function canEditPersonal({ permissions }: SummaryTask): boolean {
  return permissions?.can_edit_personal ?? permissions?.can_edit ?? false;
}

/** Whether the main result is there to be edited: the user's own report in a task of one person, or the result by chat. */
export function canEditMainResult(state: DetailState): boolean {
  const { detail, personalResult, refinement } = state;
  // A refinement is writing a new text in its place.
  if (!detail || refinement) return false;
  if (!isByPerson(state)) {
    return (
      Boolean(detail.permissions?.can_edit) && detail.status === TaskStatus.COMPLETED && hasText(detail.result?.content)
    );
  }
  const isAtRest =
    !isRunning(state) && detail.status !== TaskStatus.WAITING_CONFIRM && !isWorkerRunning(personalResult);
  return canEditPersonal(detail) && !isMultiCollab(state) && isAtRest && hasText(personalResult?.content);
}

/** An edit begins from what is stored now, so it waits for a load that is out. */
export function canStartMainEdit(state: DetailState): boolean {
  return !state.loading && !state.personalLoading && canEditMainResult(state);
}

// Versions

export interface VersionContext extends VersionHistory {
  /** Of the user's own report instead of the task's result. */
  isPersonal: boolean;
  currentVersion: number;
  canRestore: boolean;
}

/** The history that the page offers; none while a text is edited, or before there is a second version. */
export function getActiveVersionContext(state: DetailState): VersionContext | undefined {
  const { detail, personalResult, edit } = state;
  if (!detail || edit) return undefined;
  const { permissions = {}, result } = detail;
  const isPersonal = isByPerson(state) && !isMultiCollab(state);
  const history = isPersonal ? state.personalVersions : state.versions;
  const text = isPersonal ? personalResult?.content : result;
  if (!text || history.versions.length < 2) return undefined;
  const version = isPersonal ? personalResult?.version : result?.version;
  const canRestore = isPersonal ? permissions.can_edit_personal : permissions.can_edit_team || permissions.can_edit;
  return {
    ...history,
    isPersonal,
    currentVersion: version || (isPersonal && history.versions[0]?.version) || 0,
    canRestore: Boolean(canRestore) && !state.refinement,
  };
}

export function isVersionPanelActuallyOpen(state: DetailState): boolean {
  return state.versionPanelOpen && getActiveVersionContext(state) !== undefined;
}

/** Who made a version. */
export function resolveMemberName({ members }: DetailState, uid: string | undefined): string {
  return members.find(({ user_id }) => user_id === uid)?.user_name || uid || '';
}

// Schedules

function isV5ScheduleConfirm({ scheduleItem }: DetailState): boolean {
  return scheduleItem?.confirm_policy === 1;
}

/** Whether the user still has to confirm the recurring summary. */
export function needsScheduleConfirm(state: DetailState): boolean {
  const { scheduleItem, uid } = state;
  const config = scheduleItem?.participant_config;
  if (!scheduleItem?.is_active || !isV5ScheduleConfirm(state) || isDocumentSummaryDetail(state) || !uid || !config) {
    return false;
  }
  if (Array.isArray(config)) return config.includes(uid);
  return config.participants?.some(({ user_id, confirmed }) => user_id === uid && !confirmed) ?? false;
}

export function waitingConfirmMode(state: DetailState): 'loading' | 'v5' | 'legacy' {
  if (state.scheduleLoading && !state.scheduleItem) return 'loading';
  return isV5ScheduleConfirm(state) ? 'v5' : 'legacy';
}

/** Documents can't be scheduled any more, and what an older client has scheduled can only be switched off. */
export function canDisableLegacyDocumentSchedule(state: DetailState): boolean {
  const { detail, scheduleItem, scheduleLoading, edit } = state;
  const isScheduled = Boolean(detail?.schedule_id) && scheduleItem?.schedule_id === detail?.schedule_id;
  const isAllowed = isScheduled && Boolean(scheduleItem?.is_active && detail?.permissions?.can_schedule);
  return isDocumentSummaryDetail(state) && isAllowed && !scheduleLoading && !edit;
}

/** A schedule needs to know everybody who takes part. */
export function isMembersReadyForSave({ detail, membersLoading }: DetailState): boolean {
  return Boolean(detail?.participants?.length) || !membersLoading;
}

export function buildScheduleParticipants({
  detail,
  members,
}: DetailState): Pick<SummaryParticipant, 'user_id' | 'user_name'>[] {
  const people = detail?.participants?.length ? detail.participants : members;
  const uids = new Set(people.map(({ user_id }) => user_id).filter(Boolean));
  return [...uids].map((uid) => {
    const name = people.find(({ user_id }) => user_id === uid)?.user_name;
    return name ? { user_id: uid, user_name: name } : { user_id: uid };
  });
}

// What is being written

/** The user's report as far as it has come, until the finished one stands in its place. */
export function shownPersonalStream(state: DetailState): string | undefined {
  return personalReady(state) ? undefined : state.streamingContent?.trim();
}

/** The text that a refinement is writing over this result. */
export function refinedContent({ refinement }: DetailState, target: RefineTarget): string | undefined {
  return refinement?.target === target ? refinement.content : undefined;
}

/** A text that is edited isn't folded away. */
export function isPersonalExpanded({ personalExpanded, edit }: DetailState): boolean {
  return personalExpanded || edit !== undefined;
}

/** Whether the section of the user's own report stands there with the task's dates and sources. */
export function personalShowsMetadata(state: DetailState): boolean {
  return !isMultiCollab(state) && personalReady(state) && isPersonalExpanded(state);
}

// The team

/** Whether its text waits for somebody's report. Until its people are known, nobody can say that it doesn't. */
export function awaitsReports({ members, teamStreamingContent }: DetailState): boolean {
  if (hasText(teamStreamingContent)) return false;
  return members.length === 0 || members.some(({ status, submitted_at }) => status !== 'declined' && !submitted_at);
}

/**
 * Whether there is a team's text to show. A run that has ended in vain leaves the earlier one, though it has taken the
 * reports back, and so does the last of the others who leaves.
 */
export function showsTeamSummary(state: DetailState): boolean {
  const { detail, members, versionPreview } = state;
  if (!isMultiCollab(state)) return !versionPreview && Boolean(detail?.result?.team_citations?.length);
  // The text needn't wait for the list of those who wrote it.
  return members.length === 0 || members.some(hasSubmitted) || versionPreview !== undefined || endedInVain(state);
}

export function hasSubmitted({ submitted_at, content }: SummaryMember): boolean {
  return Boolean(submitted_at && content);
}

/** The reports that are there, the user's own first, and whose are missing. */
export function sortReports(state: DetailState) {
  const { members, uid } = state;
  const isOwn = ({ user_id }: SummaryMember) => user_id === uid;
  const submitted = members.filter(hasSubmitted);
  const missing = members.filter((member) => !hasSubmitted(member));
  const hasOwnRow = shouldShowPendingSubmitRow(state);
  return {
    submitted: [...submitted.filter(isOwn), ...submitted.filter((member) => !isOwn(member))],
    hasOwnRow,
    waiting: missing.filter((member) => member.status !== 'declined' && !(hasOwnRow && isOwn(member))),
    declined: missing.filter(({ status }) => status === 'declined'),
  };
}
