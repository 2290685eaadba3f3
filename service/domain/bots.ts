import type { Service } from '../service';
import { relationTo } from './relations';
import { getSpace, isInSpace, requireSpaceRole } from './spaces';
import { type User, users } from './users';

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

export function botRecord({ uid, name, description = '', creatorUid = '' }: User) {
  return { uid, name, description, creator_uid: creatorUid };
}
