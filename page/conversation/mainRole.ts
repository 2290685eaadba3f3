import { ZERuv } from '@/framework/app/ZERuv';
import type { Channel } from '@/imClient/records';

/**
 * Makes a view the page's open conversation, whose composer is asked before another one opens. Answers how to give
 * that up, which leaves alone whatever a newer view has put there since.
 */
export function takeMainRole(channel: Channel, canLeave: () => boolean): () => void {
  const app = ZERuv.shared;
  const id = Symbol('conversation view');
  app.openChannel = channel;
  app.pendingAttachmentGuard = canLeave;
  app.pendingAttachmentGuardId = id;
  return () => {
    if (app.pendingAttachmentGuardId !== id) return;
    app.pendingAttachmentGuard = app.pendingAttachmentGuardId = undefined;
    if (app.openChannel === channel) app.openChannel = undefined;
  };
}
