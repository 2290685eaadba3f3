// The records of the summary service, as it sends them. A field that may be missing is optional here, and readers
// decide what its absence means.

type ValueOf<Table> = Table[keyof Table];

export const TaskStatus = {
  PENDING: 0,
  /** A team task that waits for its participants. */
  WAITING_CONFIRM: 1,
  PROCESSING: 2,
  COMPLETED: 3,
  FAILED: 4,
  CANCELLED: 5,
} as const;
export type TaskStatus = ValueOf<typeof TaskStatus>;

export const SummaryMode = { BY_GROUP: 1, BY_PERSON: 2 } as const;
export type SummaryMode = ValueOf<typeof SummaryMode>;

export const TriggerType = { MANUAL: 1, SCHEDULED: 2, AGENT: 3, BOT: 4 } as const;
export type TriggerType = ValueOf<typeof TriggerType>;

/** What sources and a task's origin are numbered by. IM channels and citations have numbers of their own. */
export const SourceType = { GROUP_CHAT: 1, THREAD: 2, DIRECT_MESSAGE: 3, DOCUMENT: 4 } as const;
export type SourceType = ValueOf<typeof SourceType>;

export const ParticipantStatus = { PENDING: 0, CONFIRMED: 1, DECLINED: 2 } as const;
export type ParticipantStatus = ValueOf<typeof ParticipantStatus>;

export const TimeRangeType = { LAST_24_HOURS: 1, LAST_7_DAYS: 2, LAST_30_DAYS: 3, SINCE_LAST_SUMMARY: 4 } as const;
export type TimeRangeType = ValueOf<typeof TimeRangeType>;

/** How far a person's own report has come. */
export const WorkerStatus = { WAITING: 0, WORKING: 1, FINISHED: 2, FAILED: 3 } as const;
export type WorkerStatus = ValueOf<typeof WorkerStatus>;

export type WorkflowStage =
  'understand_question' | 'find_relevant_chats' | 'filter_useful_content' | 'analyze_chat_content' | 'generate_summary';

/** A task is looked up by its `task_id` or by its `task_no`, the short number of standalone links. */
export type SummaryTaskId = number | string;

/** Of a stored version, whether of the team's result or of a personal one. */
export type SummaryResultId = number | string;

export type SummaryOperationType =
  'generate' | 'regenerate' | 'scheduled_generate' | 'refine' | 'manual_edit' | 'restore';

export interface SummarySource {
  source_type: SourceType;
  /** A channel id, or a document's id. */
  source_id: string;
  source_name?: string;
  /** Of a document: the version that was summarised, null when it isn't pinned. */
  source_version?: number | string | null;
}

/** A request names its sources by these two alone. */
export type SummarySourceRef = Pick<SummarySource, 'source_type' | 'source_id'>;

export interface SummaryParticipant {
  user_id: string;
  user_name?: string;
  /** Absent counts as pending. */
  status?: ParticipantStatus;
  confirmed_at?: string | null;
}

/** What the signed-in user may do with a task. Only `can_edit_personal` has a fallback when it is absent. */
export interface SummaryPermissions {
  can_edit?: boolean;
  can_edit_team?: boolean;
  can_edit_personal?: boolean;
  can_add_member?: boolean;
  can_remove_member?: boolean;
  can_schedule?: boolean;
  can_view_schedule?: boolean;
}

export interface SummaryContextMessage {
  sender: string;
  sender_uid?: string;
  content: string;
  sent_at: string;
  message_seq?: number;
}

/** What one marker number of a text points to: a message, or a passage of a document. */
export interface SummaryCitation extends SummaryContextMessage {
  /** The number in the markers, from 1. */
  index: number;
  /** The name of the chat or document. */
  source: string;
  /** Of a person chat it may join both user ids with "@". */
  channel_id?: string;
  /** An IM channel type: 1 a person, 5 a thread, anything else a group. */
  channel_type?: number;
  document_id?: string;
  document_version?: number | string;
  document_chunk?: number | string;
  context_before?: SummaryContextMessage[];
  context_after?: SummaryContextMessage[];
}

