import { extractErrorMsg } from '@/framework/rest/normalizeApiError';
import { isJsonObject } from '@/imClient/frames';

const UNCERTAIN_CODES = ['draft_send_result_unknown', 'submission_result_unknown', 'ECONNABORTED', 'ERR_NETWORK'];

/**
 * The text that the mail screens show for a failure. Of a failure within the service the REST client can only say that
 * it doesn't know it, and other errors have no text for users at all.
 */
export function getErrorMessage(error: unknown, fallback: string): string {
  const hasReason = (statusOf(error) ?? 0) < 500;
  return (hasReason && extractErrorMsg(error)) || fallback;
}

/** Whether the draft may have gone out although its sending failed. */
export function isAmbiguousDraftSendFailure(error: unknown): boolean {
  if (isJsonObject(error) && UNCERTAIN_CODES.includes(String(error.code))) return true;
  const status = statusOf(error);
  return status === undefined || status === 408 || status >= 500;
}

export const DRAFT_CONFLICT = 409;

/** Whether another window or the agent has changed or sent the draft meanwhile. */
export function isDraftConflict(error: unknown): boolean {
  return statusOf(error) === DRAFT_CONFLICT;
}

function statusOf(error: unknown): number | undefined {
  const status = isJsonObject(error) ? error.status : undefined;
  return typeof status === 'number' && Number.isFinite(status) ? status : undefined;
}
