// What the summary service and the workbench send each other, with the service's own field names.
import type { ChatType, FinishStatus, SummaryCoverageGap } from '../../service/records';
import type { SummaryTimeRange } from '../../service/timeRanges';

/** Every answer that describes a conversation names it; any other version is refused. */
export const CONTRACT_VERSION = '2';
export const SUMMARY_WORKSPACE_PROFILE = 'summary_workspace';
/** The only form in which a preview can be saved. */
export const SNAPSHOT_VERSION = 1;
export const DEFAULT_MAX_TIME_RANGE_DAYS = 31;

/** What a turn carries. The first two and "error" are words only, the others come with an artifact. */
export const SUMMARY_WORKSPACE_RESULT_TYPES = [
  'clarification',
  'explanation',
  'workflow_confirmation',
  'workflow_started',
  'workflow_completed',
  'agent_preview',
  'agent_revision',
  'error',
] as const;
export type SummaryWorkspaceResultType = (typeof SUMMARY_WORKSPACE_RESULT_TYPES)[number];

export const PREVIEW_TYPES = ['agent_preview', 'agent_revision'] as const;
export type PreviewType = (typeof PREVIEW_TYPES)[number];

export const WORKFLOW_TYPES = ['workflow_started', 'workflow_completed'] as const;
export type WorkflowType = (typeof WORKFLOW_TYPES)[number];

export type ArtifactType = 'workflow_confirmation' | WorkflowType | PreviewType;

export const SUMMARY_WORKSPACE_ACTIONS = [
  'confirm_workflow',
  'save_preview',
  'view_summary',
  'view_progress',
  'continue_chat',
] as const;
export type SummaryWorkspaceAction = (typeof SUMMARY_WORKSPACE_ACTIONS)[number];

// Requests

/** The user typed the message, or the page wrote it because the chosen sources say enough. */
export type InputOrigin = 'user' | 'system_intent';

export interface SummaryWorkspaceContext {
  selected_channels: { chat_id: string; chat_type: ChatType; name: string; is_archived?: boolean }[];
  documents: { document_id: string; title?: string }[];
  participants: SummaryWorkspaceParticipant[];
  template: { template_id: string; label: string; requirement: string; version?: number } | null;
  time_range: SummaryTimeRange | null;
  referenced_task_ids: number[];
}

export interface SummaryWorkspaceParticipant {
  user_id: string;
  user_name?: string;
}

export interface SummaryWorkspaceChatRequest {
  session_id: string;
  profile: typeof SUMMARY_WORKSPACE_PROFILE;
  /** "chat", or "start_team_workflow" to ask for a team proposal at once. */
  action: string;
  message: string;
  input_origin: InputOrigin;
  /** The same for each try of one message, so that the service answers it once. */
  request_id: string;
  scope_version: number;
  summary_context: SummaryWorkspaceContext;
}

export interface SummaryWorkspaceConfirmation {
  proposal_token: string;
  scope_version: number;
  summary_context: SummaryWorkspaceContext;
}

export interface SummaryWorkspaceSaveRequest {
  session_id: string;
  agent_message_id: number;
  snapshot_version: typeof SNAPSHOT_VERSION;
  scope_version: number;
  expected_artifact_version: number;
  title?: string;
  /** That of the turn which produced the preview. */
  request_id?: string;
}

// Answers

export interface SummaryWorkspaceCapabilities {
  enabled: boolean;
  contract_version: string;
  max_time_range_days: number;
  direct_team_workflow: boolean;
}

export interface SummaryWorkspacePreview {
  result_type: PreviewType;
  message_id: number;
  scope_version: number;
  artifact_version: number;
  snapshot_version: typeof SNAPSHOT_VERSION;
  content: string;
  assumptions: string[];
  available_actions: SummaryWorkspaceAction[];
}

export interface SummaryWorkspaceProposal {
  message_id: number;
  scope_version: number;
  proposal_version: number;
  proposal_token: string;
  participants: SummaryWorkspaceParticipant[];
  requirement: string;
  template_label?: string;
  time_range_label?: string;
  available_actions: SummaryWorkspaceAction[];
}

export interface SummaryWorkspaceWorkflow {
  result_type: WorkflowType;
  scope: 'personal' | 'team';
  saved: boolean;
  message_id: number;
  scope_version: number;
  task_id: number;
  task_title: string;
  status: number;
  participant_count?: number;
  available_actions: SummaryWorkspaceAction[];
}

export interface SummaryWorkspaceState {
  scope_version: number;
  summary_context: SummaryWorkspaceContext;
  current_preview?: SummaryWorkspacePreview;
  pending_proposal?: SummaryWorkspaceProposal;
  workflow?: SummaryWorkspaceWorkflow;
}

export interface SummaryWorkspaceTurn {
  state: SummaryWorkspaceState;
  result_type: SummaryWorkspaceResultType;
  scope_version: number;
  contract_version: string;
  session_id: string;
  message_id: number;
  reply: string;
  artifact_version?: number;
  run_id?: string;
  available_actions: SummaryWorkspaceAction[];
}

export interface SummaryWorkspaceHistoryMessage {
  role: 'user' | 'assistant';
  id: number;
  content: string;
  result_type?: SummaryWorkspaceResultType;
  scope_version: number;
  artifact_version?: number;
  available_actions?: SummaryWorkspaceAction[];
  preview?: SummaryWorkspacePreview;
}

export interface SummaryWorkspaceHistory {
  state: SummaryWorkspaceState;
  contract_version: string;
  session_id: string;
  messages: SummaryWorkspaceHistoryMessage[];
}

export interface SummaryWorkspaceSaveResult {
  finish_status?: FinishStatus;
  gaps?: SummaryCoverageGap[];
  task_id: number;
  task_no: string;
  status: number;
  created_at: string;
}
