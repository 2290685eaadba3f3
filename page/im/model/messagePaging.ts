import type { PullMode } from '@/imClient/frames';

/** A stored message sorts by its sequence times this, which leaves room for unsent messages between two. */
export const OrderFactor = 10_000;

/** A request for one page of a channel's messages. */
export class SyncMessageOptions {
  startMessageSeq = 0;
  endMessageSeq = 0;
  limit = 30;
  pullMode?: PullMode;

  constructor(fields: Partial<SyncMessageOptions> = {}) {
    Object.assign(this, fields);
  }
}
