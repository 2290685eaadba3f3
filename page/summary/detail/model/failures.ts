import { toast } from '@/framework/controls/toast';
import { type TextKey, t } from '@/framework/text/i18n';
import { SummaryFailure } from '../../service/httpClient';

/** The service's own words, if there are any. */
export function failureText(failure: unknown, fallback: TextKey): string {
  return (failure instanceof SummaryFailure && failure.message) || t(fallback);
}

export function toastSummaryFailure(failure: unknown, fallback: TextKey): void {
  toast.error(failureText(failure, fallback));
}
