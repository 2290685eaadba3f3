import type { Service } from '../service';
import { nextNumber, rowKey, table } from '../store/table';
import { spacesOf } from './spaces';

/** How one user stands to another. A friendship is two of these. */
export interface Relation {
  uid: string;
  otherUid: string;
  friend: boolean;
  blocked: boolean;
  /** Stays true after a friendship has ended, so that a sync can report the removal. */
  wasFriend: boolean;
  version: number;
}

const relations = table<Relation>('relations');

export function relationTo(service: Service, uid: string, otherUid: string): Relation {
  const known = relations(service).get(rowKey(uid, otherUid));
  return known ?? { uid, otherUid, friend: false, blocked: false, wasFriend: false, version: 0 };
}

export function changeRelation(
  service: Service,
  uid: string,
  otherUid: string,
  change: Partial<Pick<Relation, 'friend' | 'blocked'>>,
): void {
  const relation = { ...relationTo(service, uid, otherUid), ...change, version: nextNumber(service, 'relation') };
  relation.wasFriend ||= relation.friend;
  relations(service).set(rowKey(uid, otherUid), relation);
}

export function relationsOf(service: Service, uid: string): Relation[] {
  return [...relations(service).values()].filter((relation) => relation.uid === uid);
}

/** Friends and fellow members of spaces: those who hear when the user comes online or changes the profile. */
export function contactsOf(service: Service, uid: string): string[] {
  const friends = relationsOf(service, uid).flatMap((relation) => (relation.friend ? [relation.otherUid] : []));
  const colleagues = spacesOf(service, uid).flatMap((space) => space.members.map((member) => member.uid));
  return [...new Set([...friends, ...colleagues])].filter((other) => other !== uid);
}
