/*
 * Reads and changes who belongs to a summary, and sends the user's own answer to an invitation.
 * Each function puts the task's id into a path and hands one request to the HTTP client. Nothing
 * is remembered between calls, and those that change something return no data, so a caller has to
 * read the lists again to see the effect.
 */
import { apiPath } from '@/framework/rest/apiPath';
import { del, get, post } from '../httpClient';
import type { SummaryMember, SummaryParticipant, SummarySourceRef, SummaryTaskId } from '../records';
import { toSourceRefs } from '../sources';

export async function getMembers(id: SummaryTaskId): Promise<SummaryMember[]> {
  const { members } = await get<{ members?: SummaryMember[] }>(apiPath`summaries/${id}/members`);
  return members ?? [];
}

export async function addMembers(id: SummaryTaskId, userIds: string[]): Promise<void> {
  // Counts the ids as they were passed: three ids of which two are equal still give 3.
  const props = { summary_id: id, added_count: userIds.length };
  await post(apiPath`summaries/${id}/members`, { user_ids: userIds }, 'smart_summary_member_added', props);
}

export async function removeMember(id: SummaryTaskId, uid: string): Promise<void> {
  const props = { summary_id: id, removed_count: 1 };
  await del(apiPath`summaries/${id}/members?uid=${uid}`, 'smart_summary_member_removed', props);
}

export async function leaveSummary(id: SummaryTaskId): Promise<void> {
  await post(apiPath`summaries/${id}/leave`, undefined, 'smart_summary_member_exited', { summary_id: id });
}

export async function getParticipants(id: SummaryTaskId): Promise<SummaryParticipant[]> {
  const { participants } = await get<{ participants?: SummaryParticipant[] }>(apiPath`summaries/${id}/participants`);
  // A missing list is a failure here, whereas `getMembers` turns one into an empty list. An empty
  // result therefore means that the service really named nobody.
  if (!participants) throw new Error('The answer names no participants');
  return participants;
}

/** Takes part with sources of the user's own choice. */
export async function confirmParticipation(id: SummaryTaskId, sources: SummarySourceRef[]): Promise<void> {
  await post(apiPath`summaries/${id}/confirm`, { sources: toSourceRefs(sources) });
}

export async function declineParticipation(id: SummaryTaskId): Promise<void> {
  await post(apiPath`summaries/${id}/decline`);
}

/** Answers an invitation without choosing sources. */
export async function respondToTask(id: SummaryTaskId, action: 'accept' | 'reject'): Promise<void> {
  const event = action === 'accept' ? 'smart_summary_invite_accepted' : 'smart_summary_invite_rejected';
  await post(apiPath`summaries/${id}/respond`, { action }, event, { summary_id: id });
}
