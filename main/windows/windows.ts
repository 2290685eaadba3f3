/*
 * Creates the windows and connects them with the events of the program. Main and further windows
 * share one construction and differ in their session id, their title and what closing them does.
 * Each then loads the development server or, behind its guards, the packaged page. The handlers
 * for a second launch and for the dock icon go by "lifecycle.mainWindow", which is set as soon as
 * a main window is created.
 */
import type { PlatformWindow, WindowOptions } from '@platform/types';
import { IPC_QUIT_APP, IPC_RESTART_APP, IPC_WINDOW_IS_FOCUSED } from '@shared/channels';
import { SHELL_DOCUMENT_URL } from '@shared/shellDocument';
import { DEV_ORIGIN_FLAG, SHELL_FILE_FLAG } from '@shared/shellTrust';
import { parseHttpOrigin } from '../addresses';
import type { ExternalLinks } from '../links/externalLinks';
import { mainMenu } from '../menus';
import type { AuthorizeFlows } from '../oidc/authorizeFlow';
import type { CurrentSettings } from '../settings/desktopSettings';
import type { Shell } from '../shell';
import type { ShellTray } from '../tray';
import type { Updater } from '../update/setUpUpdater';
import { bringToFront } from './bringToFront';
import { attachCloseBehavior } from './closeBehavior';
import { attachEntryGuard } from './entryGuard';
import { attachExitGuard } from './exitGuard';
import { attachFileRootGuard } from './fileRootGuard';
import { loadPage, shellPageUrl } from './loadPage';
import { reloadShell } from './reloadShell';
import { getRandomSid, mainWindowSid } from './sessionId';

interface Collaborators {
  settings: CurrentSettings;
  tray: ShellTray;
  links: ExternalLinks;
  flows: AuthorizeFlows;
  updater: Updater;
}

function getWindowConfig({ platform, bridgeScript, devServerUrl, isDevelopment }: Shell): WindowOptions {
  // The bridge script gets the address of the shell page as an argument, and the development
  // origin only in a development run.
  const bridgeArguments = [SHELL_FILE_FLAG + SHELL_DOCUMENT_URL];
  if (isDevelopment) bridgeArguments.push(DEV_ORIGIN_FLAG + parseHttpOrigin(devServerUrl));
  return {
    width: 1200,
    height: 800,
    minWidth: 960,
    minHeight: 600,
    autoHideMenuBar: platform.system === 'windows',
    bridge: { scriptPath: bridgeScript, arguments: bridgeArguments },
    developerTools: isDevelopment,
  };
}

export function setUpWindows(shell: Shell, collaborators: Collaborators): { createMainWindow(): void } {
  const { platform, channels, lifecycle, trust, config, devServerUrl } = shell;
  const { settings, tray, links, flows, updater } = collaborators;
  const isMac = platform.system === 'macos';
  // One menu serves all windows, so its actions are told which window they are for.
  const menu = mainMenu(shell, {
    createNewWindow,
    reloadShell: (window, ignoreCache) => reloadShell(shell, flows, window, ignoreCache),
  });

  /** It stays hidden until there is something to see, so that no blank window flashes. */
  function createWindow(): PlatformWindow {
    const window = platform.windows.create(getWindowConfig(shell));
    // Attached before any address is loaded, so that the first load is seen too.
    trust.trackTrustedShellDocument(window);
    links.attachExternalLinkRouter(window);
    window.center();
    // On macOS the menu belongs to the program and is set with the main window. Elsewhere each
    // window carries it.
    if (!isMac) window.setMenuBar(menu);
    // Runs at every load, with the zoom that is set at that time. The window may be gone before
    // its page has loaded.
    window.contents.on('loadFinished', () => {
      if (!window.isDestroyed()) window.contents.setZoomFactor(settings.current().zoomFactor);
    });
    // Only the first time: a later paint must not pull the window to the front.
    window.once('firstPaint', () => bringToFront(window));
    return window;
  }

  function loadPackagedPage(window: PlatformWindow, sid: string): void {
    // Listeners run in the order in which they were attached, so the exit guard still finds the
    // sign-on armed when the sign-on's own watch would end it. The page is loaded last, with
    // everything in place.
    attachExitGuard(window, { trust, flows, links });
    flows.registerOidcReturnRedirect(window, sid);
    attachFileRootGuard(window);
    attachEntryGuard(window, trust, sid);
    loadPage(window, shellPageUrl({ sid }));
  }

  function staysInBackground(): boolean {
    const { closeBehavior, showOnTray } = settings.current();
    // A hidden window needs a way back. The dock icon is one on macOS; elsewhere it takes a tray
    // icon that really exists, not just the setting for it.
    return closeBehavior === 'background' && (isMac || (showOnTray && tray.exists()));
  }

  function createMainWindow(): void {
    const window = createWindow();
    // Set before the page loads, so that a second launch or a click on the dock icon meanwhile
    // finds this window and makes no other.
    lifecycle.mainWindow = window;
    window.once('firstPaint', () => window.setTitle(config.name));
    attachCloseBehavior(shell, window, staysInBackground);
    platform.desktop.setApplicationMenu(menu);
    updater.checkUpdate(window, { acceptsLoss: lifecycle.acceptsLoss, quitApp: lifecycle.forceQuitApp });
    if (devServerUrl) loadPage(window, devServerUrl);
    else loadPackagedPage(window, mainWindowSid(shell.userData));
  }

  function createNewWindow(): void {
    const window = createWindow();
    // This id isn't stored. The window therefore shares no login with the main window, and its id
    // isn't used again at the next start.
    const sid = getRandomSid();
    if (devServerUrl) loadPage(window, shellPageUrl({ sid }, devServerUrl));
    else loadPackagedPage(window, sid);
  }

  // A window counts as focused only if the user can see it, so a hidden or minimized one answers
  // false.
  channels.handle(
    IPC_WINDOW_IS_FOCUSED,
    (window) => window.isFocused() && window.isVisible() && !window.isMinimized(),
    () => false,
  );
  channels.on(IPC_RESTART_APP, lifecycle.restartApp);
  channels.on(IPC_QUIT_APP, lifecycle.askAndQuit);

  platform.app.on('secondInstance', () => {
    // Another window may have outlived the main one, because it would have lost something.
    const [other] = lifecycle.forceQuit ? [] : platform.windows.all();
    // The main window goes first. During a forced quit no other window is considered, which leads
    // to the restart below if the main one is gone.
    const window = lifecycle.mainWindow ?? other;
    if (window) {
      bringToFront(window);
      // It may be why the user starts the program again.
      void window.contents.endHang().catch(() => {});
    }
    // This process is just ending, and the launch has already given way to it: the user would be left with nothing.
    else if (!isMac || lifecycle.forceQuit) platform.app.restartAfterExit();
  });
  // Makes a main window if there is none, even while further windows are open. One that is merely
  // hidden is shown again and keeps its page.
  platform.app.on('activate', () => {
    if (!lifecycle.mainWindow) createMainWindow();
    else if (!lifecycle.mainWindow.isVisible()) lifecycle.mainWindow.show();
  });
  // A program on macOS stays in the dock without windows, and the handler above makes a new one
  // when it is needed.
  platform.app.on('allWindowsClosed', () => {
    if (!isMac) platform.app.quit();
  });

  return { createMainWindow };
}
