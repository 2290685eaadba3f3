/*
 * Puts itself in front of the API and object routes, logs their requests and applies the faults
 * that tests have set. Under /__control it offers the routes that set those faults, read the log,
 * change the state or reset everything, with a check for foreign callers ahead of them. The log
 * and the faults live in this object, outside the service's state, so a reset has to clear them
 * separately. A request is logged first, then matched with a fault, then answered by the fault or
 * the real handler, and delayed or cut last.
 */
import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import type { Next } from 'hono';
import { WebSocketServer } from 'ws';
import { isJsonObject } from '@/imClient/frames';
import { changeAppConfig } from '../domain/appConfig';
import { forbidden, internalFailure, invalid, Refusal } from '../domain/Refusal';
import { API_PREFIX, type Api, refusalResponse } from '../http/api';
import type { App, HttpContext } from '../http/context';
import { readJson } from '../http/requestBody';
import type { ImServer } from '../im/ImServer';
import { OUTSIDE_SERVICES } from '../outsideServices';
import { dataControlRoutes } from './dataControl';
import { type Fault, Faults } from './Faults';
import { fileControlRoutes } from './fileControl';
import { isForeignCaller } from './foreignCallers';
import { imControlRoutes } from './imControl';
import { signInControlRoutes } from './signInControl';
import { voiceControlRoutes } from './voiceControl';

export const ECHO_PATH = '/__control/echo';

const OBJECT_ROOT = '/file/';
const MAX_LOGGED_REQUESTS = 20_000;
/** More than any form holds. What is longer is a file, and a few of those would fill the memory. */
const MAX_LOGGED_TEXT = 10_000;
/**
 * A Response built with a body and one of these statuses throws.
 */
const STATUSES_WITHOUT_BODY = [204, 205, 304];

export interface SeenRequest {
  method: string;
  /** After "/v1/"; under any other root, the whole path without its first slash. */
  path: string;
  /** The first value of each name. */
  query: Record<string, string>;
  /** The query as it was sent, from its question mark. */
  search: string;
  /** With names in lower case. */
  headers: Record<string, string>;
  body?: unknown;
  /** Milliseconds. */
  time: number;
}

/** What tests need from outside: a reset, faults, the requests seen, and a hand on the IM server. */
export class Control {
  readonly #im: ImServer;
  readonly #resetState: () => void;
  readonly #faults = new Faults();
  readonly #echo = new WebSocketServer({ noServer: true });
  #requests: SeenRequest[] = [];

  constructor(im: ImServer, resetState: () => void) {
    this.#im = im;
    this.#resetState = resetState;
  }

