import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { errorText, MessageRouter } from '../common/MessageRouter';
import { LinuxApplication } from '../linux/LinuxApplication';
import { breakSingletonLock, otherComputerOn } from '../linux/singletonLock';
import { XDisplay } from '../linux/XDisplay';
import { hasZenity, zenityError } from '../linux/zenity';
import type { Platform, WindowOptions } from '../types';
import type { BrowserOptions } from './Browser';
import { BrowserHost } from './BrowserHost';
import { ChromiumDesktop } from './ChromiumDesktop';
import { ChromiumSession } from './ChromiumSession';
import { ChromiumWindow } from './ChromiumWindow';
import { type PageFiles, servePageFile } from './pageFiles';
import type { Site } from './RequestRouter';
import { ScreenCapture } from './tools/ScreenCapture';
import { ToolDialogs } from './tools/ToolDialogs';
import { TOOL_ORIGIN, ToolWindows } from './tools/ToolWindows';
import { wordsFor } from './tools/words';

export interface PlatformOptions {
  /** The origin under which the packaged page is served to the platform's windows, and to nobody else. */
  pageOrigin: string;
  pageFiles: PageFiles;
  version: string;
  /** The development server, in a development run only. Its page gets the permissions of the packaged one. */
  developmentOrigin?: string;
  /**
   * For tests only. Opens a DevTools port on the loopback address and writes its number to this file, anew after each
   * start of the browser. Any local process can take over the page through that port.
   */
  debugPortFile?: string;
}

/**
 * The platform for Linux: Node.js and the installed Chromium. It reads from the environment:
 *
 * - `XDG_CONFIG_HOME`: the application-data directory.
 * - `ZUNO_BROWSER`: the browser's program, when it isn't one of the usual names on the path.
 */
export function createPlatform(options: PlatformOptions): Platform {
  const { pageOrigin, pageFiles, version, developmentOrigin, debugPortFile } = options;
  const packaged = developmentOrigin === undefined;
  const messages = new MessageRouter();
  const app = new LinuxApplication({ packaged, version, makeWindow, shutDown: () => host.stop() });
  const { windows } = app;

  let connectedDisplay: Promise<XDisplay | undefined> | undefined;
  const display = () => (connectedDisplay ??= XDisplay.connect());

  const words = wordsFor(app.locale());

  /** A browser, and the small windows that it shows. */
  function makeBrowserHost(options: () => Promise<Pick<BrowserOptions, 'profileDirectory' | 'debugPortFile'>>) {
    const host: BrowserHost = new BrowserHost(async () => ({
      ...(await options()),
      ownOrigins: [pageOrigin, TOOL_ORIGIN, ...(packaged ? [] : [developmentOrigin])],
      allowsDeveloperTools: !packaged,
      sites: new Map<string, Site>([
        [pageOrigin, (address, range) => servePageFile(pageFiles, address, range)],
        [TOOL_ORIGIN, (address) => tools.serve(address)],
      ]),
    }));
    host.once('failed', (error) => {
      console.error('[platform]', errorText(error));
      app.exitAfter(hasZenity() ? zenityError(app.name, errorText(error)) : Promise.resolve(), 1);
    });
    const tools = new ToolWindows({ host, display, words });
    return { host, tools, dialogs: new ToolDialogs(tools, words) };
  }

  const { host, tools, dialogs } = makeBrowserHost(async () => {
    await app.whenReady();
    const profileDirectory = app.browserProfileDirectory();
    await askAboutOtherComputer(profileDirectory);
    return { profileDirectory, debugPortFile: app.lostLock ? undefined : debugPortFile };
  });

  /** The browser would ask by itself, but in words that say nothing of this program. */
  async function askAboutOtherComputer(profileDirectory: string): Promise<void> {
    const name = otherComputerOn(profileDirectory);
    if (name === undefined) return;
    const aside = makeBrowserHost(async () => ({
      profileDirectory: app.temporaryProfileDirectory(),
      debugPortFile: undefined,
    }));
    const { button } = await aside.dialogs.ask(undefined, {
      title: app.name,
      message: `${words.otherComputer} ${name}`,
      detail: words.otherComputerDetail,
      buttons: [words.cancel, words.start],
      defaultButton: 0,
      cancelButton: 0,
    });
    await aside.host.stop();
    if (button === 1) breakSingletonLock(profileDirectory);
    else app.exit(0);
  }

  const session = new ChromiumSession({
    host,
    contents: () => [windows.focused() ?? [], windows.all()].flat().map((window) => window.contents),
    downloadsDirectory: () => app.directory('downloads'),
    askForPath: (contents, defaultPath) => dialogs.chooseSavePath(windows.of(contents), defaultPath),
  });

  const askForCapturePath = (name: string) => dialogs.chooseSavePath(undefined, join(app.directory('downloads'), name));
  const desktop = new ChromiumDesktop({
    host,
    display,
    applicationName: () => app.name,
    words,
    createCaptureTool: () =>
      new ScreenCapture({
        display,
        tools,
        words,
        askForPath: askForCapturePath,
        tellFailure: () => void dialogs.showError(words.capture, words.captureFailed),
      }),
    menusChanged() {
      for (const window of windows.all()) window.refreshMenu();
    },
  });

  function makeWindow(options: WindowOptions): ChromiumWindow {
    return new ChromiumWindow(options, {
      host,
      display,
      origin: pageOrigin,
      messages,
      words,
      bridgeSource: options.bridge ? readFileSync(options.bridge.scriptPath, 'utf8') : '',
      menus: { application: () => desktop.applicationMenu, shortcuts: () => desktop.shortcuts },
      startDownload: (address, contents) => session.startDownload(address, contents),
      // With another window the program is still of use.
      failed: (error) => windows.all().length === 1 && host.emit('failed', error),
    });
  }

  return { system: 'linux', app, windows, messages, session, dialogs, desktop };
}
