import { extractErrorMsg } from '../rest/normalizeApiError';
import { type TextKey, t } from '../text/i18n';
import { type ToastHandle, toast } from './toast';

/** Shows the failure's own message, or else the given text. */
export function toastFailure(failure: unknown, fallback: TextKey = 'base.api.error.unknown'): ToastHandle {
  return toast.error(extractErrorMsg(failure) || t(fallback));
}

/** Answers whether the change went through, and tells the user when it didn't. */
export async function succeeds(change: Promise<unknown>, fallback?: TextKey): Promise<boolean> {
  try {
    await change;
    return true;
  } catch (failure) {
    toastFailure(failure, fallback);
    return false;
  }
}
