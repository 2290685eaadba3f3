/*
 * Serves the routes for threads, the side conversations of a group. A thread has no reading right
 * of its own: whoever may read its group may read it, and one lookup checks this for the paths
 * that name a thread. Changes of name, status and note all run through one helper to changeThread,
 * while following and preferences go to their own domain functions.
 */
import { MessageReasonCode } from '@/imClient/frames';
import { findMember, getGroup, requireReader } from '../domain/groups';
import { getMessage } from '../domain/messageChanges';
import { noteRecord, revisedNote } from '../domain/notes';
import { changePreferences } from '../domain/preferences';
import { memberRecord, threadRecord } from '../domain/profiles';
import { forbidden, invalid, notFound } from '../domain/Refusal';
import { groupRoom, threadRoom } from '../domain/rooms';
import { checkRightToWrite } from '../domain/sending';
import { changeThread, createThread, followThread, type ThreadChange } from '../domain/threadChanges';
import { getThread, type Thread, ThreadStatus, threadsOf } from '../domain/threads';
import type { Api, Call } from '../http/api';
import { groupIn, keywordIn, pageOf, preferencesIn } from '../http/requestParts';

const MAX_NAME_LENGTH = 100;

/**
 * No filter contains the deleted status, so deleted threads stay out of the list even with "all".
 */
const STATUS_FILTERS = new Map<string, number[]>([
  ['active', [ThreadStatus.active]],
  ['archived', [ThreadStatus.archived]],
  ['all', [ThreadStatus.active, ThreadStatus.archived]],
]);

/** The thread in the path, if the caller may read its group. Some paths name the group too. */
function threadIn({ service, uid, param }: Call): Thread {
  const thread = getThread(service, param('shortId'));
  // Paths that start with threads/ have no group number, and the comparison is skipped for them. A
  // thread of another group is answered like an unknown one.
  if (param('no') && param('no') !== thread.groupNo) throw notFound('thread');
  requireReader(getGroup(service, thread.groupNo), uid);
  return thread;
}

export function threadRoutes(api: Api): void {
  api.get('groups/:no/threads', (call) => {
    const { service, uid, query } = call;
    const group = groupIn(call);
    // An empty status counts as active too, which ?? would not do. An unknown word finds no entry
    // and is refused.
    const statuses = STATUS_FILTERS.get(query.optionalText('status') || 'active');
    if (!statuses) throw invalid('status');
    const threads = threadsOf(service, group.no).filter((thread) => statuses.includes(thread.status));
    // Reversing in place is harmless to the store, since filter has made a new array. The page is
    // cut last, so it counts only threads with a wanted status.
    const { list, total } = pageOf(threads.reverse(), query, 100);
    return { count: total, list: list.map((thread) => threadRecord(service, group, thread, uid)) };
  });

  api.post('groups/:no/threads', (call) => {
    const { service, uid, body } = call;
    const group = groupIn(call);
    // A new thread is announced in the group, which would give a muted member a voice.
    if (checkRightToWrite(service, groupRoom(group), uid) === MessageReasonCode.reasonNotAllowSend) throw forbidden();
    const sourceId = body.optionalText('source_message_id');
    // The source message is looked up in the room of this group, so an id from elsewhere does not
    // serve. An empty id means a thread without a source.
    const thread = createThread(service, group, uid, {
      name: body.text('name', MAX_NAME_LENGTH).trim(),
      source: sourceId ? getMessage(service, groupRoom(group), sourceId) : undefined,
    });
    return threadRecord(service, group, thread, uid);
  });

  const THREAD = 'groups/:no/threads/:shortId';
  // Both lookups are needed: groupIn supplies the group for the record, and threadIn makes sure
  // that the thread belongs to it.
  api.get(THREAD, (call) => threadRecord(call.service, groupIn(call), threadIn(call), call.uid));
  api.put(THREAD, (call) => change(call, { name: call.body.text('name', MAX_NAME_LENGTH).trim() }));
  // Deleting is a change of status like archiving, made with the same call.
  api.delete(THREAD, (call) => change(call, { status: ThreadStatus.deleted }));
  api.post(`${THREAD}/archive`, (call) => change(call, { status: ThreadStatus.archived }));
  api.post(`${THREAD}/unarchive`, (call) => change(call, { status: ThreadStatus.active }));

  api.put(`${THREAD}/setting`, (call) =>
    changePreferences(call.service, threadRoom(call.service, threadIn(call)), call.uid, preferencesIn(call.body)),
  );

  api.get(`${THREAD}/md`, (call) => noteRecord(threadIn(call).note));
  // Missing content writes an empty note, the same as deleting it.
  api.put(`${THREAD}/md`, (call) => writeNote(call, call.body.optionalText('content') ?? ''));
  api.delete(`${THREAD}/md`, (call) => writeNote(call, ''));

  api.post('threads/:shortId/join', (call) => followThread(call.service, threadIn(call), call.uid, true));
  api.post('threads/:shortId/leave', (call) => followThread(call.service, threadIn(call), call.uid, false));

  api.get('threads/:shortId/members', (call) => {
    const { service, query } = call;
    const thread = threadIn(call);
    const group = getGroup(service, thread.groupNo);
    const matches = keywordIn(query);
    // A follower whom findMember no longer finds in the group becomes an empty array, which
    // flatMap drops. The keyword is matched against the finished records, because these hold the
    // name and remark that the caller sees.
    const members = thread.members
      .flatMap((uid) => findMember(group, uid) ?? [])
      .map((member) => memberRecord(service, group, member, call.uid))
      .filter((member) => matches(member.name, member.remark));
    return pageOf(members, query, 100).list;
  });
}

/**
 * The lookup happens here, so callers need not check the thread first. Nothing is returned, and
 * the routes that end here answer without a record.
 */
function change(call: Call, fields: ThreadChange): void {
  changeThread(call.service, threadIn(call), call.uid, fields);
}

function writeNote(call: Call, content: string) {
  // The new note is derived from the present one, so the thread is read before it is changed. The
  // answer is built from the very note that was stored, with no second read.
  const note = revisedNote(threadIn(call).note, content);
  change(call, { note });
  return noteRecord(note);
}