  install(app: App, api: Api): void {
    // A function, so that roots are read at each request and those added to the API after install
    // count as well.
    const roots = () => [...api.roots, OBJECT_ROOT];
    app.use((http, next) =>
      roots().some((root) => http.req.path.startsWith(root)) ? this.#intercept(http, next) : next(),
    );
    // Hono runs handlers in the order they were registered, so this has to come before the control
    // routes.
    app.use('/__control/*', (http, next) => {
      if (isForeignCaller(http.env.incoming)) throw forbidden();
      return next();
    });

    api.site.post('__control/reset', () => {
      // Clearing also frees the answers held back, so requests made before the reset can finish.
      this.#faults.clear();
      this.#requests = [];
      // The IM server is stopped before the state is replaced and started after it, so that it
      // does not run across the change.
      this.#im.stop();
      this.#resetState();
      this.#im.start();
    });
    api.site.post('__control/fault', ({ body }) => {
      const status = body.optionalCount('status');
      // The range a Response accepts. Any other number would throw later, inside the request that
      // the fault hits.
      if (status !== undefined && (status < 200 || status > 599)) throw invalid('status');
      this.#faults.add({
        method: body.optionalText('method'),
        path: body.optionalText('path') ?? '',
        status,
        body: body.all.body,
        delayMs: body.optionalCount('delayMs'),
        drop: body.optionalFlag('drop') === 1,
        times: body.optionalCount('times'),
      });
    });
    api.site.get('__control/requests', ({ query }) => {
      // Logged paths have no first slash, so "/space/join" and "space/join" must ask for the same.
      const prefix = (query.optionalText('path') ?? '').replace(/^\//, '');
      return this.#requests.filter((request) => request.path.startsWith(prefix));
    });
    api.site.post('__control/appconfig', ({ service, body }) => changeAppConfig(service, body.all));
    api.site.get('__control/roots', roots);
    imControlRoutes(api, this.#im);
    signInControlRoutes(api);
    dataControlRoutes(api);
    fileControlRoutes(api);
    voiceControlRoutes(api);
    for (const { controlRoutes } of OUTSIDE_SERVICES) controlRoutes?.(api);
  }

  /** A bare web socket that returns what it gets: the yardstick for the IM server's round trip. */
  upgradeToEcho(request: IncomingMessage, transport: Duplex, head: Buffer): void {
    this.#echo.handleUpgrade(request, transport, head, (socket) => {
      // Text arrives as a buffer too; without the flag it would go back as a binary message.
      socket.on('message', (data, binary) => socket.send(data, { binary }));
      // An error event without a listener would be thrown and could end the process.
      socket.on('error', () => socket.terminate());
    });
  }

  close(): void {
    // Answers still held back would otherwise wait out their delay.
    this.#faults.clear();
  }

  async #intercept(http: HttpContext, next: Next): Promise<void> {
    const { method } = http.req;
    const path = http.req.path.slice(http.req.path.startsWith(API_PREFIX) ? API_PREFIX.length : 1);
    const { search } = new URL(http.req.url);
    // A body that can't be read is logged as undefined, and the request goes on.
    const body = await readJson(http).catch(() => undefined);
    // Comes before the fault is taken, so requests that fail or are cut are in the log too.
    this.#requests.push({
      method,
      path,
      query: http.req.query(),
      search,
      headers: http.req.header(),
      body: withoutFiles(body),
      time: Date.now(),
    });
    if (this.#requests.length > MAX_LOGGED_REQUESTS) this.#requests.shift();

    const fault = this.#faults.take(method, path);
    // A fault with nothing but a delay lets the real handler run.
    if (fault && (fault.drop || fault.status !== undefined || fault.body !== undefined))
      http.res = faultResponse(http, fault);
    else await next();
    // Held after the handler: its changes already count while the caller waits, and the answer
    // shows the state from before the wait.
    if (fault?.delayMs) await this.#faults.hold(fault.delayMs);
    // The response is set but not yet sent, so the caller sees a broken connection and no status.
    if (fault?.drop) http.env.incoming.socket.destroy();
  }
}

function withoutFiles(body: unknown): unknown {
  // Text of exactly 10,000 characters is kept; one more, and only "(10001 characters)" is logged.
  // Arrays and objects are searched at any depth.
  if (typeof body === 'string') return body.length > MAX_LOGGED_TEXT ? `(${body.length} characters)` : body;
  if (Array.isArray(body)) return body.map(withoutFiles);
  if (!isJsonObject(body)) return body;
  return Object.fromEntries(Object.entries(body).map(([name, value]) => [name, withoutFiles(value)]));
}

/**
 * Cases go from the strictest to the most general. A given body wins over a made-up one, and null
 * counts as given. Without a body, 201 gives an empty answer, 503 the service's usual internal
 * failure, and 404 the code err.control.fault.
 */
function faultResponse(http: HttpContext, { status = 200, body }: Fault): Response {
  if (STATUSES_WITHOUT_BODY.includes(status)) return new Response(null, { status });
  if (typeof body === 'string') return new Response(body || null, { status });
  if (body !== undefined) return Response.json(body, { status });
  if (status < 400) return new Response(null, { status });
  const { code, message } = status >= 500 ? internalFailure() : { code: 'err.control.fault', message: '' };
  return refusalResponse(http, new Refusal(status, code, message));
}
