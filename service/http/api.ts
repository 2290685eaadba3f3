import { findLogin, type Login } from '../domain/logins';
import { type Language, Refusal } from '../domain/Refusal';
import type { Service } from '../service';
import type { App, HttpContext } from './context';
import { Fields } from './Fields';
import { limitBody, readJson } from './requestBody';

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
type AddRoute<C> = (path: string, handler: Handler<C>, options?: { maxBodyBytes?: number }) => void;
type Routes<C> = Record<'get' | 'post' | 'put' | 'patch' | 'delete', AddRoute<C>>;

type Refuse = (http: HttpContext, refusal: Refusal) => Response;

/** Paths are relative to the set's root and need a valid token, unless added to `open`. */
export interface RouteSet extends Routes<Call> {
  open: Routes<OpenCall>;
}

/** What an area adds its routes to: the set under "/v1/". */
export interface Api extends RouteSet {
  /** The set under another root, such as "/summary/api/v1/". `refuse` answers in the terms of that interface. */
  under(root: string, refuse?: Refuse): RouteSet;
  /** Takes requests below another root for requests below this one, also in faults and the request log. */
  alias(otherRoot: string, root: string): void;
  /** Those of all sets. Below them an unknown path is refused in JSON, and faults and the request log apply. */
  roots: ReadonlySet<string>;
  /** Open routes from the root of the origin, outside "/v1/". */
  site: Routes<OpenCall>;
}

export type Area = (api: Api) => void;

export function createApi(app: App, service: Service, aliases: Map<string, string>): Api {
  const roots = new Set<string>();

  function routes<C>(root: string, identify: (http: HttpContext) => C, refuse?: Refuse): Routes<OpenCall & C> {
    async function answer(http: HttpContext, handler: Handler<OpenCall & C>): Promise<Response> {
      const body = new Fields(await readJson(http));
      const result = await handler({
        ...identify(http),
        service,
        http,
        body,
        origin: new URL(http.req.url).origin,
        query: new Fields(http.req.query(), http.req.queries()),
        param: (name) => http.req.param(name) ?? '',
      });
      // What is answered as done is on disk. The few changes that reading makes can wait.
      if (['GET', 'HEAD'].includes(http.req.method)) service.store.saveSoon();
      else service.store.save();
      return result instanceof Response ? result : http.json(result ?? { status: 200 });
    }
    function add(method: string): AddRoute<OpenCall & C> {
      return (path, handler, options) => {
        const route = (http: HttpContext) =>
          answer(http, handler).catch((error) => {
            if (refuse && error instanceof Refusal) return refuse(http, error);
            throw error;
          });
        app.on(method, root + path, limitBody(route, options?.maxBodyBytes));
      };
    }
    return { get: add('GET'), post: add('POST'), put: add('PUT'), patch: add('PATCH'), delete: add('DELETE') };
  }

  function under(root: string, refuse?: Refuse): RouteSet {
    roots.add(root);
    return { ...routes(root, (http) => identifyCaller(service, http), refuse), open: routes(root, () => ({}), refuse) };
  }

  function alias(otherRoot: string, root: string): void {
    roots.add(otherRoot);
    aliases.set(otherRoot, root);
  }

  return { ...under(API_PREFIX), under, alias, roots, site: routes('/', () => ({})) };
}

function identifyCaller(service: Service, http: HttpContext) {
  const token = http.req.header('token');
  if (!token) throw new Refusal(401, 'err.shared.auth.token_missing', '请先登录', 'Please log in.');
  const login = findLogin(service, token);
  if (!login)
    throw new Refusal(401, 'err.shared.auth.token_invalid', '登录已失效，请重新登录', 'Your login has ended.');
  return { login, uid: login.uid, spaceId: http.req.header('x-space-id') ?? '' };
}

export function languageOf(http: HttpContext): Language {
  return /^\s*zh/i.test(http.req.header('accept-language') ?? '') ? 'zh-CN' : 'en-US';
}

export function refusalResponse(http: HttpContext, refusal: Refusal): Response {
  return Response.json(refusal.toBody(languageOf(http)), { status: refusal.status });
}
