import type {
  PersonalSummaryResult,
  ScheduleItem,
  SummaryMember,
  SummaryResultId,
  SummaryTask,
  SummaryVersion,
} from '../../service/records';

/** The stored versions of one text, newest first. */
export interface VersionHistory {
  versions: readonly SummaryVersion[];
  /** How many the service keeps. */
  keepLimit?: number;
}

/** The stages of the user's own report. While it is gated and not yet revealed, the stages stand in for the text. */
export interface WorkflowProgress {
  /** The stage under way; -1 for none. It never moves back within a run. */
  index: number;
  isGated: boolean;
  isRevealed: boolean;
}

/** The main result, the user's report that the team has, or the one that isn't submitted yet. */
export type EditTarget = 'result' | 'report' | 'draft';

export interface SummaryEdit {
  target: EditTarget;
  /** What the edit started from, so that the service can tell when somebody else was faster. */
  baseResultId: SummaryResultId;
  initialContent: string;
  content: string;
  isSaving: boolean;
}

/** The user's own report, the team's result, or the result of a task by chat. */
export type RefineTarget = 'personal' | 'team' | 'summary';

export interface Refinement {
  target: RefineTarget;
  /** The new text as far as it has come. The stored one stays as it is until the refinement has succeeded. */
  content?: string;
}

/** All that is known of one task. What only one dialog needs stands in that dialog's own view model. */
export interface DetailState {
  /** The signed-in user. */
  readonly uid: string;

  detail?: SummaryTask;
  /** The record is on its way, for the first time or again. What is known already stays. */
  loading: boolean;
  /** Why the last load of the record failed. */
  error?: string;
  /** The service itself has said no, so neither it nor the line is to blame. */
  isRefused?: boolean;

  /** The user's own report, in a task by person. */
  personalResult?: PersonalSummaryResult;
  personalLoading: boolean;
  /** Whether the user's own report is unfolded. */
  personalExpanded: boolean;
  members: readonly SummaryMember[];
  membersLoading: boolean;
  scheduleItem?: ScheduleItem;
  scheduleLoading: boolean;
  /** A standing instruction for a schedule that doesn't exist yet. */
  pendingScheduleInstruction: string;

  /** Of the task's result. */
  versions: VersionHistory;
  personalVersions: VersionHistory;
  versionPanelOpen: boolean;
  /** Absent while none is open; without a version while that is loading. */
  versionPreview?: { version?: SummaryVersion };
  restoringVersionId?: SummaryResultId;

  workflow: WorkflowProgress;
  /** What is being written, as far as it has come. Absent while nothing is. */
  streamingContent?: string;
  teamStreamingContent?: string;

  /** Ends only by saving, a conflict or Cancel, whatever is loaded meanwhile. */
  edit?: SummaryEdit;
  refinement?: Refinement;
}

export const NO_VERSIONS: VersionHistory = { versions: [] };

export const NO_PROGRESS: WorkflowProgress = { index: -1, isGated: false, isRevealed: false };

export function newDetailState(uid: string): DetailState {
  return {
    uid,
    loading: false,
    personalLoading: false,
    personalExpanded: true,
    members: [],
    membersLoading: false,
    scheduleLoading: false,
    pendingScheduleInstruction: '',
    versions: NO_VERSIONS,
    personalVersions: NO_VERSIONS,
    versionPanelOpen: false,
    workflow: NO_PROGRESS,
  };
}
