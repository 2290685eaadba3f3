import { open, readFile, stat } from 'node:fs/promises';
import { extname, join, sep } from 'node:path';

export interface Served {
  status: number;
  headers: Record<string, string>;
  body?: Buffer;
}

export interface PageFiles {
  /** The folder of the page's build. */
  directory: string;
  /** The page's own content security policy for one of its documents. It holds beside the platform's. */
  policyOf?(document: string, path: string): Promise<string>;
}

/** Without `allow-popups`: neither the page nor a frame inside it can open a window. */
const DOCUMENT_SANDBOX =
  'sandbox allow-scripts allow-same-origin allow-forms allow-modals allow-downloads allow-pointer-lock';
/** Of a document whose page doesn't tell what may frame it. */
const DEFAULT_POLICY = "frame-ancestors 'self'";

const MAX_SLICE_BYTES = 1024 * 1024;

const CONTENT_TYPES: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.gif': 'image/gif',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpeg': 'image/jpeg',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.mjs': 'text/javascript; charset=utf-8',
  '.mp3': 'audio/mpeg',
  '.mp4': 'video/mp4',
  '.ogg': 'audio/ogg',
  '.pdf': 'application/pdf',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ttf': 'font/ttf',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.wav': 'audio/wav',
  '.webm': 'video/webm',
  '.webp': 'image/webp',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
};

export const NOT_FOUND: Served = { status: 404, headers: {} };

export function serveBytes(name: string, body: Buffer, ownPolicy?: string): Served {
  const extension = extname(name).toLowerCase();
  const headers: Record<string, string> = {
    'content-type': CONTENT_TYPES[extension] ?? 'application/octet-stream',
    'x-content-type-options': 'nosniff',
    'accept-ranges': 'bytes',
  };
  if (extension === '.html') headers['content-security-policy'] = `${DOCUMENT_SANDBOX}, ${ownPolicy ?? DEFAULT_POLICY}`;
  return { status: 200, headers, body };
}

/** Answers a request for one of the page's own files, and for nothing outside their folder. */
export async function servePageFile(
  { directory, policyOf }: PageFiles,
  address: string,
  range?: string,
): Promise<Served> {
  try {
    const { pathname } = new URL(address);
    const file = join(directory, pathname === '/' ? 'index.html' : decodeURIComponent(pathname));
    if (!file.startsWith(join(directory, sep))) return NOT_FOUND;
    // A document comes whole, and never without its policy.
    if (extname(file).toLowerCase() === '.html') {
      const body = await readFile(file);
      return serveBytes(file, body, await policyOf?.(body.toString(), pathname));
    }
    const [, first, last] = /^bytes=(\d+)-(\d*)$/.exec(range ?? '') ?? [];
    if (first) return await serveSlice(file, Number(first), last ? Number(last) : Number.POSITIVE_INFINITY);
    return serveBytes(file, await readFile(file));
  } catch {
    return NOT_FOUND;
  }
}

/** Media is played in slices, since an answer crosses the pipe in one piece. */
async function serveSlice(file: string, first: number, last: number): Promise<Served> {
  const { size } = await stat(file);
  const length = Math.min(last - first + 1, size - first, MAX_SLICE_BYTES);
  if (length <= 0) return { status: 416, headers: { 'content-range': `bytes */${size}` } };
  const handle = await open(file);
  const { buffer } = await handle.read(Buffer.alloc(length), 0, length, first).finally(() => handle.close());
  const { headers } = serveBytes(file, buffer);
  return {
    status: 206,
    headers: { ...headers, 'content-range': `bytes ${first}-${first + length - 1}/${size}` },
    body: buffer,
  };
}
