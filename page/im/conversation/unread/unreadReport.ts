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

/** What the service is being told about one conversation in one space. */
interface Telling {
  /** Of the newest report, until the service knows. */
  attempts?: AbortController;
  /** Settles when no request is on its way any more. */
  requests?: Promise<unknown>;
  /** Settles when what the user has asked for instead is done. */
  overruling?: Promise<unknown>;
}

const tellings = new WeakMap<ImClient, Map<string, Telling>>();

function tellingOf({ channel, env: { im } }: Reported, spaceId: string): Telling {
  const known = tellings.get(im) ?? new Map<string, Telling>();
  tellings.set(im, known);
  const key = `${spaceId}/${channel.getChannelKey()}`;
  const telling = known.get(key) ?? {};
  known.set(key, telling);
  return telling;
}

/**
 * Stores an unread count on the service, with several attempts if it must be: were it lost, what the user has read would
 * be unread again. The service counts back from its newest message, so a later attempt adds what has come since. For the
 * same reason it takes for read what it has stored right before the request: then it is told once more.
 */
export function reportUnread(host: Host, report: Report, options?: Pick<HttpRequest, 'keepalive'>): void {
  const { channel, env } = host;
  const { spaceId, unread, upToSeq, isSignedIn, isLeft = () => false } = report;
  withdrawReport(host, spaceId);
  const telling = tellingOf(host, spaceId);
  const attempts = new AbortController();
  telling.attempts = attempts;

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
    let count = unread;
    do {
      // Only for a reason: a page that ends has no time to wait.
      if (telling.overruling) await telling.overruling;
      if (!isFirst) count = unread + (await countNewer());
    } while (telling.overruling);
    isFirst = false;
    if (attempts.signal.aborted || !isSignedIn()) return;
    const request = env.conversationProvider.markConversationUnread(channel, count, spaceId, options);
    telling.requests = Promise.allSettled([telling.requests, request]).then(() => {});
    await request;
  };
  const hasTakenMore = () => {
    const lastSeq = lastSeqOf(env.im.conversationManager.findConversation(channel));
    return !attempts.signal.aborted && isLeft() && lastSeq > countedUpTo;
  };
  insist(env.clock, send, attempts.signal)
    .then(() => (hasTakenMore() ? insist(env.clock, send, attempts.signal) : undefined))
    .catch(() => {})
    .finally(() => {
      if (telling.attempts === attempts) telling.attempts = undefined;
    });
}

/** For a conversation that is counted anew. Answers whether the service is still to be told. */
export function withdrawReport(host: Reported, spaceId: string): boolean {
  const { attempts } = tellingOf(host, spaceId);
  attempts?.abort();
  return attempts !== undefined;
}

/**
 * For what the user does to the whole conversation, which reads it. Requests can overtake each other, so those of a
 * report are awaited first, and a report that begins meanwhile waits in turn. It is dropped unless the action fails.
 */
export async function overruleReports(host: Reported, spaceId: string, act: () => Promise<void>): Promise<void> {
  const telling = tellingOf(host, spaceId);
  const action = Promise.allSettled([telling.requests, telling.overruling])
    .then(act)
    .then(() => void withdrawReport(host, spaceId));
  const settled = action.catch(() => {});
  telling.overruling = settled;
  await action.finally(() => {
    if (telling.overruling === settled) telling.overruling = undefined;
  });
}
