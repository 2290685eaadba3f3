import { matchedRoutes } from 'hono/route';
import { invalid, Refusal } from '../domain/Refusal';
import { nestsWithin } from '../im/protocol';
import type { HttpContext } from './context';

const USUAL_MAX_JSON_BYTES = 4 * 1024 * 1024;
/** JSON of any depth can be parsed but not written again: once in a table, it would fail every save. */
const MAX_JSON_DEPTH = 200;

/** A body can be read once, but the request log wants it as well as the route. */
const bodies = new WeakMap<HttpContext, Promise<unknown>>();

const bodyLimits = new WeakMap<object, number>();

/** Gives a route's handler the size from which JSON bodies are refused, whoever reads them first. */
export function limitBody<Route extends object>(route: Route, maxBytes = USUAL_MAX_JSON_BYTES): Route {
  bodyLimits.set(route, maxBytes);
  return route;
}

function bodyLimitOf(http: HttpContext): number {
  return matchedRoutes(http).flatMap(({ handler }) => bodyLimits.get(handler) ?? [])[0] ?? USUAL_MAX_JSON_BYTES;
}

/** The body, unless it is a form or the bytes of an upload, which their routes read themselves. */
export function readJson(http: HttpContext): Promise<unknown> {
  const body = bodies.get(http) ?? parseBody(http);
  bodies.set(http, body);
  return body;
}

async function parseBody(http: HttpContext): Promise<unknown> {
  const type = http.req.header('content-type') ?? '';
  const isUpload = http.req.query('signature') !== undefined || type.startsWith('multipart/');
  if (isUpload || ['GET', 'HEAD'].includes(http.req.method)) return undefined;

  const text = new TextDecoder().decode(await readBytes(http, bodyLimitOf(http)));
  const body = text ? parseText(text, type) : undefined;
  if (!nestsWithin(body, MAX_JSON_DEPTH)) throw invalid('body');
  return body;
}

/** JSON first, because command-line clients call every body a form. */
function parseText(text: string, type: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    if (type.includes('x-www-form-urlencoded')) return Object.fromEntries(new URLSearchParams(text));
    throw invalid('body');
  }
}

/** Counts as it reads, since a body need not state its length. */
export async function readBytes(http: HttpContext, maxBytes: number): Promise<Buffer<ArrayBuffer>> {
  if (Number(http.req.header('content-length')) > maxBytes) throw tooLarge(maxBytes);
  const chunks: Buffer[] = [];
  let size = 0;
  // The connection has to outlive a refusal, or the caller would never get it.
  for await (const chunk of http.env.incoming.iterator({ destroyOnReturn: false })) {
    size += chunk.length;
    if (size > maxBytes) throw tooLarge(maxBytes);
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}

/** A multipart form. One that cannot be read is empty. */
export async function readForm(http: HttpContext, maxBytes: number): Promise<FormData> {
  const headers = { 'content-type': http.req.header('content-type') ?? '' };
  return new Response(await readBytes(http, maxBytes), { headers }).formData().catch(() => new FormData());
}

export function tooLarge(maxBytes: number): Refusal {
  return new Refusal(413, 'err.shared.too_large', '内容过大', 'This is too large.').withDetails({
    max_bytes: maxBytes,
  });
}
