import type { Api } from '../http/api';

/** Where the phone apps can be had. This service has none, and the address that it gives out says so. */
export function phoneAppRoutes(api: Api): void {
  for (const platform of ['android', 'ios']) {
    api.open.get(`common/updater/${platform}/:version`, ({ origin }) => ({ url: `${origin}/apps/${platform}` }));
    api.site.get(`apps/${platform}`, ({ http }) => http.text('The phone apps are not part of this service.', 404));
  }
}
