// The workbench's one way to the agent. Whatever goes wrong is a `SummaryWorkspaceApiError`.

import { apiPath } from '@/framework/rest/apiPath';
import { type AgentProgress, agentChatStream } from '../../service/agentChat';
import { inSpace, type SummaryRequest, summaryHttpClient } from '../../service/httpClient';
import { adaptSummaryWorkspaceHistory, adaptSummaryWorkspaceTurn } from './adapt';
import { decodeSummaryWorkspaceCapabilities, decodeSummaryWorkspaceSaveResult } from './decode';
import {
  abortError,
  decodeSummaryWorkspaceStreamError,
  normalizeWorkspaceError,
  OPEN_EXISTING_SUMMARY,
  requestSummaryWorkspace,
  type SummaryWorkspaceApiError,
} from './errors';
import type {
  SummaryWorkbenchPreview,
  SummaryWorkbenchProposal,
  SummaryWorkbenchResponse,
  SummaryWorkbenchScope,
  SummaryWorkbenchSession,
} from './records';
import { serializeSummaryWorkbenchScope } from './scopeContext';
import {
  type InputOrigin,
  SNAPSHOT_VERSION,
  SUMMARY_WORKSPACE_PROFILE,
  type SummaryWorkspaceCapabilities,
  type SummaryWorkspaceChatRequest,
  type SummaryWorkspaceConfirmation,
  type SummaryWorkspaceSaveRequest,
  type SummaryWorkspaceSaveResult,
} from './wireRecords';

/**
 * Limits in milliseconds. The one for a turn holds for the repeated message and the confirmation;
 * the stream is started without it, and saving names no limit of its own.
 */
const CAPABILITIES_TIMEOUT_MS = 5000;
const HISTORY_TIMEOUT_MS = 30_000;
const TURN_TIMEOUT_MS = 120_000;

interface Options {
  signal?: AbortSignal;
  /** Wins over the current space. */
  spaceId?: string;
}

interface IdempotentOptions extends Options {
  /** A repetition with the same key does nothing twice. */
  idempotencyKey: string;
}

/** The conversation that a request belongs to, with the scope that the user sees. */
export interface WorkbenchContext {
  sessionId: string;
  /**
   * Sending a message and confirming a proposal carry the whole scope; saving a preview sends only
   * the version.
   */
  scope: SummaryWorkbenchScope;
  scopeVersion: number;
}

export interface WorkbenchMessage {
  text: string;
  origin: InputOrigin;
  action: SummaryWorkspaceChatRequest['action'];
  /** The same for each try of one message, so that the service answers it once. */
  requestId: string;
}

/** A preview that was saved before is as good as saved now, but its answer is lost. */
export type SavedPreview = Pick<SummaryWorkspaceSaveResult, 'task_id' | 'finish_status' | 'gaps'>;

