/*
 * Creates threads, changes them and keeps track of who follows them. A new thread is stored and
 * put into follow lists, then announced by a message in its group. Later changes of name, status
 * or note meet in `apply`, which stamps the time and sends a command to the thread's room.
 * Following goes its own way: it leaves `updatedAt` alone and informs just the user concerned.
 */
import { ContentType } from '../im/protocol';
import type { Service } from '../service';
import type { StoredMessage } from '../store/MessageLog';
import { roomCommand } from './commands';
import { followNewThread } from './followLists';
import { type Group, getGroup, requireRole } from './groups';
import { previewOf } from './messageRecords';
import { post } from './posting';
import { channelFields, groupRoom, threadRoom } from './rooms';
import { randomId } from './secrets';
import { type Thread, ThreadStatus, threads } from './threads';
import { isoTime } from './time';
import { nameOf } from './users';

interface NewThread {
  name: string;
  source?: StoredMessage;
  shortId?: string;
  timestamp?: number;
}

export function createThread(service: Service, group: Group, creatorUid: string, fields: NewThread): Thread {
  requireRole(group, creatorUid, 'member');
  // Callers may bring their own id and time; otherwise the id is the first 16 characters of a
  // random one and the time is now.
  const { name, source, shortId = randomId().slice(0, 16), timestamp } = fields;
  const thread: Thread = {
    shortId,
    groupNo: group.no,
    name,
    creatorUid,
    status: ThreadStatus.active,
    members: [creatorUid],
    createdAt: isoTime(timestamp),
    updatedAt: isoTime(timestamp),
    sourceMessageId: source?.id,
  };
  threads(service).set(shortId, thread);
  followNewThread(service, thread);

  const payload = {
    type: ContentType.threadCreated,
    content: previewOf(source),
    from_uid: creatorUid,
    from_name: nameOf(service, creatorUid),
    short_id: shortId,
    thread_name: name,
    ...channelFields(threadRoom(service, thread), creatorUid),
  };
  // The message goes to the group's room, although the channel fields in its payload are those of
  // the thread.
  post(service, groupRoom(group), { fromUid: creatorUid, payload, timestamp });
  return thread;
}

export type ThreadChange = Partial<Pick<Thread, 'name' | 'status' | 'note'>>;

/** For the thread's creator and the group's managers. */
export function changeThread(service: Service, thread: Thread, actor: string, change: ThreadChange): void {
  // The creator needs no more than membership of the group, but does need that: having made the
  // thread gives no rights to somebody who has left.
  requireRole(getGroup(service, thread.groupNo), actor, actor === thread.creatorUid ? 'member' : 'manager');
  apply(service, thread, change);
}

function apply(service: Service, thread: Thread, change: ThreadChange): void {
  // Leave out the keys that should not change, because a key present with undefined would
  // overwrite the stored value.
  Object.assign(thread, change, { updatedAt: isoTime() });
  // Read after the assignment, so the change that deletes a thread already sends
  // `conversationDeleted`.
  const cmd = thread.status === ThreadStatus.deleted ? 'conversationDeleted' : 'channelUpdate';
  roomCommand(service, threadRoom(service, thread), cmd);
}

export function followThread(service: Service, thread: Thread, uid: string, follows: boolean): void {
  // Nothing to do when the state is already as wanted, so repeated calls add no duplicate and send
  // no command.
  if (thread.members.includes(uid) === follows) return;
  thread.members = follows ? [...thread.members, uid] : thread.members.filter((member) => member !== uid);
  roomCommand(service, threadRoom(service, thread), 'channelUpdate', { to: [uid] });
}

/** Writing in a thread joins it, and wakes it if it was archived. */
export function noteThreadActivity(service: Service, thread: Thread, uid: string): void {
  followThread(service, thread, uid, true);
  // Calls `apply` directly, past the role check in `changeThread`, so an ordinary member's message
  // can wake the thread. A deleted one is not revived.
  if (thread.status === ThreadStatus.archived) apply(service, thread, { status: ThreadStatus.active });
  service.store.saveSoon();
}
