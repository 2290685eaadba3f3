import type { Api } from '../http/api';

/** The desktop program asks at every start whether there is a newer one. This service has no releases. */
export function desktopUpdateRoutes(api: Api): void {
  for (const system of ['linux', 'macos', 'windows']) {
    api.open.get(`common/updater/${system}/:version`, () => ({ update: false }));
  }
}
