import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { captureCurrentImConversationSyncContext } from '@/im/model/syncContext';
import {
  getImChannelInfo,
  getImChannelInfoRevision,
  notifyImChannelInfoListeners,
  setImChannelInfoCache,
  trackChannelInfoFetchPromise,
} from '@/imClient/cache/channelInfo';
import { stripSpacePrefix } from '@/imClient/channelIds';
import type { ImClient } from '@/imClient/ImClient';
import type { Channel, ChannelInfo } from '@/imClient/records';

/** `insists`: also after a failure that would else be the answer for a while. */
type ChannelInfoFetcher = (channel: Channel, insists?: boolean) => Promise<ChannelInfo | undefined>;

interface Request {
  isCurrent(): boolean;
  promise: Promise<ChannelInfo | undefined>;
}

/**
 * Fetches channel information for an owner that may go away, one request for each channel at a time. An answer is
 * dropped, and the fetch resolves to nothing, once the gate has closed or somebody else has written the cache.
 */
export function createOwnedChannelInfoFetcher(im: ImClient, gate: () => boolean): ChannelInfoFetcher {
  const requests = new Map<string, Request>();

  return (channel, insists) => {
    const callback = im.config.provider.channelInfoCallback;
    const contextIsCurrent = captureCurrentImConversationSyncContext();
    const isCurrent = () =>
      gate() && contextIsCurrent() && currentImRuntime() === im && im.config.provider.channelInfoCallback === callback;
    if (!callback || !isCurrent()) return Promise.resolve(undefined);

    const key = channel.getChannelKey();
    const running = requests.get(key);
    if (running?.isCurrent()) return running.promise;

    const cached = getImChannelInfo(im, channel);
    const revision = getImChannelInfoRevision(im, channel);
    const isLatest = () => requests.get(key)?.promise === promise;
    const isValid = () =>
      isCurrent() &&
      isLatest() &&
      getImChannelInfo(im, channel) === cached &&
      getImChannelInfoRevision(im, channel) === revision;

    let written = false;
    const accept = (answer: ChannelInfo | undefined) => {
      if (!answer || !answersFor(answer.channel, channel) || !isValid()) return undefined;
      const info = { ...answer, channel };
      setImChannelInfoCache(im, info);
      written = true;
      notifyImChannelInfoListeners(im, info);
      return info;
    };

    const promise: Request['promise'] = new Promise<ChannelInfo | undefined>((resolve) =>
      resolve(callback(channel, insists)),
    )
      .then(accept, (error) => (isValid() ? Promise.reject(error) : undefined))
      .finally(() => isLatest() && requests.delete(key));
    requests.set(key, { isCurrent, promise });
    return trackChannelInfoFetchPromise(im.channelManager, channel, promise, () => written && isCurrent());
  };
}

/** The service answers an id with a space prefix under the bare id. */
function answersFor(answered: Channel, asked: Channel): boolean {
  const ids = [asked.channelID, stripSpacePrefix(asked.channelID)];
  return answered.channelType === asked.channelType && ids.includes(answered.channelID);
}
