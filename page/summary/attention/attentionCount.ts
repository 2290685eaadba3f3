import { ZERuv } from '@/framework/app/ZERuv';
import { isRecent } from '@/imClient/clock';
import { type AttentionOptions, fetchSummaryAttentionCounts } from '../service/calls/attention';
import { commitSummaryAttentionBadge } from './badge';

/** An answer that isn't asked to be fresh may be as old as this. */
const ATTENTION_CACHE_TTL_MS = 5000;

export interface AttentionSample {
  count: number;
  /** The time at which the count was true, at the earliest. */
  sampleAt: number;
}

/** Gets every count that this window reads, to pass it on to the others. */
export const attentionPublisher: { publish?: (sample: AttentionSample) => void } = {};

interface Read {
  context: string;
  startedAt: number;
  answer: Promise<AttentionSample | undefined>;
}

let lastRead: Read | undefined;

/**
 * Asks for the count and shows it. Nothing comes of it without a login or a space, or when either has changed. What need
 * not be fresh is answered by the last request, as long as the service itself would answer from its memory.
 */
export async function readSummaryAttentionCount(
  options: Pick<AttentionOptions, 'fresh'> = {},
): Promise<AttentionSample | undefined> {
  const { loginInfo, shared } = ZERuv;
  if (!loginInfo.isLogined() || !loginInfo.uid || !shared.currentSpaceId) return undefined;
  const context = currentContext();
  const startedAt = Date.now();
  const isKnown = lastRead?.context === context && isRecent(lastRead.startedAt, ATTENTION_CACHE_TTL_MS, startedAt);
  if (!lastRead || !isKnown || options.fresh)
    lastRead = { context, startedAt, answer: ask(context, startedAt, options) };
  return lastRead.answer;
}

async function ask(
  context: string,
  startedAt: number,
  options: AttentionOptions,
): Promise<AttentionSample | undefined> {
  const { attention_count: count } = await fetchSummaryAttentionCounts(options);
  if (context !== currentContext()) return undefined;
  const sample = { count, sampleAt: startedAt - (options.fresh ? 0 : ATTENTION_CACHE_TTL_MS) };
  commitSummaryAttentionBadge(sample.count, sample.sampleAt);
  attentionPublisher.publish?.(sample);
  return sample;
}

function currentContext(): string {
  return JSON.stringify([ZERuv.loginInfo.uid, ZERuv.shared.currentSpaceId]);
}

/** For whoever has changed a task. Never fails. */
export async function refreshSummaryAttentionBadge(): Promise<void> {
  await readSummaryAttentionCount({ fresh: true }).catch(() => undefined);
}
