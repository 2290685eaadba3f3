// Requests that carry the user's language, but add neither token nor space, and that never end the login.
import { parseForeignJson } from '@/imClient/foreignJson';
import { buildAcceptLanguage } from './acceptLanguage';
import { fetchWithinOrigin } from './fetchWithinOrigin';
import { isPage } from './http';
import { normalizeApiError } from './normalizeApiError';

/** A reply whose status is no success. Without a reply the platform's own error comes through. */
export class ApiFetchError extends Error {
  override readonly name = 'ApiFetchError';
  readonly code: string | undefined;
  readonly httpStatus: number | undefined;
  readonly backendMessage: string | undefined;
  readonly details: Record<string, unknown> | undefined;
  readonly raw: unknown;
  readonly response: Response;
  readonly data: unknown;

  constructor(response: Response, data: unknown) {
    // `this` can't be touched before `super` has returned, so the record is built first and its
    // message handed up. No `raw` goes in, so `raw` ends up being `data` itself.
    const normalized = normalizeApiError({ data, httpStatus: response.status });
    super(normalized.message);
    this.code = normalized.code;
    this.httpStatus = normalized.httpStatus;
    this.backendMessage = normalized.backendMessage;
    this.details = normalized.details;
    this.raw = normalized.raw;
    this.response = response;
    this.data = data;
  }
}

export async function apiFetch(address: string | URL, init: RequestInit = {}): Promise<Response> {
  const headers = new Headers(init.headers);
  if (!headers.has('Accept-Language')) headers.set('Accept-Language', buildAcceptLanguage());
  // A caller may still put a `token` header into `init`. Plain `fetch` would carry it to wherever
  // a redirect leads, so such a request goes out through `fetchWithinOrigin`.
  const send = headers.has('token') ? fetchWithinOrigin : fetch;
  const response = await send(String(address), { ...init, headers });
  // Reading the error body uses it up: whoever catches the error must take `data`, since the body
  // of `response` can't be read again.
  if (!response.ok) throw new ApiFetchError(response, await readErrorBody(response));
  return response;
}

/** The parsed body, or nothing for status 204. */
export async function apiFetchJson<Result = unknown>(address: string | URL, init?: RequestInit): Promise<Result> {
  const response = await apiFetch(address, init);
  return (response.status === 204 ? undefined : parseForeignJson(await response.text())) as Result;
}

async function readErrorBody(response: Response): Promise<unknown> {
  const { status } = response;
  // A body that breaks off counts as empty, so the caller still learns the status instead of a
  // read error.
  const text = await response.text().catch(() => '');
  if (isPage(text)) return { status };
  try {
    return parseForeignJson(text);
  } catch {
    // Plain text takes the place of `msg`: status 400 with `Too long` shows `Too long`, while
    // status 500 shows the general text.
    return text ? { msg: text, status } : { status };
  }
}
