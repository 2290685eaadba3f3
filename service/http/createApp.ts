import { Hono } from 'hono';
import { getPath } from 'hono/utils/url';
import { AREAS } from '../areas/areas';
import type { Control } from '../control/Control';
import { internalFailure, notFound, Refusal } from '../domain/Refusal';
import type { Service } from '../service';
import { API_PREFIX, type App, createApi, type HttpContext, refusalResponse } from './api';
import { allowCrossOrigin } from './crossOrigin';
import { servePage } from './servePage';

/** "/api/v1/" is the same interface as "/v1/", and clients join base and path with one slash or two. */
function routingPath(request: Request): string {
  return getPath(request).replace(/^(\/api)?\/v1\/+/, API_PREFIX);
}

/** For the log. The path is decoded by now, and a line break in it would forge a line. */
function nameOfCall({ req }: HttpContext): string {
  return `${req.method} ${req.path.replace(/\p{Cc}/gu, encodeURIComponent)}`;
}

export function createApp(service: Service, options: { pageFolder?: string; control?: Control }): App {
  const app: App = new Hono({ getPath: routingPath });
  const api = createApi(app, service);

  app.use(allowCrossOrigin);
  options.control?.install(app, api);
  for (const area of AREAS) area(api);

  const reported = new Set<string>();
  app.all(`${API_PREFIX}*`, (http) => {
    const call = nameOfCall(http);
    if (!reported.has(call)) service.log(`Not built: ${call}`);
    reported.add(call);
    throw notFound('path');
  });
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
