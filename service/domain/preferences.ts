import type { Service } from '../service';
import { rowKey, table } from '../store/table';
import { roomCommand } from './commands';
import { directRoom, type Room } from './rooms';

/** What one user has set for a person, a group or a thread. Flags are 1 or 0, as on the wire. */
export interface Preferences {
  mute: number;
  top: number;
  save: number;
  receipt: number;
  remark: string;
}

const DEFAULTS: Preferences = { mute: 0, top: 0, save: 0, receipt: 0, remark: '' };

const preferences = table<Preferences>('preferences');

/** A person is the same in every space, so a prefixed direct chat shares the plain one's preferences. */
function keyOf(room: Room, uid: string): string {
  return rowKey(uid, (room.kind === 'direct' ? directRoom(...room.people) : room).key);
}

export function preferencesOf(service: Service, room: Room, uid: string): Preferences {
  return preferences(service).get(keyOf(room, uid)) ?? DEFAULTS;
}

export function changePreferences(service: Service, room: Room, uid: string, change: Partial<Preferences>): void {
  const before = preferencesOf(service, room, uid);
  preferences(service).set(keyOf(room, uid), {
    mute: change.mute ?? before.mute,
    top: change.top ?? before.top,
    save: change.save ?? before.save,
    receipt: change.receipt ?? before.receipt,
    remark: change.remark ?? before.remark,
  });
  roomCommand(service, room, 'channelUpdate', { to: [uid] });
}
