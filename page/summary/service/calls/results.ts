// The texts of a task: the team's result and the user's own report, each with its versions.
import { apiPath } from '@/framework/rest/apiPath';
import { get, post, put } from '../httpClient';
import type {
  PersonalSummaryResult,
  SummaryResultId,
  SummaryTaskId,
  SummaryVersion,
  SummaryVersionList,
  TaskStatus,
} from '../records';

/**
 * Default for both lists of versions, the team's and the user's own. A caller that needs more
 * passes its own `limit`.
 */
const SHOWN_VERSIONS = 3;

/** Fails with status 409 when somebody has changed the result since `baseResultId`. */
export async function editSummary(id: SummaryTaskId, content: string, baseResultId: SummaryResultId): Promise<void> {
  // The conflict check rests on this id, so it has to be the result that the edited text was
  // loaded from. With a newer id, somebody else's change would be overwritten without a 409.
  const body = { content, base_result_id: baseResultId };
  await put(apiPath`summaries/${id}/edit`, body, 'smart_summary_edited', { summary_id: id });
}

/** Fails with status 404 until the user takes part. */
export async function getPersonalResult(id: SummaryTaskId): Promise<PersonalSummaryResult> {
  return get(apiPath`summaries/${id}/personal`);
}

export async function regeneratePersonalSummary(
  id: SummaryTaskId,
  settings: { topic: string },
  previousStatus?: TaskStatus,
): Promise<void> {
  // `previousStatus` goes only into the event; the service gets nothing but `settings`. The team's
  // run in `regenerateSummary` uses the same event name, and `regenerate_type` tells the two
  // apart.
  await post(apiPath`summaries/${id}/personal-regenerate`, settings, 'smart_summary_regenerated', {
    summary_id: id,
    regenerate_type: 'personal',
    prev_status: previousStatus,
  });
}

export async function submitPersonalResult(id: SummaryTaskId): Promise<void> {
  // The request carries no text, so words that exist only in an editor aren't submitted by it.
  // They have to be stored first, for instance with `personalDraftSummary`.
  await post(apiPath`summaries/${id}/submit`, undefined, 'smart_summary_my_report_submitted', { summary_id: id });
}

/** Changes a report that is finished or has been submitted. */
export async function personalEditSummary(id: SummaryTaskId, content: string): Promise<void> {
  // Unlike `editSummary`, this names no base result, so the request doesn't tell the service which
  // version the text started from.
  await put(apiPath`summaries/${id}/personal-edit`, { content });
}

/** Fails with status 409 when the report was submitted meanwhile. */
export async function personalDraftSummary(id: SummaryTaskId, content: string): Promise<void> {
  await put(apiPath`summaries/${id}/personal-draft`, { content });
}

export async function listSummaryVersions(id: SummaryTaskId, limit = SHOWN_VERSIONS): Promise<SummaryVersionList> {
  return get(apiPath`summaries/${id}/versions`, { limit });
}

export async function getSummaryVersion(id: SummaryTaskId, resultId: SummaryResultId): Promise<SummaryVersion> {
  return get(apiPath`summaries/${id}/versions/${resultId}`);
}

export async function restoreSummaryVersion(
  id: SummaryTaskId,
  resultId: SummaryResultId,
  versionNumber?: number,
): Promise<void> {
  // `resultId` alone selects the version, through the path. `versionNumber` is only for the event
  // and may be missing.
  await restore(apiPath`summaries/${id}/versions/${resultId}/restore`, id, versionNumber);
}

export async function listPersonalSummaryVersions(
  id: SummaryTaskId,
  limit = SHOWN_VERSIONS,
): Promise<SummaryVersionList> {
  return get(apiPath`summaries/${id}/personal-versions`, { limit });
}

export async function getPersonalSummaryVersion(id: SummaryTaskId, resultId: SummaryResultId): Promise<SummaryVersion> {
  // The path decides where the id is looked up: here among the versions of the user's report, in
  // `getSummaryVersion` among the team's.
  return get(apiPath`summaries/${id}/personal-versions/${resultId}`);
}

export async function restorePersonalSummaryVersion(
  id: SummaryTaskId,
  resultId: SummaryResultId,
  versionNumber?: number,
): Promise<void> {
  await restore(apiPath`summaries/${id}/personal-versions/${resultId}/restore`, id, versionNumber);
}

/**
 * Shared by both kinds of restoring, which differ only in `path`. The caller builds it completely,
 * ids included; `id` is repeated just for the event.
 */
async function restore(path: string, id: SummaryTaskId, versionNumber: number | undefined): Promise<void> {
  await post(path, undefined, 'smart_summary_version_restored', { summary_id: id, version_number: versionNumber });
}
