import { buildAcceptLanguage } from './acceptLanguage';
import { AskedAhead } from './askedAhead';
import { fetchWithinOrigin } from './fetchWithinOrigin';
import { buildUrl, type Fetch, HttpError, type HttpReply, type HttpRequest, sendHttp } from './http';
import { ApiFailure, isSessionFailure } from './normalizeApiError';
import { isOwnAddress } from './webOrigin';

export const DEFAULT_REQUEST_TIMEOUT_MS = 20_000;

const SPACE_HEADER = 'X-Space-Id';

export class ApiConfig {
  tokenCallback: (() => string | undefined) | undefined;
  spaceIdCallback: (() => string | undefined) | undefined;

  #apiURL = '';
  #originRevision = 0;

  /** The service's base address, ending in "/". */
  get apiURL(): string {
    return this.#apiURL;
  }

  set apiURL(apiURL: string) {
    if (apiURL !== this.#apiURL) this.#originRevision++;
    this.#apiURL = apiURL;
  }

  /** Grows with every change of the address; a request compares it to drop a late answer. */
  get originRevision(): number {
    return this.#originRevision;
  }
}

interface SessionOptions {
  suppressSpaceId?: boolean;
  /** For a request whose failure must not end the login. */
  suppressAuthExpiredLogout?: boolean;
}

/** A record that fills itself from one object of a reply. */
interface ReplyRecord {
  fill(json: never): void;
}

interface CommonOptions extends SessionOptions, Pick<HttpRequest, 'headers' | 'timeout' | 'keepalive'> {
  /** Delivers the reply as records of this kind: one, a list of them, or nothing for an empty body. */
  resp?: () => ReplyRecord;
}

export type GetOptions = CommonOptions & Pick<HttpRequest, 'param' | 'responseType' | 'signal'>;
export type PostOptions = CommonOptions & Pick<HttpRequest, 'signal' | 'baseURL'>;
export type PutOptions = CommonOptions & Pick<HttpRequest, 'param'>;
export type DeleteOptions = PutOptions & { data?: unknown };

/**
 * The REST client. It adds language, token and space to every request, fails with an `ApiFailure`, and ends the
 * login when the service no longer accepts it. Paths are relative to `config.apiURL`, with or without a leading "/".
 */
export class APIClient {
  static readonly shared = new APIClient();

  readonly config = new ApiConfig();
  readonly ahead = new AskedAhead();
  logoutCallback: (() => void) | undefined;

  readonly #fetch: Fetch | undefined;

  constructor(options: { fetch?: Fetch } = {}) {
    this.#fetch = options.fetch;
  }

  get<Result = unknown>(path: string, options: GetOptions = {}): Promise<Result> {
    const { param, responseType, signal } = options;
    return this.#call({ method: 'GET', url: path, param, responseType, signal }, options);
  }

  post<Result = unknown>(path: string, body?: unknown, options: PostOptions = {}): Promise<Result> {
    const { signal, baseURL } = options;
    return this.#call({ method: 'POST', url: path, body, signal, baseURL }, options);
  }

  put<Result = unknown>(path: string, body?: unknown, options: PutOptions = {}): Promise<Result> {
    return this.#call({ method: 'PUT', url: path, body, param: options.param }, options);
  }

  patch<Result = unknown>(path: string, body?: unknown, options: PutOptions = {}): Promise<Result> {
    return this.#call({ method: 'PATCH', url: path, body, param: options.param }, options);
  }

  delete<Result = unknown>(path: string, options: DeleteOptions = {}): Promise<Result> {
    return this.#call({ method: 'DELETE', url: path, body: options.data, param: options.param }, options);
  }

  /** Any request under the same rules, for a caller that needs the whole reply or an option the five above lack. */
  async request<Data = unknown>(request: HttpRequest & SessionOptions): Promise<HttpReply<Data>> {
    const { apiURL, tokenCallback, spaceIdCallback } = this.config;
    const url = buildUrl({ ...request, baseURL: request.baseURL ?? apiURL });
    const headers = new Headers(request.headers);
    headers.set('Accept-Language', buildAcceptLanguage());

    // Addresses also come from replies and messages. A foreign host learns neither the token nor the space.
    const isOwn = isOwnAddress(url, apiURL);
    const token = isOwn ? tokenCallback?.() : undefined;
    if (token) headers.set('token', token);
    if (isOwn && !request.suppressSpaceId && !headers.has(SPACE_HEADER)) {
      const spaceId = spaceIdCallback?.();
      if (spaceId) headers.set(SPACE_HEADER, spaceId);
    }

    const { method, body, timeout = DEFAULT_REQUEST_TIMEOUT_MS } = request;
    const whole = { ...request, url, param: undefined, headers: Object.fromEntries(headers), timeout };
    const reply = this.ahead.take([method, url, whole.headers, body], () => this.#send(whole, token));
    return reply as Promise<HttpReply<Data>>;
  }

  async #send(request: HttpRequest & SessionOptions, token: string | undefined): Promise<HttpReply> {
    const send: Fetch = (address, init) => fetchWithinOrigin(address, init, this.#fetch);
    try {
      return await sendHttp(request, request.headers?.token ? send : this.#fetch);
    } catch (error) {
      if (!(error instanceof HttpError)) throw error;
      const failure = new ApiFailure(error);
      if (isSessionFailure(failure.normalized) && !request.suppressAuthExpiredLogout) this.endRefusedLogin(token);
      throw failure;
    }
  }

  /**
   * For whoever sent a request that was refused, with the token that it carried. A wrong password, or the late refusal
   * of an earlier token, says nothing about the present login.
   */
  endRefusedLogin(token: string | undefined): void {
    if (token && token === this.config.tokenCallback?.()) this.logoutCallback?.();
  }

  async wrapResult<Result = unknown>(
    pending: Promise<HttpReply> | null | undefined,
    { resp }: Pick<CommonOptions, 'resp'> = {},
  ): Promise<Result> {
    if (!pending) throw new Error('Invalid request: result is null or undefined');
    const { data } = await pending;
    return (resp ? toRecords(data, resp) : data) as Result;
  }

  #call<Result>(request: HttpRequest, options: CommonOptions): Promise<Result> {
    const { headers, timeout, keepalive, suppressSpaceId, suppressAuthExpiredLogout } = options;
    const pending = this.request({
      ...request,
      headers,
      timeout,
      keepalive,
      suppressSpaceId,
      suppressAuthExpiredLogout,
    });
    return this.wrapResult(pending, options);
  }
}

function toRecords(data: unknown, create: () => ReplyRecord): unknown {
  if (!data) return undefined;
  const toRecord = (json: unknown) => {
    const record = create();
    record.fill(json as never);
    return record;
  };
  return Array.isArray(data) ? data.map(toRecord) : toRecord(data);
}
