import { toastFailure } from '@/framework/controls/toastFailure';

export type WebhookFailure = `${'load' | 'update' | 'regenerate' | 'delete' | 'test'}Failed`;

/** In the service's words where it has some. */
export function reportFailure(error: unknown, fallback: WebhookFailure): void {
  toastFailure(error, `base.channelWebhook.error.${fallback}`);
}
