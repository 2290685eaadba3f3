import { toast } from '@/framework/controls/toast';
import { extractErrorMsg } from '@/framework/rest/normalizeApiError';
import { t } from '@/framework/text/i18n';

export type WebhookFailure = `${'load' | 'create' | 'update' | 'regenerate' | 'delete' | 'test'}Failed`;

/** In the service's words where it has some. */
export function reportFailure(error: unknown, fallback: WebhookFailure): void {
  toast.error(extractErrorMsg(error) || t(`base.channelWebhook.error.${fallback}`));
}
