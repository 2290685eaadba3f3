/*
 * Registers a panel under 'webhooks' that passes its scope as props to a component imported
 * dynamically.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { lateView } from '@/framework/late/lateView';

const ChannelWebhookPanel = lateView(() => import('./ChannelWebhookPanel').then((code) => code.ChannelWebhookPanel));

export function registerWebhooks(): void {
  ZERuv.endpoints.registerChannelWebhookPanel('webhooks', (scope) => <ChannelWebhookPanel {...scope} />);
}
