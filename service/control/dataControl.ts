import { getDocument } from '../domain/documents';
import { post } from '../domain/posting';
import { invalid } from '../domain/Refusal';
import { directRoom } from '../domain/rooms';
import { admitToSpace } from '../domain/spaceChanges';
import { getSpace } from '../domain/spaces';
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
    Object.assign(document, { readers, deleted: Boolean(body.optionalFlag('deleted') ?? document.deleted) });
  });

  api.site.post('__control/populate', ({ service, body }) => {
    const space = getSpace(service, body.text('space_id'));
    const length = body.count('people');
    const reader = body.has('chat_with') ? getUser(service, body.text('chat_with')) : undefined;
    if (length > MAX_PEOPLE) throw invalid('people');

    const uids = Array.from({ length }, () => {
      const number = nextNumber(service, 'populatedPerson');
      const { uid, name } = createUser(service, { uid: `person-${number}`, name: `Person ${number}` });
      admitToSpace(service, space, uid);
      const payload = { type: ContentType.text, content: `Hello from ${name}`, space_id: space.id };
      if (reader) post(service, directRoom(uid, reader.uid), { fromUid: uid, payload });
      return uid;
    });
    return { uids };
  });
}
