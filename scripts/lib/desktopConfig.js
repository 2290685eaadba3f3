/**
 * The shell's build configuration: what it must know and may not learn from the page.
 * @param {Record<string, string | undefined>} settings the BUILD_ variables
 */
export function desktopConfig(settings) {
  const serviceOrigin = settings.BUILD_API_URL ? new URL(settings.BUILD_API_URL).origin : '';
  return {
    desktopUpdaterApiUrl:
      settings.BUILD_DESKTOP_UPDATER_API_URL ?? (serviceOrigin && `${serviceOrigin}/api/v1/common/updater/`),
    desktopUpdateSigningTeamId: settings.BUILD_DESKTOP_UPDATE_SIGNING_TEAM_ID ?? '',
    desktopUpdateWindowsPublisherName: settings.BUILD_DESKTOP_UPDATE_WINDOWS_PUBLISHER_NAME ?? '',
    oidcApiOrigin: serviceOrigin,
    oidcEndSessionOrigins: (settings.BUILD_OIDC_TRUSTED_ORIGINS ?? '').split(',').filter((origin) => origin.trim()),
  };
}
