/*
 * Holds the rules that the steps for HTML attachments share: which files count as HTML, which
 * addresses may be fetched, how the service names a stored file and what a saved one is called.
 * Failures travel as an error with a code, which callers test with `hasCode` and turn into a
 * translated message only for the view. Nothing here keeps state, but some answers depend on the
 * page's address and the build's settings.
 */
import { getZunoDesktopBridge, isDesktopPowered } from '@/framework/desktop/desktopBridge';
import { getExtension } from '@/framework/format/files';
import { isSafeUrl } from '@/framework/format/security';
import { t } from '@/framework/text/i18n';
import type { PreviewFile } from '@/messages/files/previewFile';

export type Attachment = Pick<
  PreviewFile,
  'url' | 'sourceUrl' | 'downloadUrl' | 'name' | 'extension' | 'size' | 'previewBaseUrl'
>;

type ErrorCode = 'loadFailed' | 'tooLarge' | 'downloadFailed' | 'expired' | 'popupBlocked';

export class HtmlAttachmentError extends Error {
  readonly code: ErrorCode;

  constructor(code: ErrorCode) {
    super(code);
    this.code = code;
  }
}

export function hasCode(error: unknown, ...codes: ErrorCode[]): boolean {
  return error instanceof HtmlAttachmentError && codes.includes(error.code);
}

/**
 * An error without a code, such as an `ApiFailure`, is told as a failed download.
 */
export function attachmentErrorMessage(error: unknown): string {
  return t(`base.htmlAttachment.${error instanceof HtmlAttachmentError ? error.code : 'downloadFailed'}`);
}

/**
 * `previewBaseUrl` is left out, so a change of it alone doesn't count as another attachment. A
 * missing field becomes null in the array, which keeps the others in their places.
 */
export function attachmentKey({ url, sourceUrl, downloadUrl, name, extension, size }: Attachment): string {
  return JSON.stringify([url, sourceUrl, downloadUrl, name, extension, size]);
}

export function isHtmlAttachment({ name, extension }: Attachment): boolean {
  return ['html', 'htm'].includes(getExtension(extension, name));
}

/** Whether an attachment takes the guarded way: only in a plain browser, and in a build that asks for it. */
export function isBrowserHtmlAttachment(attachment: Attachment): boolean {
  const isHosted = isDesktopPowered() || getZunoDesktopBridge() || Reflect.get(window, '__POWERED_EXTENSION__');
  const isOn = ['1', 'true'].includes(import.meta.env.BUILD_BROWSER_ATTACHMENTS);
  return isOn && !isHosted && isSafeUrl(location.href) && isHtmlAttachment(attachment);
}

/** The absolute address, which is of the web and carries no login. */
export function assertHttpUrl(address: string, base = location.href): string {
  // `URL.parse` gives null where `new URL` would throw, so a malformed address also ends as
  // `loadFailed`.
  const url = URL.parse(address, base);
  if (!url || !isSafeUrl(url.href) || url.username || url.password) throw new HtmlAttachmentError('loadFailed');
  return url.href;
}

export function sanitizeAttachmentFileName(name: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it removes
  const plain = name.replace(/[\u0000-\u001f\u007f/\\:*?"<>|]/g, '_');
  // The lookbehind lets a match begin only at the first of the trailing dots and spaces, so a long
  // run isn't tried again from each place. "..." becomes empty and so "file.html".
  return plain.replace(/(?<![. ])[. ]+$/, '').trim() || 'file.html';
}

export function isOwnOrigin(url: URL, apiURL: string): boolean {
  return url.origin === location.origin || url.origin === new URL(apiURL, location.href).origin;
}

/** How the service knows the stored file: by a path that begins with "chat/", else by its whole address. */
export function extractChatFilePath({ sourceUrl, downloadUrl, url }: Attachment, apiURL: string): string {
  const address = sourceUrl || downloadUrl || url;
  const stored = /^(?:\/?file\/preview\/)?(chat\/.*)/s.exec(address)?.[1];
  if (stored) return stored;

  const absolute = new URL(assertHttpUrl(address));
  const apiPath = new URL(apiURL, location.href).pathname.replace(/\/$/, '');
  // With an API path of "/v1/" the last slash is cut first, so the third prefix is
  // "/v1/file/preview/". A foreign origin gets no prefixes, and its address is kept whole below.
  const prefixes = isOwnOrigin(absolute, apiURL) ? ['/file/preview/', '/file/', `${apiPath}/file/preview/`] : [];
  const prefix = prefixes.find((start) => absolute.pathname.startsWith(`${start}chat/`));
  // The path of a URL is percent-encoded: "/file/chat/x%20y.html" gives "chat/x y.html".
  if (prefix) return decodeURIComponent(absolute.pathname.slice(prefix.length));
  if (absolute.pathname.includes('/chat/')) return absolute.href;
  throw new HtmlAttachmentError('downloadFailed');
}
