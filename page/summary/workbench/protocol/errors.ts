import { HttpError } from '@/framework/rest/http';
import { isCanceled } from '@/framework/rest/normalizeApiError';
import { isJsonObject, type JsonObject } from '@/imClient/frames';
import { optionalTextOf, recordOf } from '@/messages/payload';

/**
 * "abort": the caller cancelled. "transport": no usable answer. "business": the service refused. "protocol": an answer
 * broke the contract, and would do so again.
 */
type FailureKind = 'abort' | 'transport' | 'business' | 'protocol';

interface FailureDetails {
  code?: number | string;
  httpStatus?: number;
  detail?: string;
  /** What the service proposes, such as `OPEN_EXISTING_SUMMARY`. */
  recoveryAction?: string;
  taskId?: number;
  /** The same request may succeed the next time. */
  retryable?: boolean;
}

export const OPEN_EXISTING_SUMMARY = 'open_existing_summary';
const RETRYABLE_CODE = 40902;
const UNKNOWN_FAILURE = 'Summary workspace request failed';
const CANCELLED = 'Summary workspace request was cancelled';

/** What every request of the workbench fails with. */
export class SummaryWorkspaceApiError extends Error {
  override readonly name = 'SummaryWorkspaceApiError';
  readonly kind: FailureKind;
  readonly code: number | string | undefined;
  readonly httpStatus: number | undefined;
  readonly detail: string | undefined;
  readonly recoveryAction: string | undefined;
  readonly taskId: number | undefined;
  readonly retryable: boolean;

  constructor(kind: FailureKind, message: string, details: FailureDetails = {}) {
    super(message);
    this.kind = kind;
    this.code = details.code;
    this.httpStatus = details.httpStatus;
    this.detail = details.detail;
    this.recoveryAction = details.recoveryAction;
    this.taskId = details.taskId;
    this.retryable = details.retryable ?? false;
  }
}

export const protocolError = (message: string) => new SummaryWorkspaceApiError('protocol', message);

export const abortError = () => new SummaryWorkspaceApiError('abort', CANCELLED);

function isRetryableSummaryWorkspaceCode(code: unknown): boolean {
  return code === RETRYABLE_CODE || code === String(RETRYABLE_CODE);
}

/** The payload of an answer that came with HTTP success. Only a history may be null: nobody knows the conversation. */
function unwrapSummaryWorkspaceEnvelope(body: unknown, allowsNull = false): unknown {
  if (!isJsonObject(body) || typeof body.code !== 'number') {
    throw protocolError('Invalid summary workspace response envelope');
  }
  if (body.code !== 0) {
    throw refusal(body.code, optionalTextOf(body.message), { detail: optionalTextOf(body.detail), data: body.data });
  }
  const data = body.data ?? null;
  if (data === null && !allowsNull) throw protocolError('Summary workspace response has no data');
  return data;
}

/** Runs a request whose answer is an envelope. Fails with a `SummaryWorkspaceApiError` only. */
export async function requestSummaryWorkspace(
  send: () => Promise<unknown>,
  { allowsNull = false } = {},
): Promise<unknown> {
  try {
    return unwrapSummaryWorkspaceEnvelope(await send(), allowsNull);
  } catch (failure) {
    throw toApiError(failure);
  }
}

function toApiError(failure: unknown): SummaryWorkspaceApiError {
  if (failure instanceof SummaryWorkspaceApiError) return failure;
  if (isCanceled(failure)) return abortError();

  const response = failure instanceof HttpError ? failure.response : undefined;
  const body = recordOf(response?.data);
  const error = isJsonObject(body.error) ? body.error : body;
  const code = codeOf(error);
  const httpStatus = typeof error.http_status === 'number' ? error.http_status : response?.status;
  const detail = optionalTextOf(error.detail) ?? optionalTextOf(error.details);

  const isAnswered = httpStatus !== undefined && httpStatus < 500;
  if (isAnswered && code !== undefined && code !== 0) {
    const message = optionalTextOf(error.message) ?? optionalTextOf(body.message);
    return refusal(code, message, { httpStatus, detail, data: body.data });
  }
  const ownWords = failure instanceof Error ? failure.message : undefined;
  const message = optionalTextOf(error.message) ?? optionalTextOf(body.msg) ?? ownWords;
  return new SummaryWorkspaceApiError('transport', message || UNKNOWN_FAILURE, {
    code,
    httpStatus,
    detail,
    retryable: !isAnswered,
  });
}

/** The service said no, or, with the one code that means "busy", not now. */
function refusal(
  code: number | string,
  message: string | undefined,
  { data, ...known }: Pick<FailureDetails, 'httpStatus' | 'detail'> & { data: unknown },
): SummaryWorkspaceApiError {
  const retryable = isRetryableSummaryWorkspaceCode(code);
  return new SummaryWorkspaceApiError(retryable ? 'transport' : 'business', message || UNKNOWN_FAILURE, {
    ...known,
    code,
    retryable,
    recoveryAction: optionalTextOf(recordOf(data).recovery_action),
    taskId: readSummaryWorkspaceTaskId(data),
  });
}

function readSummaryWorkspaceTaskId(data: unknown): number | undefined {
  const { task_id, existing_task_id } = recordOf(data);
  return [task_id, existing_task_id].find((id) => typeof id === 'number');
}

function codeOf({ code }: JsonObject): number | string | undefined {
  return typeof code === 'number' || typeof code === 'string' ? code : undefined;
}

/** A stream reports its failures as records, its own ones too. This answers the error and never throws. */
export function decodeSummaryWorkspaceStreamError(value: unknown): SummaryWorkspaceApiError {
  if (!isJsonObject(value)) return protocolError('Summary workspace stream error must be an object');
  const { message, transient } = value;
  const code = codeOf(value);
  const isValid =
    code !== undefined && typeof message === 'string' && (transient === undefined || typeof transient === 'boolean');
  if (!isValid) return protocolError('Summary workspace stream error is invalid');
  const retryable = transient === true || isRetryableSummaryWorkspaceCode(code);
  return new SummaryWorkspaceApiError(retryable ? 'transport' : 'business', message, { code, retryable });
}

/** Whatever else fails is a mistake in an answer or in reading it, and asking again would not help. */
export function normalizeWorkspaceError(failure: unknown): SummaryWorkspaceApiError {
  if (failure instanceof SummaryWorkspaceApiError) return failure;
  return protocolError((failure instanceof Error && failure.message) || 'Invalid summary workspace response');
}
