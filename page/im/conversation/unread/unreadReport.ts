import type { HttpRequest } from '@/framework/rest/http';
import { PullMode } from '@/imClient/frames';
import type { ImClient } from '@/imClient/ImClient';
import { type Channel, lastSeqOf } from '@/imClient/records';
import { SyncMessageOptions } from '../../model/messagePaging';
import { spaceIdOfMessage } from '../../model/spaceRules';
import { insist } from '../../services/insist';
import type { ConversationHost } from '../conversationHost';

interface Report {
  spaceId: string;
  unread: number;
  /** The newest message that the count knows of. */
  upToSeq: number;
  isSignedIn(): boolean;
  /** Nobody sees any more what arrives. */
  isLeft?(): boolean;
}

type Host = Pick<ConversationHost, 'channel' | 'env'>;

interface Reported {
  readonly channel: Channel;
  readonly env: { readonly im: ImClient };
}

const MOST_NEWER = 1000;

/** By space and channel, for those that are under way. */
const underWay = new WeakMap<ImClient, Map<string, AbortController>>();

const keyOf = ({ channel }: Reported, spaceId: string) => `${spaceId}/${channel.getChannelKey()}`;

/**
 * Stores an unread count on the service, with several attempts if it must be: were it lost, what the user has read would
 * be unread again. The service counts back from its newest message, so a later attempt adds what has come since. For the
 * same reason it takes for read what it has stored right before the request: then it is told once more.
 */
export function reportUnread(host: Host, report: Report, options?: Pick<HttpRequest, 'keepalive'>): void {
  const { channel, env } = host;
  const { spaceId, unread, upToSeq, isSignedIn, isLeft = () => false } = report;
  withdrawReport(host, spaceId);
  const reports = underWay.get(env.im) ?? new Map<string, AbortController>();
  underWay.set(env.im, reports);
  const attempts = new AbortController();
  reports.set(keyOf(host, spaceId), attempts);

  let countedUpTo = upToSeq;
  async function countNewer(): Promise<number> {
    const request = { startMessageSeq: upToSeq + 1, pullMode: PullMode.up, limit: MOST_NEWER };
    const newer = await env.conversationProvider.syncMessages(channel, new SyncMessageOptions(request));
    countedUpTo = newer.at(-1)?.messageSeq ?? upToSeq;
    return newer.filter(
      (message) =>
        message.header.reddot &&
        !message.send &&
        !message.isDeleted &&
        ['', spaceId].includes(spaceId && spaceIdOfMessage(message)),
    ).length;
  }

  let isFirst = true;
  const send = async () => {
    const count = isFirst ? unread : unread + (await countNewer());
    isFirst = false;
    if (!attempts.signal.aborted && isSignedIn()) {
      await env.conversationProvider.markConversationUnread(channel, count, spaceId, options);
    }
  };
  const hasTakenMore = () => {
    const lastSeq = lastSeqOf(env.im.conversationManager.findConversation(channel));
    return !attempts.signal.aborted && isLeft() && lastSeq > countedUpTo;
  };
  insist(env.clock, send, attempts.signal)
    .then(() => (hasTakenMore() ? insist(env.clock, send, attempts.signal) : undefined))
    .catch(() => {})
    .finally(() => reports.get(keyOf(host, spaceId)) === attempts && reports.delete(keyOf(host, spaceId)));
}

/** For a conversation that is counted anew. Answers whether the service is still to be told. */
export function withdrawReport(host: Reported, spaceId: string): boolean {
  const attempts = underWay.get(host.env.im)?.get(keyOf(host, spaceId));
  attempts?.abort();
  return attempts !== undefined;
}
