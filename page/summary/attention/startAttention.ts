import { subscribeBus } from '@/framework/app/bus';
import { lateCode } from '@/framework/late/lateCode';

const attention = lateCode(() => import('./SummaryAttention'));

/** Waits for the main window's first space, since nobody sees the number before. */
export function startSummaryAttentionPolling(): void {
  const stop = subscribeBus('space-ready', () => {
    stop();
    void attention.whenLoaded().then(({ SummaryAttention }) => new SummaryAttention().start());
  });
}
