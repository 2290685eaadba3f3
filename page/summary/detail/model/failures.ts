import { type TextKey, t } from '@/framework/text/i18n';
import { SummaryFailure } from '../../service/httpClient';

/** The service's own words, if there are any. */
export function failureText(failure: unknown, fallback: TextKey): string {
  return (failure instanceof SummaryFailure && failure.message) || t(fallback);
}

/** The service has understood, and says no. */
export function isRefusal(failure: unknown): boolean {
  const { status = 0 } = failure instanceof SummaryFailure ? failure : {};
  return status >= 400 && status < 500;
}

/** The task was deleted, or isn't the user's to see any more. */
export function isGone(failure: unknown): boolean {
  return failure instanceof SummaryFailure && (failure.status === 403 || failure.status === 404);
}
