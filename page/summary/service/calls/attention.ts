// How much waits for the user, for the menu's badge.
import { get, resolveSummaryBaseURL, SummaryFailure, type SummaryRequestOptions } from '../httpClient';
import type { SummaryAttentionCounts } from '../records';
import { listSummaries } from './tasks';

const SUMMARY_ATTENTION_TIMEOUT_MS = 10_000;

export interface AttentionOptions extends Pick<SummaryRequestOptions, 'signal'> {
  /** Passes by what the service remembers. */
  fresh?: boolean;
}

/** An older service counts only in its lists. The one that has shown that isn't asked again while the page lives. */
let serviceWithoutAttention: string | undefined;

async function getSummaryAttention({ fresh, signal }: AttentionOptions = {}): Promise<SummaryAttentionCounts> {
  const query = fresh ? { fresh: 1 } : {};
  return assertAttentionCounts(
    await get('summaries/attention', query, { signal, timeout: SUMMARY_ATTENTION_TIMEOUT_MS }),
  );
}

export async function fetchSummaryAttentionCounts(options: AttentionOptions = {}): Promise<SummaryAttentionCounts> {
  const service = resolveSummaryBaseURL();
  if (service !== serviceWithoutAttention) {
    try {
      return await getSummaryAttention(options);
    } catch (failure) {
      if (!(failure instanceof SummaryFailure) || failure.status !== 404) throw failure;
      serviceWithoutAttention = service;
    }
  }
  const page = { page: 1, page_size: 1 };
  const list = await listSummaries(page, { signal: options.signal, timeout: SUMMARY_ATTENTION_TIMEOUT_MS });
  const { attention_count, unread_count, pending_invitation_count, pending_submission_count } = list;
  return assertAttentionCounts({
    attention_count,
    unread_count,
    pending_invitation_count,
    pending_submission_count,
  });
}

function assertAttentionCounts(counts: SummaryAttentionCounts | null | undefined): SummaryAttentionCounts {
  const count = counts?.attention_count;
  if (!counts || !Number.isInteger(count) || Number(count) < 0) throw new Error('Malformed summary attention response');
  return counts;
}
