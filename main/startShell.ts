import type { Platform, PlatformWindow } from '@platform/types';
import { SHELL_DOCUMENT_URL } from '@shared/shellDocument';
import { parseHttpOrigin } from './addresses';
import { onDeepLink } from './deepLinks';
import { setUpDownloadSettings } from './downloads/downloadSettings';
import { setUpDownloads } from './downloads/downloads';
import { Lifecycle } from './lifecycle';
import { setUpExternalLinks } from './links/externalLinks';
import { setUpMediaAccess } from './mediaAccess';
import { decideLockLostAction, planUserDataMigration } from './migration/planMigration';
import { setUpNotifications } from './notifications';
import { setUpAuthorizeFlows } from './oidc/authorizeFlow';
import { setUpAuthSessionClearing } from './oidc/clearAuthSession';
import { setUpOidcHttpProxy } from './oidc/httpProxy';
import { setUpSignOut } from './oidc/signOut';
import { PageChannels } from './pageChannels';
import { setUpScreenshots } from './screenshots';
import { setUpDesktopSettings } from './settings/desktopSettings';
import { setUpKeepAwake } from './settings/keepAwake';
import { setUpSystemSettings } from './settings/systemSettings';
import type { Shell, ShellOptions } from './shell';
import { setUpShortcuts } from './shortcuts';
import { runStartupMigration, showMigrationDialog } from './startupMigration';
import { setUpTray } from './tray';
import { TrustedShell } from './trustedShell';
import { setUpUpdater } from './update/setUpUpdater';
import { setUpVideoCompression } from './video/setUpVideoCompression';
import { setUpWindows } from './windows/windows';

/** From the start of the process to the main window. Settles when the last dialog of the start is dismissed. */
export async function startShell(platform: Platform, options: ShellOptions): Promise<void> {
  const { app } = platform;
  const lifecycle = new Lifecycle(platform);

  // The name gives the destination of the migration, the plan gives the profile, and the profile keys the lock: so a
  // running instance of the former product keeps this one from copying its profile.
  app.setName(options.config.name);
  const plan = planUserDataMigration(app.directory('appData'), options.config.name, console);
  const migrationPending = plan.action !== 'none';
  if (migrationPending) app.setUserDataDirectory(plan.oldDir);

  if (!app.takeInstanceLock()) {
    await app.whenReady();
    if (decideLockLostAction(plan) === 'dialog-then-quit') await showMigrationDialog(platform, plan, { kind: 'lock' });
    app.quit();
    return;
  }

  app.on('openAddress', (link) => onDeepLink(link, lifecycle.mainWindow));
  const { migrated, dialog } = runStartupMigration(plan);
  if (migrated) {
    lifecycle.restartApp();
    return;
  }

  await app.whenReady();
  setUpJobs(createShell(platform, options, lifecycle), migrationPending);
  // A dialog that came first would end up behind the window.
  if (dialog && (await isShown(lifecycle.mainWindow))) await showMigrationDialog(platform, plan, dialog);
}

function isShown(window: PlatformWindow | undefined): Promise<boolean> {
  return new Promise((resolve) => {
    if (!window) resolve(false);
    window?.once('firstPaint', () => resolve(true));
    window?.once('closed', () => resolve(false));
  });
}

function createShell(platform: Platform, options: ShellOptions, lifecycle: Lifecycle): Shell {
  const devOrigin = parseHttpOrigin(options.devServerUrl);
  const trust = new TrustedShell(platform.windows, { documentUrl: SHELL_DOCUMENT_URL, devOrigin });
  return {
    ...options,
    platform,
    isDevelopment: options.devServerUrl !== undefined,
    userData: platform.app.directory('userData'),
    lifecycle,
    trust,
    channels: new PageChannels(platform.messages, trust),
  };
}

/** Every channel has its handler before the main window starts to load. */
function setUpJobs(shell: Shell, migrationPending: boolean): void {
  const { platform, config } = shell;

  const flows = setUpAuthorizeFlows(shell);
  setUpOidcHttpProxy(shell);
  setUpSignOut(shell);
  setUpAuthSessionClearing(shell);

  setUpKeepAwake(shell);
  setUpSystemSettings(shell);
  const settings = setUpDesktopSettings(shell, () => tray.updateTray());
  const tray = setUpTray(shell, settings);

  const links = setUpExternalLinks(shell);
  setUpDownloads(shell, setUpDownloadSettings(shell, migrationPending));
  setUpVideoCompression(shell);
  setUpNotifications(shell);
  setUpMediaAccess(shell);
  setUpShortcuts(shell, setUpScreenshots(shell));
  const updater = setUpUpdater(shell);

  const { createMainWindow } = setUpWindows(shell, { settings, tray, links, flows, updater });
  createMainWindow();
  platform.app.setModelId(config.appId);
  try {
    settings.applyDesktopSettings();
  } catch (error) {
    // A system that refuses the login item is no reason not to run.
    console.error('[settings] could not be applied:', error);
    tray.updateTray();
  }
}
