// The way to the summary service. It stands beside the main service, at its origin but under a path of its own, and
// answers in an envelope of `code`, `message` and `data`.
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { shortenText } from '@/framework/format/cutText';
import { buildAcceptLanguage } from '@/framework/rest/acceptLanguage';
import { DEFAULT_REQUEST_TIMEOUT_MS } from '@/framework/rest/apiClient';
import { fetchWithinOrigin } from '@/framework/rest/fetchWithinOrigin';
import { HttpError, type HttpReply, type HttpRequest, isPageType, sendHttp } from '@/framework/rest/http';
import { isCanceled, normalizeApiError } from '@/framework/rest/normalizeApiError';
import { isJsonObject } from '@/imClient/frames';

const SERVICE_PATH = '/summary/api/v1';
const SPACE_HEADER = 'X-Space-Id';
const MAX_MESSAGE_LENGTH = 200;

const REFINE_NOT_CONFIGURED = 'refine service is not configured';
const REFINE_NOT_CONFIGURED_TEXT =
  'Summary refine service is not configured. Please enable LLM config for summary-api.';

/** The service's origin; empty for a page that reaches the service at its own. */
export function resolveSummaryBaseURL(): string {
  return URL.parse(ZERuv.apiClient.config.apiURL)?.origin ?? '';
}

/** The address of a path made by `apiPath`, without a leading "/". */
export function buildSummaryURL(path: string): string {
  return `${resolveSummaryBaseURL()}${SERVICE_PATH}/${path}`;
}

/**
 * `fetch` with the user's language, token and space, for answers that are read as they arrive. A refused login ends
 * the session, and the refusal still reaches the caller.
 */
export async function fetchSummary(url: string, init: RequestInit): Promise<Response> {
  const { tokenCallback, spaceIdCallback } = ZERuv.apiClient.config;
  const headers = new Headers(init.headers);
  headers.set('Accept-Language', buildAcceptLanguage());
  const token = tokenCallback?.();
  if (token) headers.set('token', token);
  const spaceId = spaceIdCallback?.();
  if (spaceId && !headers.has(SPACE_HEADER)) headers.set(SPACE_HEADER, spaceId);

  const response = await fetchWithinOrigin(url, { ...init, headers });
  if (response.status === 401 && !isPageType(response)) ZERuv.apiClient.endRefusedLogin(token);
  return response;
}

/** Headers that put a request into a space other than the current one. */
export function inSpace(spaceId: string | undefined): Record<string, string> {
  return spaceId ? { [SPACE_HEADER]: spaceId } : {};
}

export type SummaryRequestOptions = Pick<HttpRequest, 'headers' | 'signal' | 'timeout'>;

export interface SummaryRequest extends SummaryRequestOptions, Pick<HttpRequest, 'method' | 'param' | 'body'> {
  /** Made by `apiPath`, without a leading "/". */
  path: string;
}

/** The bare client: it gives the whole reply, and fails with an `HttpError`. */
export const summaryHttpClient = {
  request<Data = unknown>({ path, ...request }: SummaryRequest): Promise<HttpReply<Data>> {
    const timeout = DEFAULT_REQUEST_TIMEOUT_MS;
    return sendHttp<Data>({ timeout, ...request, url: buildSummaryURL(path) }, fetchSummary);
  },
};

/** What a refused or failed call fails with. The message is ready to show. */
export class SummaryFailure extends Error {
  override readonly name = 'SummaryFailure';
  /** Missing when the service gave no answer at all. */
  readonly status: number | undefined;
  /** The service's own code, such as 40004. */
  readonly code: number | string | undefined;

  constructor(message: string, { status, data }: { status?: number; data?: unknown }) {
    super(shortenText(message, MAX_MESSAGE_LENGTH));
    this.status = status;
    this.code = codeOf(data) ?? (isJsonObject(data) ? codeOf(data.error) : undefined);
  }

  get msg(): string {
    return this.message;
  }
}

function toSummaryFailure(failure: unknown): unknown {
  if (!(failure instanceof HttpError) || isCanceled(failure)) return failure;
  const { status, data } = failure.response ?? {};
  return new SummaryFailure(extractErrorMessage(failure), { status, data });
}

/** The service's own words, else a text of the page for the status or for the lack of an answer. */
function extractErrorMessage(failure: HttpError): string {
  const { status, data } = failure.response ?? {};
  const message = messageOf(data) ?? normalizeApiError({ httpStatus: status, raw: failure }).message;
  return status === 503 && message.toLowerCase().includes(REFINE_NOT_CONFIGURED) ? REFINE_NOT_CONFIGURED_TEXT : message;
}

/** An event for a call that succeeds. */
type TrackedSuccess = [event?: string, props?: Record<string, unknown>];

export async function get<Data>(
  path: string,
  param?: HttpRequest['param'],
  options?: SummaryRequestOptions,
): Promise<Data> {
  return callSummary<Data>({ path, param, ...options });
}

export async function post<Data = void>(path: string, body?: unknown, ...tracked: TrackedSuccess): Promise<Data> {
  return callSummary<Data>({ method: 'POST', path, body }, ...tracked);
}

export async function put<Data = void>(path: string, body?: unknown, ...tracked: TrackedSuccess): Promise<Data> {
  return callSummary<Data>({ method: 'PUT', path, body }, ...tracked);
}

export async function del<Data = void>(path: string, ...tracked: TrackedSuccess): Promise<Data> {
  return callSummary<Data>({ method: 'DELETE', path }, ...tracked);
}

/** Gives the envelope's data, or the whole body of an answer without any. */
export async function callSummary<Data>(request: SummaryRequest, ...[event, props]: TrackedSuccess): Promise<Data> {
  const reply = await summaryHttpClient.request(request).catch((failure) => {
    throw toSummaryFailure(failure);
  });
  const { status, data } = reply;
  const code = codeOf(data);
  if (typeof code === 'number' && code !== 0) {
    throw new SummaryFailure(messageOf(data) ?? normalizeApiError({}).message, { status, data });
  }
  if (event && code === 0) Zoz.shared.track(event, props);
  return withoutNulls(isJsonObject(data) ? (data.data ?? data) : data) as Data;
}

/** The service may write null for a field that it has nothing for, an empty list too. Readers know only undefined. */
export function withoutNulls(value: unknown): unknown {
  if (value === null) return undefined;
  if (Array.isArray(value)) return value.map(withoutNulls);
  if (!isJsonObject(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([name, field]) => [name, withoutNulls(field)]));
}

function codeOf(body: unknown): number | string | undefined {
  const code = isJsonObject(body) ? body.code : undefined;
  return typeof code === 'number' || typeof code === 'string' ? code : undefined;
}

/** The service's own words, in whichever field they stand. */
export function messageOf(body: unknown): string | undefined {
  if (!isJsonObject(body)) return undefined;
  const { message, msg, error } = body;
  const texts = [message, msg, isJsonObject(error) ? error.message : error];
  return texts.find((text): text is string => typeof text === 'string' && text.trim() !== '');
}
