// Why a summary could not become a document. The documents integration fails in its own ways, of which these are known.
import { type TextKey, t } from '@/framework/text/i18n';
import { isJsonObject } from '@/imClient/frames';
import { validateDocsDocumentLink } from './calls/documents';
import type { DocumentLink } from './records';

/**
 * Shared by three codes and by status 412, so the same trouble reads alike whether the service
 * names it or not.
 */
const STALE = 'summary.detail.convertErrStale';
const NOT_ALLOWED = 'summary.detail.convertErrPermission';

/**
 * The key type admits undefined so that a failure without a code can be looked up directly. No
 * entry has that key, so the lookup gives undefined and the status decides.
 */
const ERROR_CODE_MESSAGE_KEYS = new Map<string | undefined, TextKey>([
  ['create_unconfirmed', 'summary.detail.convertErrCreateUnconfirmed'],
  ['schema_incompatible', 'summary.detail.convertErrSchema'],
  ['import_failed', 'summary.detail.convertErrParse'],
  ['doc_too_large', 'summary.detail.convertErrTooLarge'],
  ['attachment_not_found', 'summary.detail.convertErrAttachment'],
  ['base_version_stale', STALE],
  ['anchor_not_found', STALE],
  ['anchor_mismatch', STALE],
  ['epoch_changed', NOT_ALLOWED],
  ['forbidden', NOT_ALLOWED],
  ['empty_upload', 'summary.detail.convertErrEmpty'],
  ['invalid_utf8', 'summary.detail.convertErrEncoding'],
  ['unsupported_doc_type', 'summary.detail.convertErrDocType'],
]);

/**
 * Consulted after the codes. A status that is missing here, such as 500, leaves the choice to the
 * general text in `convertDocErrorMessage`.
 */
const HTTP_STATUS_MESSAGE_KEYS = new Map<number | undefined, TextKey>([
  [403, NOT_ALLOWED],
  [404, 'summary.detail.convertErrNotFound'],
  [409, NOT_ALLOWED],
  [412, STALE],
  [413, 'summary.detail.convertErrTooLarge'],
  [422, 'summary.detail.convertErrParse'],
  [429, 'summary.detail.convertErrBusy'],
]);

export function convertDocErrorMessage(failure: unknown): string {
  return t(resolveConvertDocErrorKey(failure) ?? 'summary.detail.convertFailed');
}

/** The document that was made although the conversion failed. */
export function convertDocErrorDocument(failure: unknown, origin: string): DocumentLink | undefined {
  // Anything but an object gives undefined here, and the link check then decides what becomes of
  // it.
  const document = isJsonObject(failure) ? failure.document : undefined;
  return validateDocsDocumentLink(document, origin, { allowRelative: true });
}

/** The service's own code says more than the status. */
export function resolveConvertDocErrorKey(failure: unknown): TextKey | undefined {
  // With code "doc_too_large" and status 403 the text is about the size, not about permission.
  // With an unknown code and status 413 the second map gives that same text.
  return (
    ERROR_CODE_MESSAGE_KEYS.get(extractConvertDocErrorCode(failure)) ??
    HTTP_STATUS_MESSAGE_KEYS.get(extractHttpStatus(failure))
  );
}

function extractConvertDocErrorCode(failure: unknown): string | undefined {
  const { data } = responseOf(failure);
  // A code of blanks alone is trimmed to the empty text, which the next line turns into undefined.
  const code = isJsonObject(data) && typeof data.error === 'string' ? data.error.trim() : '';
  return code || undefined;
}

function extractHttpStatus(failure: unknown): number | undefined {
  const own = isJsonObject(failure) ? failure.status : undefined;
  // The response's status goes before the failure's own. A status written as text, such as "404",
  // is passed over.
  return [responseOf(failure).status, own].find((status) => typeof status === 'number');
}

function responseOf(failure: unknown): Record<string, unknown> {
  // The empty object lets both callers read a field without checking for a missing response.
  return isJsonObject(failure) && isJsonObject(failure.response) ? failure.response : {};
}
