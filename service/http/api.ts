import type { HttpBindings } from '@hono/node-server';
import type { Context, Hono } from 'hono';
import { findLogin, type Login } from '../domain/logins';
import { type Language, Refusal } from '../domain/Refusal';
import type { Service } from '../service';
import { Fields } from './Fields';
import { readJson } from './requestBody';

export type App = Hono<{ Bindings: HttpBindings }>;
export type HttpContext = Context<{ Bindings: HttpBindings }>;

export const API_PREFIX = '/v1/';

export interface OpenCall {
  service: Service;
  /** The origin under which the caller reached the service, for the addresses that it is handed. */
  origin: string;
  query: Fields;
  body: Fields;
  param(name: string): string;
  http: HttpContext;
}

export interface Call extends OpenCall {
  uid: string;
  login: Login;
  /** The caller's current space, as they claim it; empty without one. */
  spaceId: string;
}

/** Returns the reply's JSON, a whole `Response`, or nothing for a plain success. Fails by throwing a `Refusal`. */
type Handler<C> = (call: C) => unknown;
type Routes<C> = Record<'get' | 'post' | 'put' | 'delete', (path: string, handler: Handler<C>) => void>;

/** What an area adds its routes to. Paths are relative to "/v1/" and need a valid token, unless added to `open`. */
export interface Api extends Routes<Call> {
  open: Routes<OpenCall>;
  /** Open routes from the root of the origin, outside "/v1/". */
  site: Routes<OpenCall>;
}

export type Area = (api: Api) => void;

export function createApi(app: App, service: Service): Api {
  function routes<C>(prefix: string, identify: (http: HttpContext) => C): Routes<OpenCall & C> {
    const add = (method: string) => (path: string, handler: Handler<OpenCall & C>) => {
      app.on(method, prefix + path, async (http) => {
        const body = new Fields(await readJson(http));
        const result = await handler({
          ...identify(http),
          service,
          http,
          body,
          origin: new URL(http.req.url).origin,
          query: new Fields(http.req.query()),
          param: (name) => http.req.param(name) ?? '',
        });
        // What is answered as done is on disk. The few changes that reading makes can wait.
        if (method === 'GET') service.store.saveSoon();
        else service.store.save();
        return result instanceof Response ? result : http.json(result ?? { status: 200 });
      });
    };
    return { get: add('GET'), post: add('POST'), put: add('PUT'), delete: add('DELETE') };
  }

  return {
    ...routes(API_PREFIX, (http) => identifyCaller(service, http)),
    open: routes(API_PREFIX, () => ({})),
    site: routes('/', () => ({})),
  };
}

function identifyCaller(service: Service, http: HttpContext) {
  const token = http.req.header('token');
  if (!token) throw new Refusal(401, 'err.shared.auth.token_missing', '请先登录', 'Please log in.');
  const login = findLogin(service, token);
  if (!login)
    throw new Refusal(401, 'err.shared.auth.token_invalid', '登录已失效，请重新登录', 'Your login has ended.');
  return { login, uid: login.uid, spaceId: http.req.header('x-space-id') ?? '' };
}

function languageOf(http: HttpContext): Language {
  return /^\s*zh/i.test(http.req.header('accept-language') ?? '') ? 'zh-CN' : 'en-US';
}

export function refusalResponse(http: HttpContext, refusal: Refusal): Response {
  return Response.json(refusal.toBody(languageOf(http)), { status: refusal.status });
}
