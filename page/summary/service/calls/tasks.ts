import { apiPath } from '@/framework/rest/apiPath';
import { del, get, inSpace, post, put, type SummaryRequestOptions } from '../httpClient';
import type {
  BatchStatusEntry,
  ChatCandidate,
  SavedAgentSummary,
  SourceType,
  SummaryMode,
  SummaryParticipant,
  SummaryReadState,
  SummaryResultId,
  SummaryShare,
  SummarySourceRef,
  SummaryTask,
  SummaryTaskId,
  SummaryTaskList,
  TaskStatus,
  TriggerType,
} from '../records';
import { toSourceRefs } from '../sources';

/** The page on which the user gave the command. */
export type SummaryActionSource = 'detail' | 'list';

export interface CreateSummaryBody {
  topic: string;
  title: string;
  summary_mode: SummaryMode;
  /** Either a chat of origin or sources. */
  origin_channel_id?: string;
  origin_channel_type?: SourceType;
  sources?: SummarySourceRef[];
  participants?: Pick<SummaryParticipant, 'user_id'>[];
}

export async function createSummary(
  body: CreateSummaryBody,
  properties: Record<string, unknown> = {},
): Promise<SummaryTask> {
  return post('summaries', withSourceRefs(body), 'smart_summary_started', properties);
}

export interface CreateAgentSummaryBody {
  session_id: string;
  title: string;
  /** Of the last answered message. */
  request_id?: string;
  origin_channel_id?: string;
  origin_channel_type?: SourceType;
  sources?: SummarySourceRef[];
  participants?: Pick<SummaryParticipant, 'user_id' | 'user_name'>[];
  referenced_task_ids?: number[];
}

/** Saves an agent conversation's last answer as a task. Branch on the failure's `code`. */
export async function createAgentSummary(body: CreateAgentSummaryBody): Promise<SavedAgentSummary> {
  const saved = await post<Partial<SavedAgentSummary>>('summaries/agent', withSourceRefs(body));
  const taskId = saved?.task_id;
  if (typeof taskId !== 'number' || taskId <= 0) throw new Error('create agent summary returned no task_id');
  return { ...saved, task_id: taskId };
}

export interface ListSummariesQuery {
  /** From 1. */
  page?: number;
  page_size?: number;
  status?: TaskStatus;
  keyword?: string;
  origin_channel_id?: string;
  trigger_type?: TriggerType;
}

export async function listSummaries(
  query: ListSummariesQuery,
  options?: SummaryRequestOptions,
): Promise<SummaryTaskList> {
  const list = await get<SummaryTaskList>('summaries', { ...query }, options);
  return { ...list, items: list.items ?? [] };
}

export async function getSummaryDetail(id: SummaryTaskId): Promise<SummaryTask> {
  return get(apiPath`summaries/${id}`);
}

export async function getSummaryShare(shareId: string, spaceId?: string): Promise<SummaryShare> {
  return get(apiPath`summary-shares/${shareId}`, undefined, { headers: inSpace(spaceId) });
}

/** The result that the user has seen: the team's, or a version of their own report. */
export type ReadResult = { team_result_id: SummaryResultId } | { personal_version_id: SummaryResultId };

export async function markSummaryRead(id: SummaryTaskId, read: ReadResult): Promise<SummaryReadState> {
  return post(apiPath`summaries/${id}/read`, read);
}

export async function deleteSummary(id: SummaryTaskId, source?: SummaryActionSource): Promise<void> {
  await del(apiPath`summaries/${id}`, 'smart_summary_deleted', { summary_id: id, source });
}

export async function cancelSummary(id: SummaryTaskId, source?: SummaryActionSource): Promise<void> {
  const props = { summary_id: id, source };
  await post(apiPath`summaries/${id}/cancel`, undefined, 'smart_summary_task_cancelled', props);
}

/** What a run reads and is asked for. */
export interface GenerationSettings {
  topic: string;
  sources?: SummarySourceRef[];
  /** In ISO 8601. */
  time_range?: { start: string; end: string };
}

/** Without settings the task runs as it did before. */
export async function regenerateSummary(
  id: SummaryTaskId,
  settings?: GenerationSettings,
  previousStatus?: TaskStatus,
): Promise<void> {
  const body = settings && withSourceRefs(settings);
  await post(apiPath`summaries/${id}/regenerate`, body, 'smart_summary_regenerated', {
    summary_id: id,
    regenerate_type: 'team',
    prev_status: previousStatus,
  });
}

/** Keeps the settings for a later run, without starting one. */
export async function saveGenerationConfig(id: SummaryTaskId, settings: GenerationSettings): Promise<void> {
  const path = apiPath`summaries/${id}/generation-config`;
  await put(path, withSourceRefs(settings), 'smart_summary_generation_config_saved');
}

/** Leaves out what the user may no longer see. */
export async function batchStatus(taskIds: number[]): Promise<BatchStatusEntry[]> {
  const { tasks } = await post<{ tasks?: BatchStatusEntry[] }>('summaries/batch-status', { task_ids: taskIds });
  return tasks ?? [];
}

/** Either all chats, with archived threads on wish, or a search for the forward picker. */
export interface ChatCandidatesQuery {
  include_archived?: boolean;
  keyword?: string;
  space_id?: string;
}

export async function getChatCandidates(
  query: ChatCandidatesQuery,
  options?: SummaryRequestOptions,
): Promise<ChatCandidate[]> {
  const candidates = await get<unknown>('summary-chat-candidates', { ...query }, options);
  return Array.isArray(candidates) ? candidates : [];
}

function withSourceRefs<Body extends { sources?: SummarySourceRef[] }>(body: Body): Body {
  return body.sources ? { ...body, sources: toSourceRefs(body.sources) } : body;
}
