import { subscribeBus } from '@/framework/app/bus';
import { lateCode } from '@/framework/late/lateCode';

const attention = lateCode(() => import('./SummaryAttention'));

/** Waits for the first list of chats, which needs all that a start can give. */
export function startSummaryAttentionPolling(): void {
  const stop = subscribeBus('conversation-list-refreshed', () => {
    stop();
    void attention.whenLoaded().then(({ SummaryAttention }) => new SummaryAttention().start());
  });
}
