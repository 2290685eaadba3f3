/*
 * Registers the routes by which people join a task, answer an invitation, leave, and read, rewrite
 * or submit their own report. Inviting and removing others go through ownTaskIn; what people do
 * for themselves goes through taskIn with their own uid. The handlers only pick the task and the
 * arguments, and leave the change of state to the functions of people, rounds and runs.
 */
import type { Call } from '../http/api';
import { RefusalCode, refusal, type SummaryApi } from './envelope';
import { accept, decline, dropMember, invitablePeople, invite } from './people';
import { ownTaskIn, requireEnded, taskIn } from './requestedTask';
import { getReport, reopen, settle, submit } from './rounds';
import { startRun } from './runs';
import { checkSource, namedSources, type SourceRef, sourceRecord } from './sources';
import { memberRecords, participantRecords, reportRecord } from './taskRecords';
import type { Task } from './tasks';

/** The people of a task and their reports. */
export function teamRoutes(api: SummaryApi): void {
  api.get('summaries/:id/personal', (call) => {
    const task = taskIn(call);
    return reportRecord(call.service, task, getReport(task, call.uid));
  });
  api.post('summaries/:id/personal-regenerate', (call) => {
    const { service, uid, body } = call;
    const task = requireEnded(taskIn(call));
    // The result is dropped: the call stands here to refuse a caller without a report before
    // reopen touches the task. The note is read ahead of reopen for the same reason.
    getReport(task, uid);
    const note = body.text('topic').trim();
    reopen(service, task);
    startRun(service, task, uid, { operation: 'regenerate', note });
    // Settling comes last, so that it finds the task with the new run already begun.
    settle(service, task);
  });
  api.post('summaries/:id/submit', (call) => submit(call.service, taskIn(call), call.uid));

  api.get('summaries/:id/participants', (call) => ({ participants: participantRecords(call.service, taskIn(call)) }));
  api.get('summaries/:id/members', (call) => ({ members: memberRecords(call.service, taskIn(call), call.uid) }));
  api.post('summaries/:id/members', (call) => {
    const { service, uid, spaceId, body } = call;
    const task = ownTaskIn(call);
    invite(service, task, invitablePeople(service, spaceId, uid, body.texts('user_ids')));
  });
  api.delete('summaries/:id/members', (call) => dropMember(call.service, ownTaskIn(call), call.query.text('uid')));
  // The same removal as above, but the uid is the caller's own, so nobody can take out another
  // person this way.
  api.post('summaries/:id/leave', (call) => dropMember(call.service, taskIn(call), call.uid));

  api.post('summaries/:id/respond', (call) => {
    const action = call.body.text('action');
    if (action === 'accept') accept(call.service, taskIn(call), call.uid);
    else if (action === 'reject') decline(call.service, taskIn(call), call.uid);
    else throw refusal(RefusalCode.invalid, '操作无效', 'This is no answer to an invitation.');
  });
  api.post('summaries/:id/decline', (call) => decline(call.service, taskIn(call), call.uid));
  api.post('summaries/:id/confirm', (call) => {
    const task = taskIn(call);
    // The sources are checked before accept runs, so a refused choice leaves the invitation
    // unanswered.
    accept(call.service, task, call.uid, chosenSources(call, task));
  });
}

/** The proposed sources may hold chats that the caller isn't in. They are no mistake, but nothing is read there. */
function chosenSources({ service, uid, body }: Call, task: Task): SourceRef[] {
  // Records are made for the caller because the ids that come back are compared with the source_id
  // shown there.
  const proposed = task.sources.map((source) => sourceRecord(service, task, uid, source));
  const chosen = namedSources(body);
  if (chosen.length === 0) throw refusal(RefusalCode.noSource, '请至少选择一个来源', 'Select at least one source.');
  for (const source of chosen) {
    const isProposed = proposed.some((one) => one.source_type === source.type && one.source_id === source.id);
    // If the task proposes A and B and the caller sends A and C, A passes as proposed and only C
    // is checked against the caller's own access.
    if (!isProposed) checkSource(service, uid, source);
  }
  return chosen;
}
