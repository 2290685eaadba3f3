/*
 * Hands the caller's uid to the domain functions, both for listing the available apps and for
 * applying for one.
 */
import { applyForApp, availableApps } from '../domain/appBots';
import type { Api } from '../http/api';

export function appBotRoutes(api: Api): void {
  api.get('app_bot/available', ({ service, uid, query }) =>
    availableApps(service, uid, query.optionalText('space_id')),
  );

  api.post('app_bot/apply', ({ service, uid, body }) => applyForApp(service, uid, body.text('robot_uid')));
}
