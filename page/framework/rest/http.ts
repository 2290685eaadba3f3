// The bare transport. It knows nothing of tokens, spaces or texts, so it also serves foreign hosts (object storage).
import { parseForeignJson, writeJson } from '@/imClient/foreignJson';
import { isJsonObject } from '@/imClient/frames';
import { watchProgress } from './watchProgress';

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
  /** Parsed JSON when not given; an answer that is none then counts as no answer of the service. */
  responseType?: 'text' | 'blob' | 'arraybuffer';
  /**
   * Milliseconds for the whole exchange; no limit when 0 or not given. While a file is going out or coming in, they
   * count from the last progress.
   */
  timeout?: number;
  signal?: AbortSignal;
  /** The request outlives the page. Browsers allow that for bodies of up to 64 KB in all. */
  keepalive?: boolean;
  onUploadProgress?: (progress: UploadProgress) => void;
}

interface UploadProgress {
  loaded: number;
  total: number;
}

export interface HttpReply<Data = unknown> {
  status: number;
  /** Empty where the protocol has none. */
  statusText?: string;
  headers: Headers;
  data: Data;
}

type HttpErrorCode = 'ECONNABORTED' | 'ERR_NETWORK' | 'ERR_CANCELED';

interface HttpFailure extends Partial<Pick<HttpError, 'code' | 'response' | 'isForeign'>> {}

/**
 * A status outside 200-299 (with `response`) or no reply at all (with `code`). Failures get logged, so this keeps
 * nothing of the request: its headers hold the login token and its address may be signed.
 */
export class HttpError extends Error {
  override readonly name = 'HttpError';
  readonly code: HttpErrorCode | undefined;
  readonly response: HttpReply | undefined;
  /** What came wasn't the service's: a proxy has answered, or a host that doesn't know the service. */
  readonly isForeign: boolean;

  constructor(message: string, { code, response, isForeign = false }: HttpFailure) {
    super(message);
    this.code = code;
    this.response = response;
    this.isForeign = isForeign;
  }
}

/** What sends a request. With `onUploadProgress` it tells how much of the body has gone out, if it can. */
export type Fetch = (url: string, init: RequestInit & Pick<HttpRequest, 'onUploadProgress'>) => Promise<Response>;

