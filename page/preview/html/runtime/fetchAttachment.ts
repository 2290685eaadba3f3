/*
 * Gets the bytes of an HTML attachment, or a signed link to them, under one session. A fetch
 * checks the session, the declared size and the address, then reads either the address itself or a
 * link that it asks of the service by the file's stored path. Both ways end in the same bounded
 * read, which sends no cookies and gives its failures a code. The session is checked again after
 * the waits, so a result that comes after its end is dropped.
 */
import { APIClient } from '@/framework/rest/apiClient';
import { ApiFailure } from '@/framework/rest/normalizeApiError';
import { type Bytes, readBounded, TooLargeError } from '@/framework/rest/readBounded';
import { FILE_SIZE_THRESHOLD, isFileTooLarge } from '../../sizeRules';
import {
  type Attachment,
  assertHttpUrl,
  extractChatFilePath,
  HtmlAttachmentError,
  hasCode,
  isOwnOrigin,
  sanitizeAttachmentFileName,
} from './attachment';
import type { HtmlAttachmentSession } from './session';
import { assertAttachmentSession } from './sessionGuard';

/** Without a further byte. */
const HTML_ATTACHMENT_FETCH_TIMEOUT_MS = 30_000;

/**
 * Not anchored at the start, so a path such as "/v1/file/preview/chat/a.html" counts too.
 */
const STORED_IN_CHAT = /\/file\/(?:preview\/)?chat\//;

/** A file of the own service comes by a signed link. Any other is fetched as it is, and by such a link when that fails. */
export async function fetchHtmlAttachment(
  attachment: Attachment,
  session: HtmlAttachmentSession | undefined,
  signal: AbortSignal,
): Promise<Bytes> {
  assertAttachmentSession(session);
  // The declared size only spares a request. The bounded read still holds the limit when that size
  // is wrong.
  if (isFileTooLarge(attachment.size)) throw new HtmlAttachmentError('tooLarge');
  const url = new URL(assertHttpUrl(attachment.url));
  if (!session) return fetchAttachmentBytes(url.href, signal);

  const fetchSigned = async () =>
    fetchAttachmentBytes(await requestSignedDownloadUrl(attachment, session, signal), signal);
  const fetchDirectly = () =>
    fetchAttachmentBytes(url.href, signal).catch((error: unknown) => {
      // A link would help neither an aborted step nor a file over the limit. Any other failure
      // gets this second try.
      if (signal.aborted || hasCode(error, 'tooLarge')) throw error;
      return fetchSigned();
    });
  const isStored = isOwnOrigin(url, session.apiURL) && STORED_IN_CHAT.test(url.pathname);
  const bytes = await (isStored ? fetchSigned() : fetchDirectly());
  assertAttachmentSession(session);
  return bytes;
}

async function fetchAttachmentBytes(address: string, signal: AbortSignal): Promise<Bytes> {
  try {
    return await readBounded(assertHttpUrl(address), FILE_SIZE_THRESHOLD.CONTENT, {
      credentials: 'omit',
      patience: HTML_ATTACHMENT_FETCH_TIMEOUT_MS,
      signal,
    });
  } catch (error) {
    // An abort leaves with the signal's own reason, so it isn't mistaken for a failed load and
    // `fetchDirectly` makes no second try.
    signal.throwIfAborted();
    throw new HtmlAttachmentError(error instanceof TooLargeError ? 'tooLarge' : 'loadFailed');
  }
}

export async function requestSignedDownloadUrl(
  attachment: Attachment,
  session: HtmlAttachmentSession,
  signal: AbortSignal,
): Promise<string> {
  assertAttachmentSession(session);
  try {
    const path = extractChatFilePath(attachment, session.apiURL);
    return await getDownloadLink(path, sanitizeAttachmentFileName(attachment.name), session.spaceId, signal);
  } catch (error) {
    // With this code `downloadHtmlAttachment` gives up at once. Most other failures of a fetch
    // make it ask for a link once more.
    throw error instanceof ApiFailure && error.status === 401 ? new HtmlAttachmentError('downloadFailed') : error;
  } finally {
    // The end of the session outranks both the link and the failure.
    assertAttachmentSession(session);
  }
}

/** Unlike `getPresignedDownloadUrl` it fails aloud. A refusal never signs the user out. */
async function getDownloadLink(path: string, filename: string, spaceId: string, signal: AbortSignal): Promise<string> {
  const reply = await APIClient.shared.get<{ url?: unknown } | undefined>('file/download/url', {
    param: { path, filename, disposition: 'attachment' },
    headers: { 'X-Space-Id': spaceId },
    suppressAuthExpiredLogout: true,
    signal,
  });
  const url = reply?.url;
  // Tested before `assertHttpUrl`, which would resolve a relative answer against the page's own
  // address instead of refusing it.
  if (typeof url !== 'string' || !/^https?:\/\//.test(url)) throw new HtmlAttachmentError('downloadFailed');
  return assertHttpUrl(url);
}
