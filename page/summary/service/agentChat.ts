// A conversation with the agent that scopes and drafts a summary. An answer comes as a stream that shows the steps, or
// in one piece.
import { parseForeignJson } from '@/imClient/foreignJson';
import { isJsonObject } from '@/imClient/frames';
import { type EventBlock, readEventBlocks } from './eventLines';
import { callSummary, get, inSpace, type SummaryRequestOptions, withoutNulls } from './httpClient';
import type { ChatCandidate } from './records';
import { requestEventStream } from './streams';

const REPLY_TIMEOUT_MS = 120_000;
const STREAM_BROKEN = 50_000;
/** The service's code for a passing failure, which it also writes as a text. */
const RETRYABLE_CODE = '40902';

/** What every request to the agent names. */
interface AgentTurn {
  /** Made by the client when a conversation starts. */
  session_id: string;
  message: string;
  profile: string;
  /** Fresh for each message; a repetition with the same id gets the same answer. */
  request_id: string;
}

export interface AgentChatRequest extends AgentTurn {
  /** The second one when the conversation quotes a summary. */
  profile: 'summary' | 'summary_refine';
  referenced_task_ids?: number[];
  selected_channels?: Pick<ChatCandidate, 'chat_id' | 'chat_type' | 'name' | 'is_archived'>[];
}

export interface AgentChatReply {
  reply: string;
  /** It may differ from the one that was sent. */
  session_id: string;
  run_id?: string;
}

export interface AgentProgress {
  phase: 'understand' | 'retrieve' | 'filter' | 'distill' | 'compose' | 'reply' | (string & {});
  step: string;
  count?: number;
}

export interface AgentStreamError {
  /** The service's code, an HTTP status, or 50000 for a stream that broke off. */
  code: number | string;
  message: string;
  /** The same message may be sent again, also in the form of one request. */
  transient: boolean;
}

export interface AgentStreamHandlers<Done = AgentChatReply> {
  onProgress?: (progress: AgentProgress) => void;
  onDone?: (answer: Done) => void;
  onError?: (error: AgentStreamError) => void;
}

export interface AgentStream {
  /** Nothing is reported afterwards. */
  close(): void;
}

export interface AgentChatMessage {
  role: 'user' | 'assistant';
  content: string;
}

export interface AgentChatHistory {
  session_id: string;
  messages: AgentChatMessage[];
}

/** One request, one reply. */
export async function agentChat(
  request: AgentChatRequest,
  { signal }: Pick<SummaryRequestOptions, 'signal'> = {},
): Promise<AgentChatReply> {
  const answer = await callSummary<Partial<AgentChatReply>>({
    method: 'POST',
    path: 'agent/chat',
    body: request,
    timeout: REPLY_TIMEOUT_MS,
    signal,
  });
  if (!answer?.reply) throw new Error('agent chat failed');
  return { reply: answer.reply, session_id: answer.session_id ?? request.session_id, run_id: answer.run_id };
}

export async function getAgentChatHistory(sessionId: string): Promise<AgentChatHistory> {
  const history = await get<Partial<AgentChatHistory>>('agent/chat/history', { session_id: sessionId });
  return { session_id: history?.session_id || sessionId, messages: history?.messages ?? [] };
}

/** Never fails towards its caller: each way to end that isn't `close` calls `onDone` or `onError` once. */
export function agentChatStream<Done = AgentChatReply>(
  request: AgentTurn,
  handlers: AgentStreamHandlers<Done>,
  { spaceId }: { spaceId?: string } = {},
): AgentStream {
  // Aborted by the last word too: the service may leave the stream open, and a browser has few connections to one host.
  const open = new AbortController();
  const fail = (error: AgentStreamError) => {
    if (open.signal.aborted) return;
    open.abort();
    handlers.onError?.(error);
  };

  async function run(): Promise<void> {
    const stream = { body: request, signal: open.signal, headers: inSpace(spaceId) };
    const response = await requestEventStream('agent/chat/stream', stream);
    if (response.status === 401) return fail({ code: 401, message: 'Unauthorized', transient: false });
    if (!response.ok) return fail(decodeAgentStreamHttpError(response.status, await response.text()));
    if (!response.body) throw new Error('Response body is null');

    await readEventBlocks(response.body, (block) => {
      if (open.signal.aborted) return;
      const isTaken = parseAndDispatch(block, handlers);
      if (isTaken && block.name !== 'progress') open.abort();
    });
    throw new Error('stream closed without done');
  }

  run().catch((failure: unknown) => {
    const message = failure instanceof Error ? failure.message : String(failure);
    fail({ code: STREAM_BROKEN, message, transient: true });
  });
  return { close: () => open.abort() };
}

/** Answers whether a handler has taken the event. */
function parseAndDispatch<Done>({ name, data }: EventBlock, handlers: AgentStreamHandlers<Done>): boolean {
  try {
    if (name === 'progress') handlers.onProgress?.(withoutNulls(parseForeignJson(data)) as AgentProgress);
    else if (name === 'done') handlers.onDone?.(parseForeignJson(data) as Done);
    else if (name === 'error') handlers.onError?.(parseForeignJson(data) as AgentStreamError);
    else return false;
    return true;
  } catch (failure) {
    console.warn('Failed to parse SSE data:', data, failure);
    return false;
  }
}

export function decodeAgentStreamHttpError(status: number, text: string): AgentStreamError {
  const body = parseObject(text);
  const error = isJsonObject(body.error) ? body.error : body;
  const code = typeof error.code === 'number' || typeof error.code === 'string' ? error.code : status;
  const effectiveStatus = typeof error.http_status === 'number' ? error.http_status : status;
  const texts = [error.message, body.message, body.error];
  return {
    code,
    message: texts.find((said): said is string => typeof said === 'string') ?? `HTTP ${status}`,
    // Where the stream's address is unknown, an older service still answers in one request.
    transient: String(code) === RETRYABLE_CODE || effectiveStatus >= 500 || [404, 405].includes(effectiveStatus),
  };
}

function parseObject(text: string): Record<string, unknown> {
  try {
    const body: unknown = parseForeignJson(text);
    return isJsonObject(body) ? body : {};
  } catch {
    return {};
  }
}
