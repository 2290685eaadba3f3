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
    if (latest === own && app.openChannel === channel) app.openChannel = undefined;
  };
}