/** The participant whose report a team marker points to. */
export interface SummaryTeamCitation {
  index: number;
  user_id: string;
  user_name: string;
}

/** How a stored text came about. */
interface SummaryOrigin {
  /** Absent means "generate". A newer service may know more. */
  operation_type?: SummaryOperationType | (string & {});
  operation_note?: string;
  /** Of a restored text: the result that it was taken from. */
  parent_result_id?: SummaryResultId | null;
  generated_at?: string | null;
}

/** The current result of a team task, or of a task by chat. */
export interface SummaryTaskResult extends SummaryOrigin {
  /** Markdown with markers. */
  content: string;
  abstract?: string;
  /** Counts from 1. */
  version: number;
  citations?: SummaryCitation[];
  team_citations?: SummaryTeamCitation[];
  /** Messages read. */
  total_msg_count?: number;
  total_token_used?: number;
  model_version?: string;
}

/** A list gives the fields up to `referenceable`, one task's own record gives all. */
export interface SummaryTask {
  task_id: number;
  task_no: string;

  title: string;
  /** The request as the user wrote it. A task that the agent made may have none. */
  topic?: string;
  summary_mode: SummaryMode;
  trigger_type: TriggerType;
  status: TaskStatus;

  creator_id: string;
  creator_name?: string;
  /** Set when a bot made the task for its creator. */
  creator_bot_name?: string;
  /** More than one make it a team summary. */
  participants?: SummaryParticipant[];

  sources?: SummarySource[];
  /** The chat from which the task was started. */
  origin_channel_id?: string;
  origin_channel_type?: SourceType;
  time_range_start?: string | null;
  time_range_end?: string | null;

  created_at: string;
  completed_at?: string | null;

  // What waits for the signed-in user.
  needs_attention?: boolean;
  is_unread?: boolean;
  has_pending_invitation?: boolean;
  has_pending_submission?: boolean;

  /** Whether a new agent conversation may quote it; see `isReferenceable`. */
  referenceable?: boolean;

  /** The current result's; absent before the first one. */
  result_id?: SummaryResultId;
  result?: SummaryTaskResult | null;
  result_is_edited?: boolean;
  result_edited_at?: string | null;
  error_message?: string | null;
  /** The schedule that repeats the task; absent or 0 without one. */
  schedule_id?: number | null;
  /** Only a service that keeps generation settings sends this. */
  generation_requirement?: string;
  permissions?: SummaryPermissions;
}

/** As much of a task as another conversation needs to quote it. */
export type SummaryTaskReference = Pick<SummaryTask, 'task_id' | 'title'> & Partial<SummaryTask>;

export interface SummaryAttentionCounts {
  attention_count: number;
  unread_count?: number;
  pending_invitation_count?: number;
  pending_submission_count?: number;
}

/** The counters are the user's own, whatever the list was filtered by. */
export interface SummaryTaskList extends SummaryAttentionCounts {
  items: SummaryTask[];
  total: number;
}

export interface BatchStatusEntry {
  /** The task's. */
  id: number;
  status: TaskStatus;
}

export interface SummaryReadState {
  is_unread: boolean;
  needs_attention: boolean;
  has_pending_submission: boolean;
}

/** The signed-in user's own report in a task by person. */
export interface PersonalSummaryResult extends SummaryOrigin {
  id: SummaryResultId;
  version: number;
  /** Markdown; empty while nothing is written yet. */
  content: string;
  abstract?: string;
  citations?: SummaryCitation[];
  msg_count?: number;
  worker_status: WorkerStatus;
  workflow_stage?: WorkflowStage | '';
  /** Set once the report has gone to the team. */
  submitted_at?: string | null;
  current_version_id?: SummaryResultId | null;
}

export type SummaryMemberStatus = 'pending' | 'accepted' | 'declined' | 'processing' | 'completed' | 'submitted';

export interface SummaryMember {
  user_id: string;
  user_name: string;
  status: SummaryMemberStatus;
  submitted_at?: string | null;
  /** The submitted report, in Markdown. */
  content?: string;
  citations?: SummaryCitation[];
}

