import { randomUUID } from 'node:crypto';
import { readFile, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { XDisplay } from '../linux/XDisplay';
import type { Session } from './Connection';
import { HelperExtension } from './HelperExtension';
import { type BrowserProcess, type LaunchOptions, launchBrowser, MAY_BE_FORBIDDEN, requestAppWindow } from './launch';
import type { TargetInfo } from './protocol';
import { RequestRouter, type Site } from './RequestRouter';
import { createQueue, poll } from './waiting';

export interface BrowserOptions extends Omit<LaunchOptions, 'opensDebugPort'> {
  /** Only these have permissions. */
  ownOrigins: string[];
  allowsDeveloperTools: boolean;
  sites: ReadonlyMap<string, Site>;
  debugPortFile: string | undefined;
}

/** A top-level frame. Its id is also the id of its target. */
export interface Page {
  browser: Browser;
  session: Session;
  frameId: string;
  /** Absent for a hidden page, and without an X server. */
  xWindow?: number | undefined;
}

/** Browsers know different names for the local network, and refuse those that they don't know. */
const PAGE_PERMISSIONS = [
  'microphone',
  'notifications',
  'clipboard-read',
  'clipboard-write',
  'local-network-access',
  'local-network',
  'loopback-network',
];
const START_KEY = '~window';
const WINDOW_WAIT_MS = 30_000;
const EXIT_WAIT_MS = 5000;

/** One run of the browser, from its start to its exit or crash. */
export class Browser {
  readonly root: Session;
  readonly requests: RequestRouter;
  readonly helper: HelperExtension;
  /** Downloads arrive here under made-up names. */
  readonly downloadDirectory: string;
  readonly ended: Promise<'exited' | 'crashed'>;
  readonly #options: BrowserOptions & LaunchOptions;
  readonly #process: BrowserProcess;
  /** By the address with which each window starts. */
  readonly #awaitedWindows = new Map<string, (page: Page) => void>();
  /** What to do when each of these addresses is requested. Kept for good: that may come after the window. */
  readonly #startAddresses = new Map<string, () => void>();
  readonly #oneAtATime = createQueue();

  static async start(options: BrowserOptions): Promise<Browser> {
    const launch = { ...options, opensDebugPort: Boolean(options.debugPortFile) };
    const portFile = join(options.profileDirectory, 'DevToolsActivePort');
    await rm(portFile, { force: true });
    const browser = new Browser(launch, await launchBrowser(launch));
    await browser.#prepare();
    if (options.debugPortFile) await publishPort(portFile, options.debugPortFile);
    return browser;
  }

  private constructor(options: BrowserOptions & LaunchOptions, process: BrowserProcess) {
    this.#options = options;
    this.#process = process;
    this.root = process.connection.root;
    this.requests = new RequestRouter(this.root, options.sites, (address) => {
      this.#startAddresses.get(address)?.();
      return this.#startAddresses.has(address);
    });
    this.helper = new HelperExtension(process.connection, join(options.profileDirectory, 'Helper'));
    this.downloadDirectory = join(options.profileDirectory, 'Incoming');
    this.ended = process.exitCode.then((code) => (code === 0 ? 'exited' : 'crashed'));
    this.root.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => this.#admit(sessionId, targetInfo));
    this.root.once('ended', () => this.#killIfItStays());
  }

  /**
   * Opens a window on an empty document. Its first request is held until the first load replaces it, since nothing
   * else keeps a new window from running a document before the bridge script is in place.
   */
  openWindow(origin: string, display: XDisplay | undefined): Promise<Page> {
    return this.#oneAtATime(async () => {
      const { pid } = this.#process.child;
      const known = (await display?.windowsOf(pid)) ?? [];
      const page = await this.#requestWindow(`${origin}/?${START_KEY}=${randomUUID()}`);
      const findNew = async () => (await display?.windowsOf(pid))?.find((id) => !known.includes(id));
      return { ...page, xWindow: display && (await poll(findNew, 1000)) };
    });
  }

  async openHiddenPage(): Promise<Page> {
    const hidden = { url: 'about:blank', hidden: true, background: true };
    const { targetId } = await this.root.send('Target.createTarget', hidden);
    const { sessionId } = await this.root.send('Target.attachToTarget', { targetId, flatten: true });
    return { browser: this, session: this.#process.connection.session(sessionId), frameId: targetId };
  }

  async closePage({ frameId }: Page): Promise<void> {
    await this.root.send('Target.closeTarget', { targetId: frameId }).catch(() => {});
  }

  /** For the commands that the browser takes from a page only. */
  async withHiddenPage(job: (session: Session) => Promise<unknown>): Promise<void> {
    const page = await this.openHiddenPage();
    await job(page.session).finally(() => this.closePage(page));
  }

  async stop(): Promise<void> {
    this.root.post('Browser.close');
    this.#killIfItStays();
    await this.ended;
  }

  async #prepare(): Promise<void> {
    // What this doesn't name is denied, to every origin and without a question.
    this.root.post('Browser.grantPermissions', { permissions: [] });
    for (const origin of this.#options.ownOrigins) {
      for (const name of PAGE_PERMISSIONS) {
        this.root.post('Browser.setPermission', { permission: { name }, setting: 'granted', origin });
      }
    }
    await rm(this.downloadDirectory, { recursive: true, force: true });
    await Promise.all([
      this.requests.start(),
      this.root.send('Browser.setDownloadBehavior', {
        behavior: 'allowAndName',
        downloadPath: this.downloadDirectory,
        eventsEnabled: true,
      }),
      this.root.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: false,
        flatten: true,
        filter: [{ type: 'page' }],
      }),
      this.#options.allowsDeveloperTools || this.#closeDeveloperTools(),
    ]);
  }

  /** As soon as they open: the page can't hold their keys back while a frame has the focus. */
  async #closeDeveloperTools(): Promise<void> {
    for (const event of ['Target.targetCreated', 'Target.targetInfoChanged'] as const) {
      this.root.on(event, ({ targetInfo: { targetId, url } }) => {
        if (url.startsWith('devtools:')) this.root.post('Target.closeTarget', { targetId });
      });
    }
    await this.root.send('Target.setDiscoverTargets', { discover: true });
  }

  #requestWindow(address: string): Promise<Page> {
    const lifetime = new AbortController();
    let timer: NodeJS.Timeout;
    let stopListening: () => void;
    return new Promise<Page>((resolve, reject) => {
      // A load that came before the window's own first request would be replaced by it.
      const isHeld = new Promise<void>((held) => this.#startAddresses.set(address, held));
      this.#awaitedWindows.set(address, (page) => void isHeld.then(() => resolve(page)));
      timer = setTimeout(() => reject(new Error(`The browser opened no window.\n${MAY_BE_FORBIDDEN}`)), WINDOW_WAIT_MS);
      requestAppWindow(this.#options, address, lifetime.signal).catch(reject);
      stopListening = this.root.once('ended', () => {
        reject(new Error('The browser has gone.'));
        lifetime.abort();
      });
    }).finally(() => {
      clearTimeout(timer);
      stopListening();
      this.#awaitedWindows.delete(address);
    });
  }

  /** A page that nobody asked for is a pop-up: it sends no request and is closed. */
  #admit(sessionId: string, { targetId, type, url }: TargetInfo): void {
    if (type !== 'page' || url.startsWith('devtools:')) return;
    const page = { browser: this, session: this.#process.connection.session(sessionId), frameId: targetId };
    const deliver = this.#awaitedWindows.get(url);
    if (deliver) {
      deliver(page);
    } else {
      this.requests.guard(page.session, { owns: (frameId) => frameId === targetId, allows: () => false });
      void this.closePage(page);
    }
  }

  #killIfItStays(): void {
    const timer = setTimeout(() => this.#process.child.kill('SIGKILL'), EXIT_WAIT_MS);
    void this.ended.then(() => clearTimeout(timer));
  }
}

async function publishPort(browserFile: string, file: string): Promise<void> {
  const readPort = async () => /^(\d+)\n/.exec(await readFile(browserFile, 'utf8').catch(() => ''))?.[1];
  await writeFile(`${file}.tmp`, (await poll(readPort, 10_000)) ?? '');
  await rename(`${file}.tmp`, file);
}
