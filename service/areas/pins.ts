import type { Api, Call } from '../http/api';
import type { Fields } from '../http/Fields';
import { table } from '../store/table';

interface Pin {
  channel_id: string;
  channel_type: number;
}

const pinLists = table<Pin[]>('pinnedChannels');

/** Each user's own list. Clients keep their pinned threads in it; other chats are pinned by a channel setting. */
export function pinRoutes(api: Api): void {
  api.get('user/pinned', ({ service, uid }) => pinLists(service).get(uid) ?? []);
  api.post('user/pinned', (call) => setPinned(call, call.body, true));
  api.delete('user/pinned', (call) => setPinned(call, call.query, false));
}

function setPinned({ service, uid }: Call, fields: Fields, pinned: boolean): void {
  const pin = { channel_id: fields.text('channel_id'), channel_type: fields.count('channel_type') };
  const others = (pinLists(service).get(uid) ?? []).filter(
    (other) => other.channel_id !== pin.channel_id || other.channel_type !== pin.channel_type,
  );
  pinLists(service).set(uid, pinned ? [...others, pin] : others);
}
