// The bare transport. It knows nothing of tokens, spaces or texts, so it also serves foreign hosts (object storage).
import { parseForeignJson } from '@/imClient/foreignJson';

type QueryValue = string | number | boolean | null | undefined;

/** Absent values are left out; a list gives one entry per element under "key[]". */
export type Query = Record<string, QueryValue | readonly QueryValue[]>;

export interface HttpRequest {
  url: string;
  method?: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';
  /** What a `url` without a scheme is appended to. */
  baseURL?: string;
  param?: Query;
  headers?: Record<string, string>;
  /** Form data, blobs, bytes and texts go as they are, anything else as JSON. */
  body?: unknown;
  /** Parsed JSON when not given. */
  responseType?: 'text' | 'blob' | 'arraybuffer';
  /** Milliseconds for the whole exchange; no limit when 0 or not given. */
  timeout?: number;
  signal?: AbortSignal;
  /** The request outlives the page. Browsers allow that for bodies of up to 64 KB in all. */
  keepalive?: boolean;
  onUploadProgress?: (progress: { loaded: number; total: number }) => void;
}

export interface HttpReply<Data = unknown> {
  status: number;
  /** Empty where the protocol has none. */
  statusText?: string;
  headers: Headers;
  data: Data;
}

type HttpErrorCode = 'ECONNABORTED' | 'ERR_NETWORK' | 'ERR_CANCELED';

/**
 * A status outside 200-299 (with `response`) or no reply at all (with `code`). Failures get logged, so this keeps
 * nothing of the request: its headers hold the login token and its address may be signed.
 */
export class HttpError extends Error {
  override readonly name = 'HttpError';
  readonly code: HttpErrorCode | undefined;
  readonly response: HttpReply | undefined;

  constructor(message: string, { code, response }: { code?: HttpErrorCode; response?: HttpReply }) {
    super(message);
    this.code = code;
    this.response = response;
  }
}

export type Fetch = (url: string, init: RequestInit) => Promise<Response>;

export function buildUrl({ url, baseURL, param = {} }: Pick<HttpRequest, 'url' | 'baseURL' | 'param'>): string {
  const isAbsolute = /^[a-z][a-z\d+.-]*:\/\//i.test(url);
  const address = isAbsolute || !baseURL ? url : `${baseURL.replace(/\/+$/, '')}/${url.replace(/^\/+/, '')}`;

  const query = new URLSearchParams();
  for (const [name, value] of Object.entries(param)) {
    const [key, items] = Array.isArray(value) ? [`${name}[]`, value] : [name, [value]];
    for (const item of items) if (item !== undefined && item !== null) query.append(key, String(item));
  }
  return query.size === 0 ? address : `${address}${address.includes('?') ? '&' : '?'}${query}`;
}

/** Sends one request. Fails with an `HttpError`. */
export async function sendHttp<Data = unknown>(request: HttpRequest, send: Fetch = fetch): Promise<HttpReply<Data>> {
  const { method = 'GET', timeout, keepalive, onUploadProgress } = request;
  const deadline = new AbortController();
  const signal = request.signal ? AbortSignal.any([request.signal, deadline.signal]) : deadline.signal;
  const init = { method, signal, keepalive, ...encodeBody(request) };
  const timer = timeout ? setTimeout(() => deadline.abort(), timeout) : undefined;

  let reply: HttpReply;
  try {
    signal.throwIfAborted();
    const url = buildUrl(request);
    const showsProgress = onUploadProgress && typeof XMLHttpRequest !== 'undefined';
    const response = await (showsProgress ? sendWithProgress(url, init, onUploadProgress) : send(url, init));
    const { status, statusText } = response;
    reply = { status, statusText, headers: response.headers, data: await readBody(response, request) };
  } catch {
    if (request.signal?.aborted) throw new HttpError('canceled', { code: 'ERR_CANCELED' });
    if (deadline.signal.aborted) throw new HttpError(`timeout of ${timeout}ms exceeded`, { code: 'ECONNABORTED' });
    throw new HttpError('Network Error', { code: 'ERR_NETWORK' });
  } finally {
    clearTimeout(timer);
  }

  if (reply.status < 200 || reply.status > 299) {
    throw new HttpError(`Request failed with status code ${reply.status}`, { response: reply });
  }
  return reply as HttpReply<Data>;
}

interface EncodedBody {
  headers: Headers;
  body?: XMLHttpRequestBodyInit;
}

function encodeBody({ body, headers: given }: HttpRequest): EncodedBody {
  const headers = new Headers(given);
  if (body === undefined || body === null) return { headers };
  // Only the platform knows the boundary that belongs into the content type of a form.
  if (body instanceof FormData) headers.delete('Content-Type');
  if (isSentAsItIs(body)) return { headers, body };
  if (!headers.has('Content-Type')) headers.set('Content-Type', 'application/json');
  return { headers, body: JSON.stringify(body) };
}

function isSentAsItIs(body: unknown): body is XMLHttpRequestBodyInit {
  const kinds = [FormData, Blob, ArrayBuffer, URLSearchParams];
  return typeof body === 'string' || ArrayBuffer.isView(body) || kinds.some((kind) => body instanceof kind);
}

/** The body of a failure is the service's error record, whatever form the caller wanted for a success. */
async function readBody(response: Response, { responseType }: HttpRequest): Promise<unknown> {
  if (response.ok && responseType === 'blob') return response.blob();
  if (response.ok && responseType === 'arraybuffer') return response.arrayBuffer();
  const text = await response.text();
  if (response.ok && responseType === 'text') return text;
  try {
    return parseForeignJson(text);
  } catch {
    return text || undefined;
  }
}

/** `fetch` cannot tell how much of a body has gone out. This way follows every redirect and cannot be told not to. */
function sendWithProgress(
  url: string,
  { method, headers, body, signal }: EncodedBody & { method: string; signal: AbortSignal },
  onProgress: NonNullable<HttpRequest['onUploadProgress']>,
): Promise<Response> {
  return new Promise<XMLHttpRequest>((resolve, reject) => {
    const xhr = new XMLHttpRequest();
    const abort = () => xhr.abort();
    xhr.open(method, url);
    xhr.responseType = 'arraybuffer';
    for (const [name, value] of headers) xhr.setRequestHeader(name, value);
    xhr.upload.addEventListener('progress', ({ loaded, total }) => onProgress({ loaded, total }));
    xhr.addEventListener('load', () => resolve(xhr));
    xhr.addEventListener('error', reject);
    xhr.addEventListener('abort', reject);
    xhr.addEventListener('loadend', () => signal.removeEventListener('abort', abort));
    signal.addEventListener('abort', abort);
    xhr.send(body);
  }).then(toResponse);
}

function toResponse(xhr: XMLHttpRequest): Response {
  const headers = new Headers();
  for (const [, name = '', value = ''] of xhr.getAllResponseHeaders().matchAll(/^([^:\r\n]+):(.*)$/gm)) {
    headers.append(name, value.trim());
  }
  // A response of status 204 may not be given a body, not even an empty one.
  return new Response(xhr.response?.byteLength ? xhr.response : null, { status: xhr.status, headers });
}
