/*
 * Turns tasks, versions and members into the snake_case records that readers get, shaped by who is
 * viewing. The records build on each other: the detail of a task extends its list record, and a
 * result extends its version record. Everything here relies on `versions` being ordered newest
 * first, since the first entry is taken as the current one.
 */
import { nameOf } from '../domain/users';
import type { Service } from '../service';
import { attentionTo } from './attention';
import { findRun } from './runs';
import { findSchedule } from './schedules';
import { sourceRecord } from './sources';
import {
  Answer,
  findMember,
  KEPT_VERSIONS,
  type Member,
  type Task,
  TaskStatus,
  taskNumber,
  type Version,
  Worker,
} from './tasks';

// Tasks and what belongs to them, as one of their people may see them.

/** As it stands in a list. */
export function taskRecord(service: Service, task: Task, viewer: string) {
  // A task without an origin leaves `originRecord` undefined, which gives an empty channel id and
  // an undefined type.
  const { origin, range } = task;
  const originRecord = origin && sourceRecord(service, task, viewer, origin);
  return {
    task_id: task.id,
    task_no: taskNumber(task),
    title: task.title,
    topic: task.topic,
    summary_mode: task.mode,
    trigger_type: task.trigger,
    status: task.status,
    creator_id: task.creatorUid,
    creator_name: nameOf(service, task.creatorUid),
    creator_bot_name: task.botUid ? nameOf(service, task.botUid) : '',
    participants: participantRecords(service, task),
    sources: task.sources.map((source) => sourceRecord(service, task, viewer, source)),
    origin_channel_id: originRecord?.source_id ?? '',
    origin_channel_type: originRecord?.source_type,
    time_range_start: range?.start ?? null,
    time_range_end: range?.end ?? null,
    created_at: task.createdAt,
    completed_at: task.completedAt,
    referenceable: task.status === TaskStatus.completed,
    ...attentionTo(task, viewer),
  };
}

export function participantRecords(service: Service, task: Task) {
  // Someone who declined has an `answeredAt` too, perhaps, but it is passed on as a confirmation
  // only for an accepted answer.
  return task.members.map(({ uid, answer, answeredAt }) => ({
    user_id: uid,
    user_name: nameOf(service, uid),
    status: answer,
    confirmed_at: answer === Answer.accepted ? answeredAt : undefined,
  }));
}

/** With its text and all that its own page shows. */
export function taskDetail(service: Service, task: Task, viewer: string) {
  const [newest] = task.versions;
  // Only the newest version counts: a manual edit followed by another kind of version no longer
  // shows as edited. When this is true there is a newest version, so its time can be read below
  // without a check. Without versions the result fields are undefined.
  const isEdited = newest?.operation === 'manual_edit';
  return {
    ...taskRecord(service, task, viewer),
    result_id: newest?.id,
    result: newest && resultRecord(newest),
    result_is_edited: isEdited,
    result_edited_at: isEdited ? newest.writtenAt : null,
    error_message: task.failure ?? '',
    schedule_id: findSchedule(service, task)?.id,
    generation_requirement: task.requirement,
    permissions: permissionsOf(task, viewer),
  };
}

function permissionsOf(task: Task, viewer: string) {
  const isCreator = viewer === task.creatorUid;
  // Being the creator doesn't make someone a member. A creator who isn't in `members` may edit the
  // team's text but has no personal one, and a member needs at least one version before there is
  // anything to edit.
  const member = findMember(task, viewer);
  return {
    can_edit: isCreator,
    can_edit_team: isCreator,
    can_edit_personal: member !== undefined && member.versions.length > 0,
    can_add_member: isCreator,
    can_remove_member: isCreator,
    can_schedule: isCreator,
    can_view_schedule: true,
  };
}

/** In a list of versions. */
function versionRecord({ id, number, operation, note, parentId, writtenAt, writtenBy }: Version) {
  return {
    result_id: id,
    version: number,
    operation_type: operation,
    operation_note: note,
    parent_result_id: parentId,
    generated_at: writtenAt,
    created_by: writtenBy,
  };
}

/** With its text. The citations are those of its author, or none in a team's, so no reader gets another's. */
export function resultRecord(version: Version) {
  const { abstract, content, citations, team_citations } = version.text;
  return {
    ...versionRecord(version),
    abstract,
    content,
    citations,
    team_citations,
    msg_count: version.messageCount,
    total_msg_count: version.messageCount,
    total_token_used: 0,
    model_version: 'quotations',
  };
}

export function versionList(versions: Version[], limit: number) {
  // The limit counts from the newest version, and one above the length returns them all.
  // `keep_limit` is the fixed constant, whatever limit was asked for.
  return { versions: versions.slice(0, limit).map(versionRecord), keep_limit: KEPT_VERSIONS };
}

/** The viewer's own report. While it is being written, the earlier text doesn't show. */
export function reportRecord(service: Service, task: Task, { uid, worker, stage, submittedAt, versions }: Member) {
  const [newest] = versions;
  // The run is looked up by task and uid together, so another member's run doesn't blank this
  // report.
  const isWriting = findRun(service, { taskId: task.id, uid }) !== undefined;
  // The order of the spreads matters: the blank fields must come after the result to overwrite it.
  // During a rewrite of version 3 the content is empty, yet `version` is still 3. With no version
  // at all, `id` and `version` are 0 and `current_version_id` is null.
  return {
    ...(newest && resultRecord(newest)),
    ...((isWriting || !newest) && { content: '', abstract: '', citations: [], generated_at: null, msg_count: 0 }),
    id: newest?.id ?? 0,
    version: newest?.number ?? 0,
    current_version_id: newest?.id ?? null,
    worker_status: worker,
    workflow_stage: stage,
    submitted_at: submittedAt ?? null,
  };
}

/** Others see a report once it is submitted, and never what it cites. */
export function memberRecords(service: Service, task: Task, viewer: string) {
  return task.members.map((member) => {
    const { uid, submittedAt, versions } = member;
    // This holds for the viewer's own row as well: before submission it has neither text nor
    // citations, and `reportRecord` is what carries the draft.
    const text = submittedAt ? versions[0]?.text : undefined;
    return {
      user_id: uid,
      user_name: nameOf(service, uid),
      status: memberStatus(member),
      submitted_at: submittedAt ?? null,
      content: text?.content ?? '',
      citations: uid === viewer ? (text?.citations ?? []) : [],
    };
  });
}

/**
 * The first match wins, so the order is the rule. An open or declined answer hides whatever the
 * worker does, and a submitted report stays "submitted" even while the worker is busy again.
 */
function memberStatus({ answer, worker, submittedAt }: Member): string {
  if (answer === Answer.pending) return 'pending';
  if (answer === Answer.declined) return 'declined';
  if (submittedAt) return 'submitted';
  if (worker === Worker.working) return 'processing';
  // Any worker state other than working or finished comes out as plain "accepted".
  return worker === Worker.finished ? 'completed' : 'accepted';
}
