/*
 * Serves the built page from a folder, along with the invite redirect and a notice for "/admin/".
 * A request is first looked up as a file; failing that, a path that looks like one of the page's
 * routes gets "/index.html". Etags spare unchanged files a second transfer, and gzipped bytes stay
 * in memory until their file changes. The last handler matches every GET path, so `servePage` must
 * be called after all other routes are added.
 */
import { readFile, stat } from 'node:fs/promises';
import { extname, join, resolve, sep } from 'node:path';
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
import { pagePolicy } from '@shared/pagePolicy';
import { getMimeType } from 'hono/utils/mime';
import type { App, HttpContext } from './context';
import { plainPage } from './plainPage';

const compress = promisify(gzip);

const COMPRESSIBLE = /^text\/|javascript|json|svg|wasm/;
/** The build names everything in this folder after its content. */
const HASHED_ASSETS = '/assets/';

/**
 * A year suits hashed assets, since changed content gets a new name. With `no-cache` the document
 * may be stored, but is checked by its etag before each use.
 */
function cachingOf(path: string): string {
  if (path.startsWith(HASHED_ASSETS)) return 'public, max-age=31536000, immutable';
  // A browser never asks for one file twice at once, so the frames of a dozen pictures would wait for each other.
  return path === '/index.html' ? 'no-cache' : 'max-age=60';
}

/** Serves the built page. Every path that names no file is one of the page's own routes and gets its document. */
export function servePage(app: App, pageFolder: string | undefined): void {
  // The parameter arrives decoded. Encoded again, a "&" in the code cannot start another query
  // field.
  app.get('/join/:code', (http) => http.redirect(`/?invite=${encodeURIComponent(http.req.param('code'))}`));
  const administration = ['Organization management', 'It is not part of this service.', 'Back to the chat'] as const;
  app.all('/admin/*', (http) => http.html(plainPage(...administration), 404));
  if (pageFolder === undefined) return;

  const root = resolve(pageFolder);
  // Holds promises, so requests that arrive during a compression share its result. Each file has
  // one entry, replaced when its etag changes.
  const compressed = new Map<string, { etag: string; bytes: Promise<Buffer<ArrayBuffer>> }>();

  async function fileResponse(http: HttpContext, path: string): Promise<Response | undefined> {
    const file = join(root, path);
    // `join` has resolved any ".." by now. The separator matters: without it, a sibling folder
    // such as "page-old" would pass for "page".
    const stats = file.startsWith(root + sep) ? await stat(file).catch(() => undefined) : undefined;
    if (!stats?.isFile()) return undefined;

    // Weak, because the plain and the gzipped bytes share it.
    const etag = `W/"${stats.size}-${stats.mtimeMs}"`;
    const type = getMimeType(file) ?? 'application/octet-stream';
    const headers: Record<string, string> = { etag, 'content-type': type, 'cache-control': cachingOf(path) };
    if (extname(file) === '.html') {
      headers['content-security-policy'] = await pagePolicy(await readFile(file, 'utf8'), path);
    }
    if (http.req.header('if-none-match') === etag) return http.body(null, 304, headers);
    if (!COMPRESSIBLE.test(type) || !http.req.header('accept-encoding')?.includes('gzip')) {
      return http.body(await readFile(file), 200, headers);
    }

    let entry = compressed.get(file);
    if (entry?.etag !== etag) {
      entry = { etag, bytes: readFile(file).then(compress) };
      compressed.set(file, entry);
    }
    return http.body(await entry.bytes, 200, { ...headers, 'content-encoding': 'gzip' });
  }

  app.get('*', async (http) => {
    const { path } = http.req;
    // A missing script has an extension and gets a 404, not HTML. Browsers ask for `text/html`
    // when they open a page, so a route with a dot in it still works.
    const isRoute = !extname(path) || http.req.header('accept')?.includes('text/html');
    // "/" names the folder itself, which is no file, so it too ends at the document.
    const response =
      (await fileResponse(http, path)) ?? (isRoute ? await fileResponse(http, '/index.html') : undefined);
    return response ?? http.text('Not found', 404);
  });
}
