import { Hono } from 'hono';
import { getPath } from 'hono/utils/url';
import { AREAS } from '../areas/areas';
import type { Control } from '../control/Control';
import { internalFailure, notFound, Refusal } from '../domain/Refusal';
import { OUTSIDE_SERVICES } from '../outsideServices';
import type { Service } from '../service';
import { API_PREFIX, type Area, createApi, refusalResponse } from './api';
import type { App, HttpContext } from './context';
import { allowCrossOrigin } from './crossOrigin';
import { servePage } from './servePage';

/** "/api/v1/" is the same interface as "/v1/", and clients join base and path with one slash or two. */
function routingPath(request: Request, aliases: Map<string, string>): string {
  const path = getPath(request).replace(/^(\/api)?\/v1\/+/, API_PREFIX);
  for (const [otherRoot, root] of aliases) if (path.startsWith(otherRoot)) return path.replace(otherRoot, root);
  return path;
}

/** All behind a webhook's id, since it holds the token. */
const WEBHOOK_SECRET = /(?<=^\/v1\/(?:incoming-)?webhooks\/[^/]*\/).+/s;

/** For the log. The path is decoded by now, and a line break in it would forge a line. */
function nameOfCall({ req }: HttpContext): string {
  return `${req.method} ${req.path.replace(WEBHOOK_SECRET, '…').replace(/\p{Cc}/gu, encodeURIComponent)}`;
}

interface AppOptions {
  pageFolder?: string;
  control?: Control;
  /** Routes beyond the built-in ones. */
  areas?: Area[];
}

export function createApp(service: Service, options: AppOptions): App {
  const aliases = new Map<string, string>();
  const app: App = new Hono({ getPath: (request) => routingPath(request, aliases) });
  const api = createApi(app, service, aliases);

  app.use(allowCrossOrigin);
  options.control?.install(app, api);
  for (const area of [...AREAS, ...(options.areas ?? [])]) area(api);
  for (const { routes } of OUTSIDE_SERVICES) routes?.(api);

  const reported = new Set<string>();
  function refuseUnknown(http: HttpContext): never {
    const call = nameOfCall(http);
    if (!reported.has(call)) service.log(`Not built: ${call}`);
    reported.add(call);
    throw notFound('path');
  }
  for (const root of api.roots) app.all(`${root}*`, refuseUnknown);
  app.all('/__control/*', (http) => refusalResponse(http, notFound('path')));
  servePage(app, options.pageFolder);

  app.onError((error, http) => {
    if (error instanceof Refusal) return refusalResponse(http, error);
    // A client that hangs up in the middle of its request is no failure of the service.
    if (!http.env.incoming.socket?.destroyed) service.log(`${nameOfCall(http)} failed: ${error.stack}`);
    return refusalResponse(http, internalFailure());
  });
  return app;
}