/** How much can go out in the time of any request, on a slow line too. */
const LARGE_BODY = 2 ** 18;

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
export async function sendHttp<Data = unknown>(request: HttpRequest, send: Fetch = carry): Promise<HttpReply<Data>> {
  const { method = 'GET', timeout, keepalive, onUploadProgress } = request;
  const { signal, isStalled, onProgress, stop } = watchProgress(timeout, request.signal);
  const init = { method, signal, keepalive, ...encodeBody(request) };

  let reply: HttpReply;
  let isForeign = false;
  try {
    signal.throwIfAborted();
    const follow = (progress: UploadProgress) => {
      onProgress();
      onUploadProgress?.(progress);
    };
    const isFollowed = onUploadProgress || sizeOf(init.body) > LARGE_BODY;
    const response = await send(buildUrl(request), isFollowed ? { ...init, onUploadProgress: follow } : init);
    const { status, statusText, ok, headers } = response;
    const data = await readBody(response, request, onProgress);
    isForeign = data === FOREIGN;
    if (isForeign && (ok || REFUSALS.includes(status))) throw new TypeError('Not the answer of the service');
    reply = { status, statusText, headers, data: isForeign ? undefined : data };
  } catch {
    if (request.signal?.aborted) throw new HttpError('canceled', { code: 'ERR_CANCELED' });
    if (isStalled()) throw new HttpError(`timeout of ${timeout}ms exceeded`, { code: 'ECONNABORTED' });
    throw new HttpError('Network Error', { code: 'ERR_NETWORK', isForeign });
  } finally {
    stop();
  }

  if (reply.status < 200 || reply.status > 299) {
    throw new HttpError(`Request failed with status code ${reply.status}`, { response: reply, isForeign });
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
  return { headers, body: writeJson(body) };
}

function isSentAsItIs(body: unknown): body is XMLHttpRequestBodyInit {
  const kinds = [FormData, Blob, ArrayBuffer, URLSearchParams];
  return typeof body === 'string' || ArrayBuffer.isView(body) || kinds.some((kind) => body instanceof kind);
}

function sizeOf(body: unknown): number {
  if (body instanceof FormData) return [...body.values()].reduce((size, value) => size + sizeOf(value), 0);
  if (body instanceof Blob) return body.size;
  return typeof body === 'string' ? body.length : 0;
}

/** What a proxy or a sign-in portal says in place of the service. The service writes no pages. */
export const isPage = (text: string) =>
  /^\s*<(?:[\s\S]{0,1000}<)?(?:!doctype html|html|head|body|script|meta)\b/i.test(text);

/** The same by its head, for what isn't read as a whole. */
export const isPageType = ({ headers }: Response) => /\bhtml\b/.test(headers.get('content-type') ?? '');

/** Stands for a body that isn't the service's. */
const FOREIGN = Symbol('foreign');

/** With one of these the service would end the login, or say that somebody was removed. */
const REFUSALS = [401, 403, 407, 511];

/** The body of a failure is the service's error record, whatever form the caller wanted for a success. */
async function readBody(
  response: Response,
  { method = 'GET', responseType }: HttpRequest,
  onProgress: () => void,
): Promise<unknown> {
  const { ok } = response;
  if (ok && responseType === 'blob') return tellArrival(response, onProgress).blob();
  if (ok && responseType === 'arraybuffer') return tellArrival(response, onProgress).arrayBuffer();
  const text = await response.text();
  if (isPage(text)) return FOREIGN;
  if (ok && responseType === 'text') return text;
  const data = parseBody(text);
  // A text is no record, an empty page is no empty answer, and nothing but an error is no success.
  const isForeign =
    data === text ||
    (data === undefined && method === 'GET' && isPageType(response)) ||
    (isJsonObject(data) && typeof data.error === 'string' && Object.keys(data).length === 1);
  return ok && isForeign ? FOREIGN : data;
}

/** What isn't JSON stays a text. */
function parseBody(text: string): unknown {
  if (!text.trim()) return undefined;
  try {
    return parseForeignJson(text);
  } catch {
    return text;
  }
}

function tellArrival(response: Response, onProgress: () => void): Response {
  const counter = new TransformStream<Uint8Array, Uint8Array>({
    transform(chunk, out) {
      onProgress();
      out.enqueue(chunk);
    },
  });
  return new Response(response.body?.pipeThrough(counter), { headers: response.headers });
}

/** The platform's own way: `fetch`, which cannot tell how much of a body has gone out, or XMLHttpRequest. */
export const carry: Fetch = (url, { onUploadProgress, ...init }) =>
  onUploadProgress && typeof XMLHttpRequest !== 'undefined'
    ? sendWithProgress(url, init, onUploadProgress)
    : fetch(url, init);

/** This way follows every redirect and cannot be told not to. */
function sendWithProgress(
  url: string,
  { method = 'GET', headers, body, signal }: RequestInit,
  onProgress: (progress: UploadProgress) => void,
): Promise<Response> {
  return new Promise<XMLHttpRequest>((resolve, reject) => {
    const xhr = new XMLHttpRequest();
    const abort = () => xhr.abort();
    xhr.open(method, url);
    xhr.responseType = 'arraybuffer';
    for (const [name, value] of new Headers(headers)) xhr.setRequestHeader(name, value);
    xhr.upload.addEventListener('progress', ({ loaded, total }) => onProgress({ loaded, total }));
    xhr.addEventListener('load', () => resolve(xhr));
    xhr.addEventListener('error', reject);
    xhr.addEventListener('abort', reject);
    xhr.addEventListener('loadend', () => signal?.removeEventListener('abort', abort));
    signal?.addEventListener('abort', abort);
    xhr.send(body as XMLHttpRequestBodyInit | null | undefined);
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
