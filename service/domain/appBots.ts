import type { Service } from '../service';
import { table } from '../store/table';
import { befriend } from './friends';
import { forbidden, notFound } from './Refusal';
import { relationTo } from './relations';
import { getSpace, isInSpace, requireSpaceRole } from './spaces';
import { getUser } from './users';

/** The bots that the service itself offers, by uid: to one space, or without a `spaceId` to all. */
export const appBots = table<{ spaceId?: string }>('appBots');

export function availableApps(service: Service, uid: string, spaceId?: string) {
  if (spaceId) requireSpaceRole(getSpace(service, spaceId), uid);
  return [...appBots(service)]
    .filter(([, app]) => !app.spaceId || app.spaceId === spaceId)
    .map(([appUid, app]) => {
      const { name, description = '' } = getUser(service, appUid);
      const scope = app.spaceId ? 'space' : 'platform';
      return { id: `app-${appUid}`, uid: appUid, display_name: name, description, scope };
    });
}

/** Makes the two friends, which lets them write to each other. */
export function applyForApp(service: Service, uid: string, appUid: string): void {
  const app = appBots(service).get(appUid);
  if (!app) throw notFound('user');
  if (app.spaceId && !isInSpace(service, app.spaceId, uid)) throw forbidden();
  if (!relationTo(service, uid, appUid).friend) befriend(service, uid, appUid);
}
