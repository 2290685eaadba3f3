/*
 * Fills the sample data of the library: shares behind the cards that already stand in a chat, an
 * archived thread with a short talk, and one space with a capability turned off. The cards are
 * completed from sample tasks by the same function that shares a summary for real, so the tasks
 * must exist first. A card whose task is not found is left as it was.
 */
import { deleteConversation } from '../../domain/conversations';
import { getGroup } from '../../domain/groups';
import { groupRoom, peopleIn, threadRoom } from '../../domain/rooms';
import { ThreadStatus, threads } from '../../domain/threads';
import { isoTime, nowInSeconds } from '../../domain/time';
import { SAMPLE_GROUPS, SAMPLE_SHARES, SAMPLE_SPACES, SAMPLE_THREADS } from '../../sample/sampleIds';
import { talkIn } from '../../sample/script';
import type { Service } from '../../service';
import { changeCapabilities } from '../agent/capabilities';
import { findTask } from '../tasks';
import { shareSummary } from './shares';

/**
 * Ties each share id to the id of the sample task it shows. A share id without an entry here gets
 * no snapshot.
 */
const SHARED_TASKS: Record<string, number> = { [SAMPLE_SHARES.route]: 1, [SAMPLE_SHARES.interviews]: 7 };
const MOVED_DAYS_AGO = 90;

/** To be called once the sample tasks are there. */
export function addLibrarySamples(service: Service): void {
  // So that the older creation page can be seen somewhere.
  changeCapabilities(service, { enabled: false }, SAMPLE_SPACES.blueLab);
  fillSharedCards(service);
  addArchivedThread(service);
}

/** The cards have had their place in the chat since before the tasks were there. */
function fillSharedCards(service: Service): void {
  const room = groupRoom(getGroup(service, SAMPLE_GROUPS.everyone));
  for (const message of service.store.messages.room(room.key).messages) {
    // A message that is no card has no `share_id` and becomes the text "undefined", which matches
    // no entry and is skipped below.
    const id = String(message.payload.share_id);
    const task = findTask(service, SHARED_TASKS[id] ?? '');
    if (!task) continue;
    // Passing the id keeps the one the card already had. Without it a random id would be drawn,
    // and the known sample ids would open nothing.
    message.payload = shareSummary(service, task, room, { id });
    service.store.messages.update(message);
  }
}

/** It stands in no list of conversations. */
function addArchivedThread(service: Service): void {
  const group = getGroup(service, SAMPLE_GROUPS.everyone);
  // In seconds, as the clock is: 90 days are 7,776,000 seconds. The thread's dates and its talk
  // both begin there.
  const start = nowInSeconds() - MOVED_DAYS_AGO * 24 * 3600;
  const thread = {
    shortId: SAMPLE_THREADS.officeMove,
    groupNo: group.no,
    name: 'Office move',
    creatorUid: 'bo',
    status: ThreadStatus.archived,
    members: ['ann', 'bo'],
    createdAt: isoTime(start),
    updatedAt: isoTime(start),
  };
  threads(service).set(thread.shortId, thread);
  const room = threadRoom(service, thread);
  const say = talkIn(service, room, start);
  say('bo', 'The boxes come on Monday. Who labels the plants?');
  say('ann', 'I do.');
  // Done after the talk, for each person in the room, so the thread can be found among the chat
  // candidates but not in a conversation list.
  for (const uid of peopleIn(room)) deleteConversation(service, room, uid);
}
