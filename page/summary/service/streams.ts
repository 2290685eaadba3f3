// Results that arrive while they are written.
import { apiPath } from '@/framework/rest/apiPath';
import { isPageType } from '@/framework/rest/http';
import { parseForeignJson } from '@/imClient/foreignJson';
import { isJsonObject } from '@/imClient/frames';
import { type EventBlock, readEventBlocks } from './eventLines';
import { buildSummaryURL, fetchSummary, messageOf, SummaryFailure, withoutNulls } from './httpClient';
import type {
  PersonalSummaryResult,
  SummaryResultId,
  SummaryTaskId,
  SummaryTaskResult,
  SummaryVersion,
  WorkflowStage,
} from './records';

/** The event that ends a refinement carries the new result, of the team or of the user. */
type RefinedResult = Omit<SummaryTaskResult, 'content' | 'version'> &
  Pick<PersonalSummaryResult, 'msg_count'> &
  Partial<Pick<SummaryVersion, 'result_id' | 'version'>> & { version_id?: SummaryResultId };

export interface SummaryStreamEvent extends RefinedResult {
  /**
   * "start" empties the text, "snapshot" replaces it, and "delta" replaces it when it has `content` and else appends.
   * A newer service may send more types.
   */
  type: 'start' | 'stage' | 'delta' | 'snapshot' | 'done' | 'error' | (string & {});
  content?: string;
  delta?: string;
  stage?: WorkflowStage;
  /** Of an "error". */
  message?: string;
}

type OnSummaryStreamEvent = (event: SummaryStreamEvent) => void;

export interface SummaryStreamOptions {
  signal?: AbortSignal;
  /** Called once for each event, in order. What it throws ends the stream and fails the operation. */
  onEvent: OnSummaryStreamEvent;
}

/** The user's own report, or the team's result. */
export type SummaryStreamScope = 'personal' | 'team';

/** Each of these is done when the stream has ended, whether or not a "done" came. */
export async function streamSummary(
  id: SummaryTaskId,
  { scope, signal, onEvent }: SummaryStreamOptions & { scope?: SummaryStreamScope },
): Promise<void> {
  const path = apiPath`summaries/${id}/stream`;
  await streamRequest(scope ? `${path}?scope=${scope}` : path, { signal }, onEvent);
}

export interface RefineBody {
  /** The user's instruction. */
  feedback: string;
  base_result_id: SummaryResultId;
}

export async function streamRefineSummary(
  id: SummaryTaskId,
  body: RefineBody,
  { signal, onEvent }: SummaryStreamOptions,
): Promise<void> {
  await streamRequest(apiPath`summaries/${id}/refine/stream`, { body, signal }, onEvent);
}

export async function streamRefinePersonalSummary(
  id: SummaryTaskId,
  body: RefineBody & { base_version: number },
  { signal, onEvent }: SummaryStreamOptions,
): Promise<void> {
  await streamRequest(apiPath`summaries/${id}/personal-refine/stream`, { body, signal }, onEvent);
}

/** With a body it is a POST, else a GET. */
export async function requestEventStream(
  path: string,
  { body, signal, headers }: { body?: object; signal?: AbortSignal; headers?: Record<string, string> },
): Promise<Response> {
  const response = await fetchSummary(buildSummaryURL(path), {
    method: body ? 'POST' : 'GET',
    headers: { ...headers, Accept: 'text/event-stream', ...(body && { 'Content-Type': 'application/json' }) },
    body: body && JSON.stringify(body),
    signal,
  });
  // It would be read as a stream without events, which counts as done.
  if (response.ok && isPageType(response)) throw new TypeError('Not the answer of the service');
  return response;
}

async function streamRequest(
  path: string,
  request: { body?: object; signal?: AbortSignal },
  onEvent: OnSummaryStreamEvent,
): Promise<void> {
  const response = await requestEventStream(path, request);
  if (!response.ok) {
    const { status } = response;
    const data: unknown = await response.json().catch(() => undefined);
    throw new SummaryFailure(messageOf(data) ?? `Summary stream failed (${status})`, { status, data });
  }
  if (response.body) await readEventBlocks(response.body, (block) => onEvent(toStreamEvent(block)));
}

/** Data that isn't JSON is a piece of text. */
export function toStreamEvent({ name, data }: EventBlock): SummaryStreamEvent {
  const type = name || 'message';
  if (data === '[DONE]') return { type: 'done' };
  try {
    const fields = withoutNulls(parseForeignJson(data));
    if (isJsonObject(fields)) return { ...fields, type: (fields.type as string) || type };
  } catch {
    // Shown as it came.
  }
  return { type, delta: data };
}
