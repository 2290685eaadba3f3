import { ZERuv } from '@/framework/app/ZERuv';
import { countActs } from '@/framework/controls/usePage';
import { DEFAULT_REQUEST_TIMEOUT_MS } from '@/framework/rest/apiClient';
import { fetchWithinOrigin } from '@/framework/rest/fetchWithinOrigin';
import { type Fetch, HttpError, type HttpReply, type HttpRequest, sendHttp } from '@/framework/rest/http';
import { tellOutdated } from '@/framework/rest/outdated';
import { safeLocalStorage } from '@/framework/session/safeStorage';
import { isJsonObject } from '@/imClient/frames';

const DEFAULT_MARKET_API_PATH = '/market/api/v1';
/** The scene that every list, category and tag query of the market names. */
export const SCENE_CODE = 'default';

/** Absent values are left out; a list gives one entry per element, all under the same name. */
export type MarketQuery = Record<string, string | number | boolean | readonly string[] | undefined>;

/** What every operation of the market's clients takes besides its own arguments. */
export interface RequestScope {
  signal?: AbortSignal;
  /** The space in which a longer piece of work began, if the user may change it meanwhile. By default the current one. */
  spaceId?: string;
}

export interface MarketRequest extends RequestScope, Pick<HttpRequest, 'method' | 'body' | 'headers'> {
  /** Begins with "/" and follows the API's own path. */
  path: string;
  query?: MarketQuery;
  /** For an API beside the market's at the same origin. */
  apiPath?: string;
  /** The refusal of this request doesn't end the login. */
  keepsLogin?: boolean;
  /** Not every plugin has it. Anything else that is missing was deleted since it was listed. */
  isOptional?: boolean;
}

/** What the body of every reply looks like. */
export interface MarketEnvelope<Data = unknown> {
  data?: Data;
  pagination?: { page?: number; page_size?: number; total?: number };
  error?: { code?: string; message?: string; details?: unknown };
}

/**
 * Sends one request to the market's service, with the login and the space, and fails with an `HttpError`. Each client
 * turns that into its own kind of error; what the caller itself aborted is known by `isCanceled`.
 */
export async function sendMarketRequest<Body = MarketEnvelope>(request: MarketRequest): Promise<HttpReply<Body>> {
  const { keepsLogin, isOptional, method, body, signal } = request;
  const { token } = ZERuv.loginInfo;
  const url = marketAddress(request);
  const headers = { 'Content-Type': 'application/json', ...sessionHeaders(request.spaceId), ...request.headers };
  const send: Fetch | undefined = token ? fetchWithinOrigin : undefined;
  const askedAfter = countActs();
  try {
    return await sendHttp<Body>({ url, method, headers, body, signal, timeout: DEFAULT_REQUEST_TIMEOUT_MS }, send);
  } catch (error) {
    const status = error instanceof HttpError ? error.response?.status : undefined;
    if (status === 401 && !keepsLogin) ZERuv.apiClient.endRefusedLogin(token);
    if (status === 404 && !isOptional) tellOutdated(askedAfter);
    throw error;
  }
}

/** The whole address, for a reply that is read in a way of its own. Send it with `sessionHeaders`. */
export function marketAddress({
  path,
  query = {},
  apiPath = DEFAULT_MARKET_API_PATH,
}: Pick<MarketRequest, 'path' | 'query' | 'apiPath'>): string {
  // Without a full address of the service the market lies at the page's own origin.
  return (URL.parse(ZERuv.apiClient.config.apiURL)?.origin ?? '') + apiPath + path + serializeQuery(query);
}

/** The login and the space. They may go to the service's own origin only, hence with `fetchWithinOrigin`. */
export function sessionHeaders(spaceId = getCurrentSpaceId()): Record<string, string> {
  const { token } = ZERuv.loginInfo;
  return { ...(token && { token }), ...(spaceId && { 'X-Space-Id': spaceId }) };
}

/** What the service said of a failed request; empty for any other failure. */
export function serviceErrorOf(failure: unknown): { code?: string; message?: string; details?: unknown } {
  const body = failure instanceof HttpError ? failure.response?.data : undefined;
  const error = isJsonObject(body) && isJsonObject(body.error) ? body.error : {};
  return { code: asText(error.code), message: asText(error.message), details: error.details };
}

/** The current space, also while the main window hasn't chosen it yet; else the empty text. */
export function getCurrentSpaceId(): string {
  return ZERuv.shared.currentSpaceId || safeLocalStorage.getItem('currentSpaceId') || '';
}

/** The service's origin as the agent prompts name it. */
export function resolveAPIBaseURL(configured: string, fallback: string): string {
  return URL.parse(configured || fallback, fallback)?.origin ?? '';
}

export function currentAPIBaseURL(): string {
  return resolveAPIBaseURL(ZERuv.apiClient.config.apiURL, location.origin);
}

function serializeQuery(query: MarketQuery): string {
  const pairs = new URLSearchParams();
  for (const [name, value] of Object.entries(query)) {
    for (const item of [value].flat()) if (item !== undefined) pairs.append(name, String(item));
  }
  return pairs.size === 0 ? '' : `?${pairs}`;
}

function asText(value: unknown): string | undefined {
  return typeof value === 'string' && value !== '' ? value : undefined;
}
