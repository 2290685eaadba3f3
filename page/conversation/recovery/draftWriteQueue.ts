import { SerialQueue } from './serialQueue';

const queues = new Map<string, SerialQueue>();

/** The writes of one conversation's draft run in the order asked, whichever view asks, or an older one could win. */
export const composeDraftWriteQueue = {
  enqueue<Result>(channelKey: string, write: () => Promise<Result>): Promise<Result> {
    const queue = queues.get(channelKey) ?? new SerialQueue();
    queues.set(channelKey, queue);
    return queue.enqueue(write).finally(() => {
      if (queue.pending === 0 && queues.get(channelKey) === queue) queues.delete(channelKey);
    });
  },
};
