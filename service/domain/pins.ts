/*
 * Keeps each user's pinned channels as one list under the uid; `setPinned` stores a new list each
 * time, and a user without one counts as having no pins.
 */
import type { Service } from '../service';
import { table } from '../store/table';

interface Pin {
  channel_id: string;
  channel_type: number;
}

const pinLists = table<Pin[]>('pinnedChannels');

const isSame = (a: Pin, b: Pin) => a.channel_id === b.channel_id && a.channel_type === b.channel_type;

export function pinsOf(service: Service, uid: string): Pin[] {
  return pinLists(service).get(uid) ?? [];
}

export function isPinned(service: Service, uid: string, pin: Pin): boolean {
  return pinsOf(service, uid).some((other) => isSame(other, pin));
}

export function setPinned(service: Service, uid: string, pin: Pin, pinned: boolean): void {
  // Removing the pin first prevents duplicates, and pinning it again moves it to the end.
  const others = pinsOf(service, uid).filter((other) => !isSame(other, pin));
  pinLists(service).set(uid, pinned ? [...others, pin] : others);
}
