import type { Service } from '../service';
import { isAsking } from './friends';
import { relationTo } from './relations';
import { getSpace, isInSpace, requireSpaceRole } from './spaces';
import { nameOf, type User, users } from './users';

const allBots = (service: Service) => [...users(service).values()].filter((user) => user.robot);

/** The bots of a space, for its members only. */
export function botsInSpace(service: Service, uid: string, spaceId: string): User[] {
  requireSpaceRole(getSpace(service, spaceId), uid);
  return allBots(service).filter((bot) => isInSpace(service, spaceId, bot.uid));
}

/** The bots that the user has created or added; with a space, those of them that are in it. */
export function botsOf(service: Service, uid: string, spaceId?: string): User[] {
  const bots = spaceId ? botsInSpace(service, uid, spaceId) : allBots(service);
  return bots.filter((bot) => bot.creatorUid === uid || relationTo(service, uid, bot.uid).friend);
}

export function botRecord(service: Service, { uid, name, description = '', creatorUid = '' }: User, viewer: string) {
  const isAdded = creatorUid === viewer || relationTo(service, viewer, uid).friend;
  const status = isAdded ? 'added' : isAsking(service, viewer, uid) ? 'pending' : '';
  return { uid, name, description, creator_uid: creatorUid, creator_name: nameOf(service, creatorUid), status };
}
