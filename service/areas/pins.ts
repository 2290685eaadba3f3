import { pinsOf, setPinned } from '../domain/pins';
import type { Api } from '../http/api';
import type { Fields } from '../http/Fields';

const pinIn = (fields: Fields) => ({
  channel_id: fields.text('channel_id'),
  channel_type: fields.count('channel_type'),
});

/** Each user's own list. Clients keep their pinned threads in it; other chats are pinned by a channel setting. */
export function pinRoutes(api: Api): void {
  api.get('user/pinned', ({ service, uid }) => pinsOf(service, uid));
  api.post('user/pinned', ({ service, uid, body }) => setPinned(service, uid, pinIn(body), true));
  api.delete('user/pinned', ({ service, uid, query }) => setPinned(service, uid, pinIn(query), false));
}
