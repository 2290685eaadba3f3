import { ZERuv } from '@/framework/app/ZERuv';
import type { Channel } from '@/imClient/records';

let latest: symbol | undefined;

/**
 * Makes a view the page's open conversation. Answers how to give that up, which leaves alone whatever a newer view has
 * put there since.
 */
export function takeMainRole(channel: Channel): () => void {
  const app = ZERuv.shared;
  const own = Symbol('conversation view');
  latest = own;
  app.openChannel = channel;
  return () => {
    // Whoever has asked for it again has left a record of their own there.
    if (latest !== own || !app.openChannel?.isEqual(channel)) return;
    app.openChannel = undefined;
    // The list marks the open conversation, and doesn't show its draft.
    app.notifyListener();
  };
}
