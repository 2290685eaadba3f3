import { PREVIEW_FRAME_PATH, PREVIEW_FRAME_POLICY } from './previewFrame';

const INLINE_SCRIPT = /<script>(.*?)<\/script>/gs;

/**
 * The content security policy that every host sends with a document of the page. Should markup of a stranger ever get
 * into the page, it can run no script. Pictures, media and connections stay open, since messages lead anywhere.
 */
export async function pagePolicy(document: string, path?: string): Promise<string> {
  if (path === PREVIEW_FRAME_PATH) return PREVIEW_FRAME_POLICY;
  const inline = await Promise.all([...document.matchAll(INLINE_SCRIPT)].map(([, code = '']) => hashSource(code)));
  return [
    ["script-src 'self'", ...inline].join(' '),
    // The voice decoder makes its worker from a text.
    "worker-src 'self' blob:",
    "object-src 'none'",
    "base-uri 'none'",
    "frame-ancestors 'none'",
  ].join('; ');
}

async function hashSource(code: string): Promise<string> {
  // A browser hashes the script as it has parsed it, with one kind of line break.
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(code.replace(/\r\n?/g, '\n')));
  return `'sha256-${btoa(String.fromCharCode(...new Uint8Array(digest)))}'`;
}
