import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { readlink } from 'node:fs/promises';
import { connect } from 'node:net';
import { join, resolve } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { text } from 'node:stream/consumers';
import { setTimeout as delay } from 'node:timers/promises';
import { findProgram } from '../linux/programs';
import { userLocale, utf8Environment } from '../linux/userEnvironment';
import { Connection } from './Connection';
import { setPreferences } from './preferences';

/** On Ubuntu `chromium-browser` only starts the snap, so it comes last. */
const PROGRAM_NAMES = ['chromium', 'google-chrome-stable', 'google-chrome', 'chromium-browser'];

/** The browser itself refuses to ask for this port, so nothing leaves it. */
const NOWHERE = 'https://127.0.0.1:1';

/** For a failure that the browser says nothing about. */
export const MAY_BE_FORBIDDEN =
  'A policy of this computer may forbid remote debugging or developer tools, which this program needs.';

const FLAGS = [
  // By this name, which must be ASCII, the desktop groups the windows.
  '--class=Zuno',
  // Without it a window opens nearly as high as the screen. KDE then maximises it, and no later size undoes that.
  '--window-size=640,480',
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  // Some components are asked for all the same, and so are the accounts of a user who has none here. The plain flag for
  // the latter's address would show a warning bar.
  `--component-updater=url-source=${NOWHERE}`,
  `--gaia-config-contents={"urls":{"gaia_url":{"url":"${NOWHERE}"}}}`,
  '--disable-sync',
  '--disable-quic',
  '--disable-pinch',
  '--password-store=basic',
  '--hide-crash-restore-bubble',
  '--autoplay-policy=no-user-gesture-required',
  // Web storage would reach the disk up to a minute late, and a shutdown doesn't wait for it: whoever had signed out
  // would be signed in again.
  '--enable-aggressive-domstorage-flushing',
  // A minimised chat must keep its heartbeat.
  '--disable-background-timer-throttling',
  // No previewed file takes the focus by its script. Later versions refuse that unasked.
  '--enable-features=BlockingFocusWithoutUserActivation',
  // A document that comes back from the cache would not run the bridge script again. A spare renderer, for a page of
  // another site, would start beside that of the first window and then lie idle. The last two ask the browser's maker.
  '--disable-features=BackForwardCache,SpareRendererForSitePerProcess,Translate,MediaRouter,OptimizationHints,NetworkTimeServiceQuerying',
];

/** The exit codes of a browser that found its profile in use. */
const PROFILE_IN_USE = [0, 21, 24];
const PROFILE_WAIT_MS = 10_000;

export interface LaunchOptions {
  profileDirectory: string;
  opensDebugPort: boolean;
}

export interface BrowserProcess {
  child: ChildProcess;
  connection: Connection;
  /** Null after a signal. */
  exitCode: Promise<number | null>;
}

export async function launchBrowser(options: LaunchOptions): Promise<BrowserProcess> {
  const deadline = Date.now() + PROFILE_WAIT_MS;
  for (;;) {
    try {
      setPreferences(options.profileDirectory);
    } catch (error) {
      // A full disk must not keep the program from starting.
      console.warn('[browser] its preferences cannot be set:', error);
    }
    const browser = spawnBrowser(options);
    try {
      await browser.connection.root.send('Browser.getVersion');
      return browser;
    } catch {
      // After a restart the last run's browser may still be saving the profile.
      const code = await browser.exitCode;
      const isBusy = code !== null && PROFILE_IN_USE.includes(code);
      if (!isBusy || Date.now() > deadline) {
        throw new Error(
          `The browser ended at its start with code ${code}. Run ${browserProgram()} in a terminal to see why.\n${MAY_BE_FORBIDDEN}`,
        );
      }
      await delay(100);
    }
  }
}

/**
 * A window without tabs and address bar can only be asked for by a second start, which hands its command line to the
 * running browser and ends. That takes as long as the first start, so the command line is handed over directly.
 */
export async function requestAppWindow(options: LaunchOptions, address: string, signal: AbortSignal): Promise<void> {
  const { profileDirectory } = options;
  const command = [browserProgram(), ...commonArguments(options), `--app=${address}`] as const;
  if (await handOver(profileDirectory, command)) return;
  // This browser keeps its door elsewhere. Should it have gone meanwhile, the start would become one of its own.
  const [program, ...args] = command;
  await once(spawn(program, args, { cwd: profileDirectory, env: utf8Environment(), stdio: 'ignore', signal }), 'exit');
}

/** Says what a second start says to the browser that holds the profile. */
async function handOver(profileDirectory: string, command: readonly string[]): Promise<boolean> {
  try {
    // The link leads to a short path: that of the profile may be longer than a socket's can be.
    const door = connect(await readlink(join(profileDirectory, 'SingletonSocket')));
    door.end(['START', profileDirectory, ...command].join('\0'));
    return (await text(door)) === 'ACK';
  } catch {
    return false;
  }
}

function spawnBrowser(options: LaunchOptions): BrowserProcess {
  const own = ['--remote-debugging-pipe', '--no-startup-window', '--enable-unsafe-extension-debugging'];
  if (options.opensDebugPort) own.push('--remote-debugging-port=0');
  const child = spawn(browserProgram(), [...commonArguments(options), ...own], {
    // A browser that can't use its download folder writes into the current one, which must not be the user's.
    cwd: options.profileDirectory,
    env: browserEnvironment(),
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
  });
  return {
    child,
    connection: new Connection(child.stdio[3] as Writable, child.stdio[4] as Readable),
    exitCode: new Promise((done) => child.once('exit', done).once('error', () => done(null))),
  };
}

function commonArguments({ profileDirectory }: LaunchOptions): string[] {
  return [
    `--user-data-dir=${profileDirectory}`,
    ...FLAGS,
    // Debian's browser speaks English to every page until a package with its own texts is installed.
    `--accept-lang=${userLocale()}`,
    // Only X11 lets a program place, size and raise its windows.
    process.env.DISPLAY ? '--ozone-platform=x11' : '--ozone-platform=wayland',
    // The browser refuses to sandbox itself as root; the second flag hides its warning bar.
    ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
  ];
}

/**
 * In these languages GTK reaches an input method through the X server unless one is named to it, and what is typed fast
 * gets mixed up. Desktops on Wayland name it only in `XMODIFIERS`. In others a named one would change the dead keys.
 */
function browserEnvironment(): NodeJS.ProcessEnv {
  const environment = utf8Environment();
  const { GTK_IM_MODULE, LC_ALL, LC_CTYPE, LANG, XMODIFIERS = '' } = environment;
  const method = /^@im=(fcitx|ibus)/.exec(XMODIFIERS)?.[1];
  const isConcerned = /^(ja|ko|th|zh)/.test(LC_ALL || LC_CTYPE || LANG || '');
  return method && isConcerned && !GTK_IM_MODULE ? { ...environment, GTK_IM_MODULE: method } : environment;
}

function browserProgram(): string {
  const program = process.env.ZUNO_BROWSER || PROGRAM_NAMES.map(findProgram).find(Boolean);
  if (!program) throw new Error('Chromium is not installed. Install it, or name its program in ZUNO_BROWSER.');
  // The browser starts in another folder than this process.
  return program.includes('/') ? resolve(program) : program;
}
