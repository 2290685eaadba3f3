// Sign-on and binding talk to the service without token, language or space: in a browser on the page's own origin,
// in the shell through its proxy, because the packaged page has no service on its origin.
import type { OidcHttpProxyRequest } from '@shared/desktopRecords';
import { isShellDocument } from '@/framework/desktop/shellDocument';
import { isSafeUrl } from '@/framework/format/security';
import { withAbort } from '@/framework/requests/withAbort';
import { HttpError, sendHttp } from '@/framework/rest/http';
import { textOf } from '@/imClient/contents';
import { isJsonObject } from '@/imClient/frames';
import { getOidcDesktopBridge, type OidcBridge } from './shellBridge';

const DEFAULT_REQUEST_TIMEOUT_MS = 10_000;

/** Paths begin with "/". Both operations answer the parsed body. */
export interface OidcHttpClient {
  get(path: string, options?: { signal?: AbortSignal }): Promise<unknown>;
  post(path: string, body: object): Promise<unknown>;
}

/** The service answered with an error status. Every other failure is some other error. */
export class OidcBindHttpError extends Error {
  override readonly name = 'OidcBindHttpError';
  readonly status: number;
  readonly msg: string | undefined;

  constructor(status: number, body?: unknown) {
    const msg = textOf(isJsonObject(body) ? body.msg : body) || undefined;
    super(msg ? `HTTP ${status}: ${msg}` : `HTTP ${status}`);
    this.status = status;
    this.msg = msg;
  }
}

type Send = (request: OidcHttpProxyRequest, signal?: AbortSignal) => Promise<unknown>;

export function getOidcClient(apiURL: string): OidcHttpClient {
  if (!isShellDocument()) return createClient(sendPlainly);
  if (!isSafeUrl(apiURL)) throw new Error('Invalid OIDC API URL');
  const bridge = getOidcDesktopBridge();
  return createClient(bridge ? (request, signal) => invokeOidcHttp(bridge, request, signal) : sendPlainly, apiURL);
}

export function resolveOidcUrl(path: string, base?: string): string {
  return base ? new URL(path, base).href : path;
}

function createClient(send: Send, base?: string): OidcHttpClient {
  return {
    get: (path, options) => send({ url: resolveOidcUrl(path, base), method: 'GET' }, options?.signal),
    post: (path, body) => send({ url: resolveOidcUrl(path, base), method: 'POST', body }),
  };
}

async function sendPlainly(request: OidcHttpProxyRequest, signal?: AbortSignal): Promise<unknown> {
  try {
    const headers = { Accept: 'application/json' };
    return (await sendHttp({ ...request, headers, signal, timeout: DEFAULT_REQUEST_TIMEOUT_MS })).data;
  } catch (error) {
    const reply = error instanceof HttpError ? error.response : undefined;
    throw reply ? new OidcBindHttpError(reply.status, reply.data) : error;
  }
}

/** An abort ends only the waiting; the shell gives its request up after its own time-out. */
async function invokeOidcHttp(bridge: OidcBridge, request: OidcHttpProxyRequest, signal?: AbortSignal) {
  signal?.throwIfAborted();
  const reply = await withAbort<unknown>(bridge.httpRequest(request), signal);
  if (!isOidcIpcHttpResponse(reply)) return reply;
  if (!reply.ok) throw new OidcBindHttpError(reply.status, reply.body);
  return reply.body;
}

function isOidcIpcHttpResponse(reply: unknown): reply is { ok: boolean; status: number; body?: unknown } {
  return (
    isJsonObject(reply) &&
    reply.__zunoOidcHttpResponse === true &&
    typeof reply.ok === 'boolean' &&
    typeof reply.status === 'number'
  );
}
