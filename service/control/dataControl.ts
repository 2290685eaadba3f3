/*
 * Adds control routes that change the service's data directly: a document's readers and deletion,
 * crowds of people, a user's presence, and friendships. They go through the domain functions where
 * these do the work, and write to the objects those return where no function serves. Fields left
 * out mostly keep what was there or get a default, so a test names just what it cares about.
 * Contacts are told of a change of presence as well, so that open clients follow it.
 */
import { command } from '../domain/commands';
import { getDocument } from '../domain/documents';
import { acceptFriendship, askForFriendship, requestRecords } from '../domain/friends';
import { enrol } from '../domain/groupMembership';
import { getGroup } from '../domain/groups';
import { post } from '../domain/posting';
import { vercodeOf } from '../domain/profiles';
import { invalid } from '../domain/Refusal';
import { contactsOf } from '../domain/relations';
import { directRoom } from '../domain/rooms';
import { getSpace, SpaceRole } from '../domain/spaces';
import { nowInSeconds } from '../domain/time';
import { createUser, getUser } from '../domain/users';
import type { Api } from '../http/api';
import { ContentType } from '../im/protocol';
import { nextNumber } from '../store/table';

const MAX_PEOPLE = 20_000;

/** Arranges what no call of a client can. */
export function dataControlRoutes(api: Api): void {
  api.site.post('__control/document', ({ service, body }) => {
    const document = getDocument(service, body.text('doc_id'));
    const readers = body.has('readers') ? body.texts('readers') : document.readers;
    // A flag of 0 brings a deleted document back, while leaving it out keeps the present value.
    // The assignment changes the object that getDocument returned and makes no new one.
    Object.assign(document, { readers, deleted: Boolean(body.optionalFlag('deleted') ?? document.deleted) });
  });

  api.site.post('__control/populate', ({ service, body }) => {
    const space = getSpace(service, body.text('space_id'));
    const length = body.count('people');
    const reader = body.has('chat_with') ? getUser(service, body.text('chat_with')) : undefined;
    const group = body.has('group_no') ? getGroup(service, body.text('group_no')) : undefined;
    // Stands before the first person is created, so a refusal up to here leaves no half-made
    // crowd.
    if (length > MAX_PEOPLE) throw invalid('people');

    const uids = Array.from({ length }, () => {
      // Taken from a counter kept with the service and not from the index: a second call counting
      // from the start again would ask for uids already in use.
      const number = nextNumber(service, 'populatedPerson');
      const { uid, name } = createUser(service, { uid: `person-${number}`, name: `Person ${number}` });
      // A new person is in no group or chat that an admission would have to look through.
      space.members.push({ uid, role: SpaceRole.member });
      if (group) enrol(service, group, uid);
      const payload = { type: ContentType.text, content: `Hello from ${name}`, space_id: space.id };
      // Each new person writes to the reader in a direct room of their own, so 50 people give the
      // reader 50 chats with one message each.
      if (reader) post(service, directRoom(uid, reader.uid), { fromUid: uid, payload });
      return uid;
    });
    return { uids };
  });

  api.site.post('__control/presence', ({ service, body }) => {
    const user = getUser(service, body.text('uid'));
    // Without the flag the user goes offline.
    const online = body.optionalFlag('online') ?? 0;
    user.seemsOnline = online === 1;
    // A time given in the request wins. Otherwise going online keeps the old time, and going
    // offline sets the present one, in seconds.
    user.lastOffline = body.optionalCount('last_offline') ?? (online ? user.lastOffline : nowInSeconds());
    // Sent after the user has changed, so a contact that asks again on hearing it finds the new
    // state.
    command(service, contactsOf(service, user.uid), 'onlineStatus', { uid: user.uid, online });
  });

  api.site.post('__control/friend', ({ service, body }) => {
    const [from, to, action] = [getUser(service, body.text('from')).uid, body.text('to'), body.text('action')];
    if (action === 'ask') {
      const remark = body.optionalText('remark') ?? '';
      // The verification code is looked up for the person asked, so the test need not know it.
      askForFriendship(service, from, { toUid: to, remark, vercode: vercodeOf(service, to) });
    } else if (action === 'accept') {
      // In both actions `from` is the one who asked and `to` the one who was asked, so here `to`
      // accepts. The token comes from the entry in the records of `to` that names `from`.
      acceptFriendship(
        service,
        to,
        requestRecords(service, to).find((request) => request.to_uid === from)?.token ?? '',
      );
    } else throw invalid('action');
  });
}