/** The text and its citations come only with a single version. */
export interface SummaryVersion extends SummaryOrigin {
  result_id: SummaryResultId;
  version: number;
  created_by?: string;
  content?: string;
  citations?: SummaryCitation[];
  team_citations?: SummaryTeamCitation[];
}

/** Newest first. */
export interface SummaryVersionList {
  versions: SummaryVersion[];
  /** How many the service keeps. */
  keep_limit?: number;
}

export interface SummaryShareSnapshot {
  task_id: number;
  space_id?: string;
  title?: string;
  /** Markdown. */
  content?: string;
  source_name?: string;
  participant_count?: number;
  message_count?: number;
  time_range_start?: string | null;
  time_range_end?: string | null;
}

export interface SummaryShare {
  /** Whether the user may open the shared task itself. */
  source_accessible: boolean;
  snapshot: SummaryShareSnapshot;
}

export type TemplateIcon = 'FileText' | 'ListChecks' | 'Calendar' | 'MessageSquare';

export interface TemplatePlaceholder {
  key: string;
  label: string;
  /** Character offsets in the finished text. */
  position?: readonly [start: number, end: number];
}

export interface TopicTemplate {
  id: string;
  label: string;
  description: string;
  /** Each placeholder stands as its key in curly braces. */
  pattern: string;
  type: 'fixed' | 'parameterized';
  placeholders?: readonly TemplatePlaceholder[];
  icon?: TemplateIcon | (string & {});
  /** Made by the user. */
  is_custom?: boolean;
  /** A preset that the user has changed. */
  is_overridden?: boolean;
  version?: number;
}

export interface TopicTemplatesConfig {
  templates: TopicTemplate[];
  /** How many of their own a user may have. */
  custom_template_limit: number;
}

export interface ScheduleConfirmation {
  user_id: string;
  confirmed: boolean;
}

export interface ScheduleItem {
  schedule_id: number;
  title: string;
  summary_mode: SummaryMode;
  /** Of older schedules; the client writes an empty one. */
  cron_expr: string;
  /** Weeks are multiples of 7; 0 when the rule counts months. */
  interval_days: number;
  interval_months: number;
  /** 1 Monday to 7 Sunday, 0 for none. */
  day_of_week: number;
  /** 0 for none. */
  day_of_month: number;
  /** "HH:mm". */
  run_time: string;
  time_range_type: TimeRangeType;
  sources?: SummarySource[];
  participants?: Pick<SummaryParticipant, 'user_id' | 'user_name'>[];
  /** 1 when each participant must confirm the recurring run. */
  confirm_policy?: number;
  /** The ids that still have to confirm, or everybody with their answer. */
  participant_config?: string[] | { participants?: ScheduleConfirmation[] } | null;
  /** The standing instruction for every run. */
  generation_instruction?: string;
  /** "task" when the schedule repeats one task. */
  scope?: string;
  task_id?: number;
  is_active: boolean;
  /** Without a zone, in UTC+8. */
  next_run_at?: string | null;
}

/** What a request may send of a schedule. */
export type ScheduleFields = Partial<
  Omit<ScheduleItem, 'schedule_id' | 'participant_config' | 'next_run_at' | 'sources'>
> & { sources?: SummarySourceRef[] };

export type ChatType = 'group' | 'thread' | 'direct';

/** A chat that may be a source. */
export interface ChatCandidate {
  chat_id: string;
  chat_type: ChatType;
  name: string;
  member_count?: number | null;
  /** Of threads. */
  is_archived?: boolean;
  /** Of a direct chat with a bot. */
  is_bot?: boolean;
  /** The group that a thread belongs to. */
  parent_group_no?: string;
}

/** A summary that has become a document. */
export interface DocumentLink {
  docId: string;
  url: string;
}

export type FinishStatus = 'COMPLETE' | 'PARTIAL' | 'FAILED';

/** Something that the agent could not read or had to leave out. */
export interface SummaryCoverageGap {
  kind: string;
  detail?: string;
  error_code?: string;
}

/** The task that a saved agent conversation became. */
export interface SavedAgentSummary extends Pick<SummaryTask, 'task_id'>, Partial<Omit<SummaryTask, 'task_id'>> {
  finish_status?: FinishStatus;
  gaps?: SummaryCoverageGap[];
}
