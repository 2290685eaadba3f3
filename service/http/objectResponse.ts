import { objects } from '../domain/objects';
import { notFound } from '../domain/Refusal';
import type { OpenCall } from './api';

/** The page trusts the scripts of its own origin, which uploads share. As plain text a browser runs none of them. */
const SCRIPT_TYPE = /(java|ecma|j|live)script/i;

/** The bytes of an object, or the range of them that the request asks for. */
export function objectResponse(
  { service, http }: OpenCall,
  key: string,
  extraHeaders: Record<string, string>,
): Response {
  const object = objects(service).get(key);
  if (!object) throw notFound('file');
  const etag = `"${object.hash}"`;
  const headers = new Headers({
    etag,
    'content-type': SCRIPT_TYPE.test(object.contentType) ? 'text/plain; charset=utf-8' : object.contentType,
    'accept-ranges': 'bytes',
    'x-content-type-options': 'nosniff',
    ...extraHeaders,
  });
  // Uploads share the page's origin, so no script in them may run. A sandbox would switch the PDF viewer off too.
  if (object.contentType !== 'application/pdf') headers.set('content-security-policy', 'sandbox');
  if (http.req.header('if-none-match') === etag) return new Response(null, { status: 304, headers });

  const range = parseRange(http.req.header('range'), object.size);
  if (range && range.first > range.last) {
    return new Response(null, { status: 416, headers: { 'content-range': `bytes */${object.size}` } });
  }
  const { first, last } = range ?? { first: 0, last: object.size - 1 };
  if (range) headers.set('content-range', `bytes ${first}-${last}/${object.size}`);
  const bytes = service.store.blobs.read(object.blobId, first, last - first + 1);
  headers.set('content-length', String(bytes.length));
  return new Response(bytes, { status: range ? 206 : 200, headers });
}

/** Nothing for a header that isn't one byte range: it is then ignored, as HTTP allows. */
function parseRange(header: string | undefined, size: number): { first: number; last: number } | undefined {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  if (from) return { first: Number(from), last: to ? Math.min(Number(to), size - 1) : size - 1 };
  return to ? { first: Math.max(0, size - Number(to)), last: size - 1 } : undefined;
}
