import type { HttpRequest } from '@/framework/rest/http';
import { PullMode } from '@/imClient/frames';
import type { ImClient } from '@/imClient/ImClient';
import { type Channel, lastSeqOf } from '@/imClient/records';
import { SyncMessageOptions } from '../../model/messagePaging';
import { insist } from '../../services/insist';
import type { ConversationHost } from '../conversationHost';
import { isCounted } from './countUnread';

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
const CORRECTED_WITHIN_MS = 60_000;

/** What the service is being told, by conversation and space. */
interface Tellings {
  /** The newest report, until the service knows. */
  reports: Map<string, { attempts: AbortController; upToSeq: number }>;
  /** Settles when no request is on its way any more. */
  turns: Map<string, Promise<void>>;
}

const tellings = new WeakMap<ImClient, Tellings>();

function tellingsOf({ channel, env: { im } }: Reported, spaceId: string) {
  const known: Tellings = tellings.get(im) ?? { reports: new Map(), turns: new Map() };
  tellings.set(im, known);
  return { ...known, key: `${spaceId}/${channel.getChannelKey()}` };
}

/** The service believes the last request that arrives, and one can overtake another. So each waits for those before it. */
export function takeTurn(host: Reported, spaceId: string, act: () => Promise<unknown>): Promise<unknown> {
  const { turns, key } = tellingsOf(host, spaceId);
  const turn = turns.get(key)?.then(act) ?? act();
  const settled = turn
    .catch(() => {})
    .then(() => {
      if (turns.get(key) === settled) turns.delete(key);
    });
  turns.set(key, settled);
  return turn;
}

/**
 * Stores an unread count on the service. That counts back from its newest message, of which this window may not have
 * heard, and would take it for read. So whoever has left the conversation looks afterwards for what has come since, and
 * tells again until the count is right. An open view does so when it closes.
 */
export function reportUnread(host: Host, report: Report, options?: Pick<HttpRequest, 'keepalive'>): void {
  const { channel, env } = host;
  const { spaceId, unread, upToSeq, isSignedIn, isLeft = () => true } = report;
  withdrawReport(host, spaceId);
  const { reports, key } = tellingsOf(host, spaceId);
  const attempts = new AbortController();
  reports.set(key, { attempts, upToSeq });

  let told: number | undefined;
  let toldAt = Number.POSITIVE_INFINITY;
  // After a computer has slept, what came since its last word may have been read on another device.
  const isDue = () => !attempts.signal.aborted && isSignedIn() && env.clock.now() - toldAt < CORRECTED_WITHIN_MS;
  async function tell(count: number): Promise<void> {
    if (!isDue()) return;
    await env.conversationProvider.markConversationUnread(channel, count, spaceId, options);
    told = count;
    toldAt = env.clock.now();
  }

  async function countNewer(): Promise<number> {
    const request = { startMessageSeq: upToSeq + 1, pullMode: PullMode.up, limit: MOST_NEWER };
    const newer = await env.conversationProvider.syncMessages(channel, new SyncMessageOptions(request));
    return newer.filter((message) => isCounted(channel, message, { currentSpaceId: spaceId })).length;
  }

  async function correct(): Promise<void> {
    while (isDue()) {
      const count = unread + (await countNewer());
      if (count === told) return;
      await takeTurn(host, spaceId, () => tell(count));
    }
  }

  // A page that ends has no time to wait.
  const first = options?.keepalive ? tell(unread) : takeTurn(host, spaceId, () => tell(unread));
  first
    .catch(() => {})
    .then(() => (isLeft() ? insist(env.clock, correct, attempts.signal) : undefined))
    .catch(() => {})
    .finally(() => {
      if (reports.get(key)?.attempts === attempts) reports.delete(key);
    });
}

/** For a conversation that is counted anew. Answers whether the service is still to be told. */
export function withdrawReport(host: Reported, spaceId: string): boolean {
  const { reports, key } = tellingsOf(host, spaceId);
  reports.get(key)?.attempts.abort();
  return reports.has(key);
}

/**
 * For what the user does to the whole conversation, which reads it. Unless it fails, a report that waits is dropped. One
 * that knows of later messages is not: the user has opened the conversation since.
 */
export async function overruleReports(host: Reported, spaceId: string, act: () => Promise<void>): Promise<void> {
  const { reports, key } = tellingsOf(host, spaceId);
  const knownSeq = lastSeqOf(host.env.im.conversationManager.findConversation(host.channel));
  await takeTurn(host, spaceId, async () => {
    await act();
    const report = reports.get(key);
    if (report && report.upToSeq <= knownSeq) report.attempts.abort();
  });
}