export const summaryWorkbenchService = {
  async getCapabilities(options?: Options): Promise<SummaryWorkspaceCapabilities> {
    const request = { path: 'summary-workbench/capabilities', timeout: CAPABILITIES_TIMEOUT_MS };
    return decodeSummaryWorkspaceCapabilities(await send(request, options));
  },

  /** The answer comes as a stream. When that breaks off, the same request asks once more, for all in one piece. */
  async sendMessage(
    { sessionId, scope, scopeVersion }: WorkbenchContext,
    { text, origin, action, requestId }: WorkbenchMessage,
    { onProgress, ...options }: Options & { onProgress?: (progress: AgentProgress) => void } = {},
  ): Promise<SummaryWorkbenchResponse> {
    // Built once and used for both tries, so the second carries the same `request_id` and scope as
    // the first.
    const body: SummaryWorkspaceChatRequest = {
      session_id: sessionId,
      profile: SUMMARY_WORKSPACE_PROFILE,
      action,
      message: text,
      input_origin: origin,
      request_id: requestId,
      scope_version: scopeVersion,
      summary_context: serializeSummaryWorkbenchScope(scope),
    };
    // The catch belongs to the stream alone. A failure that is not retryable goes straight to the
    // caller, and so does one from the second request, so a message is sent twice at most. The
    // second try reports no progress.
    const turn = await streamTurn(body, onProgress, options).catch((failure: SummaryWorkspaceApiError) => {
      if (!failure.retryable) throw failure;
      return send({ method: 'POST', path: 'agent/chat', body, timeout: TURN_TIMEOUT_MS }, options);
    });
    // Adapting comes after the catch on purpose of order: a turn that breaks the contract is
    // thrown from here and never causes a repetition.
    return adaptSummaryWorkspaceTurn(turn);
  },

  /** Nothing when there is no conversation to go on with. */
  async loadSession(sessionId: string, options?: Options): Promise<SummaryWorkbenchSession | undefined> {
    const param = { session_id: sessionId, profile: SUMMARY_WORKSPACE_PROFILE };
    const request = { path: 'agent/chat/history', param, timeout: HISTORY_TIMEOUT_MS };
    // `null` is a regular answer here and means that there is no such conversation; without the
    // rule it would not be told apart from a faulty answer.
    const history = await send(request, options, { allowsNull: true });
    const session = history === null ? undefined : adaptSummaryWorkspaceHistory(history);
    // A history with 0 messages gives `undefined` as well, so callers have one case to handle.
    return session?.model.messages.length ? session : undefined;
  },

  async confirmWorkflow(
    { sessionId, scope, scopeVersion }: WorkbenchContext,
    { proposalVersion, proposalToken }: SummaryWorkbenchProposal,
    options: IdempotentOptions,
  ): Promise<SummaryWorkbenchResponse> {
    // The path names the proposal by session and version, while its token goes in the body. The
    // scope comes from the context, not from the proposal.
    const path = apiPath`agent/summary-sessions/${sessionId}/proposals/${proposalVersion}/confirm`;
    const body: SummaryWorkspaceConfirmation = {
      proposal_token: proposalToken,
      scope_version: scopeVersion,
      summary_context: serializeSummaryWorkbenchScope(scope),
    };
    return adaptSummaryWorkspaceTurn(await sendOnce({ path, body, timeout: TURN_TIMEOUT_MS }, options));
  },

  async savePreview(
    { sessionId, scopeVersion }: WorkbenchContext,
    preview: SummaryWorkbenchPreview,
    { title, requestId }: { title: string; requestId?: string },
    options: IdempotentOptions,
  ): Promise<SavedPreview> {
    // The page keeps message ids as strings, so '2' goes back as 2. `scopeVersion` is that of the
    // context, while the artifact version is the preview's own.
    const body: SummaryWorkspaceSaveRequest = {
      session_id: sessionId,
      agent_message_id: Number(preview.messageId),
      snapshot_version: SNAPSHOT_VERSION,
      scope_version: scopeVersion,
      expected_artifact_version: preview.version,
      title,
      request_id: requestId,
    };
    try {
      return decodeSummaryWorkspaceSaveResult(await sendOnce({ path: 'summaries/agent', body }, options));
    } catch (failure) {
      // A refusal that names the existing summary counts as success: with task id 77 the result is
      // `{ task_id: 77 }`, without status or gaps. If the action differs or the id is missing, the
      // caller gets the original failure.
      const { recoveryAction, taskId } = normalizeWorkspaceError(failure);
      if (recoveryAction === OPEN_EXISTING_SUMMARY && taskId) return { task_id: taskId };
      throw failure;
    }
  },
};

/**
 * Derived from the object, so a changed method changes the type that its users are checked
 * against.
 */
export type SummaryWorkbenchService = typeof summaryWorkbenchService;

/** Gives the envelope's data, which nobody has looked at yet. */
function send(
  { headers, ...request }: SummaryRequest,
  { spaceId, signal }: Options = {},
  rules?: { allowsNull: boolean },
): Promise<unknown> {
  // The request runs inside the callback, so that its failure reaches `requestSummaryWorkspace`,
  // which also applies the rule for `null`.
  return requestSummaryWorkspace(async () => {
    // The request's own headers come last and win over the space's where the names are equal.
    const reply = await summaryHttpClient.request({ ...request, signal, headers: { ...inSpace(spaceId), ...headers } });
    return reply.data;
  }, rules);
}

function sendOnce(request: SummaryRequest, { idempotencyKey, ...options }: IdempotentOptions): Promise<unknown> {
  // Method and headers stand after the spread and replace what the request brought. The key is
  // taken out of the options because `send` knows only signal and space.
  return send({ ...request, method: 'POST', headers: { 'Idempotency-Key': idempotencyKey } }, options);
}

function streamTurn(
  body: SummaryWorkspaceChatRequest,
  onProgress: ((progress: AgentProgress) => void) | undefined,
  { signal, spaceId }: Options,
): Promise<unknown> {
  // Turns the stream's callbacks into one promise. Only the first outcome counts, and "done" hands
  // on its data unchecked for the adapter.
  return new Promise((resolve, reject) => {
    const onError = (error: unknown) => reject(decodeSummaryWorkspaceStreamError(error));
    const stream = agentChatStream<unknown>(body, { onProgress, onDone: resolve, onError }, { spaceId });
    // Rejecting here settles the promise without waiting for the closed stream to report. Once the
    // turn has ended, an abort no longer alters its result.
    signal?.addEventListener('abort', () => {
      stream.close();
      reject(abortError());
    });
  });
}
