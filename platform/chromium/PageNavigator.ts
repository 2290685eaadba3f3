import { type Emitter, passes } from '../common/Emitter';
import { type ContentsEvents, LOAD_ABORTED } from '../types';
import type { Page } from './Browser';
import type { Frame } from './protocol';
import type { DocumentGuard } from './RequestRouter';
import { createRecoveryBudget } from './waiting';

/** The code of `loadFailed` for every failure but a cancelled load. */
const LOAD_FAILED = -2;

/** A window that the browser blocks doesn't use its gesture up, so one click could ask for any number. */
const WINDOW_INTERVAL_MS = 1000;

/** By then there may be memory again, without which a page can't live. */
const LATE_RELOAD_MS = 60_000;

interface CommittedDocument {
  loaderId: string;
  failed: boolean;
  loaded: boolean;
}

const withoutFragment = (address: string) => (URL.parse(address)?.href ?? address).replace(/#.*/, '');

/** Follows one page from document to document, and raises the events of its contents. */
export class PageNavigator implements DocumentGuard {
  address = '';
  /** The addresses of the last main-frame request, from the first one to the last redirect. */
  redirectChain: string[] = [];
  readonly #page: Page;
  readonly #events: Emitter<ContentsEvents>;
  readonly #subframes = new Set<string>();
  /** What the shell has asked for and the browser has not yet requested. */
  readonly #shellLoads = new Set<string>();
  #status = 0;
  #lastWindowAt = Number.NEGATIVE_INFINITY;
  #isShellLoad = false;
  #document: CommittedDocument | undefined;
  #lateReload: NodeJS.Timeout | undefined;
  #awaited: { loaderId: string; settle(loaded: boolean): void } | undefined;

  constructor(page: Page, events: Emitter<ContentsEvents>, onPaint: () => void) {
    this.#page = page;
    this.#events = events;
    const { browser, session, frameId } = page;
    const mayRecover = createRecoveryBudget();
    browser.requests.guard(session, this);

    session.on('Page.frameAttached', (frame) => this.#subframes.add(frame.frameId));
    session.on('Page.frameDetached', (frame) => frame.reason === 'remove' && this.#subframes.delete(frame.frameId));
    session.on('Page.frameNavigated', ({ frame }) => this.#committed(frame));
    session.on('Page.navigatedWithinDocument', (frame) => {
      if (frame.frameId === frameId) this.address = frame.url;
    });
    session.on('Page.lifecycleEvent', ({ loaderId, name }) => {
      if (loaderId !== this.#document?.loaderId) return;
      if (name === 'load') this.#loaded(this.#document);
      if (name === 'load' || name === 'firstContentfulPaint') onPaint();
    });
    session.on('Page.windowOpen', ({ url, userGesture }) => userGesture && this.#requestWindow(url));
    session.on('Inspector.targetCrashed', () => {
      clearTimeout(this.#lateReload);
      if (mayRecover()) this.reload(false);
      else this.#lateReload = setTimeout(() => this.reload(false), LATE_RELOAD_MS).unref();
    });
    session.once('ended', () => {
      clearTimeout(this.#lateReload);
      this.#awaited?.settle(false);
    });
  }

  async start(): Promise<void> {
    const { session } = this.#page;
    await Promise.all([session.send('Page.enable'), session.send('Page.setLifecycleEventsEnabled', { enabled: true })]);
  }

  async load(address: string): Promise<void> {
    this.#shellLoads.add(withoutFragment(address));
    const { loaderId, errorText } = await this.#page.session.send('Page.navigate', { url: address });
    if (errorText) throw new Error(`The load failed: ${errorText}`);
    if (!loaderId || (this.#document?.loaderId === loaderId && this.#document.loaded)) return;
    this.#awaited?.settle(false);
    const loaded = await new Promise<boolean>((settle) => {
      this.#awaited = { loaderId, settle };
    });
    if (!loaded) throw new Error('The load was cut short');
  }

  reload(ignoreCache: boolean): void {
    if (this.address) this.#shellLoads.add(withoutFragment(this.address));
    this.#page.session.post('Page.reload', { ignoreCache });
  }

  owns(frameId: string): boolean {
    return frameId === this.#page.frameId || this.#subframes.has(frameId);
  }

  allows({ address, frameId, isRedirect }: Parameters<DocumentGuard['allows']>[0]): boolean {
    const isMainFrame = frameId === this.#page.frameId;
    if (isMainFrame) {
      this.redirectChain = isRedirect ? [...this.redirectChain, address] : [address];
      this.#status = 0;
      if (!isRedirect) this.#isShellLoad = this.#shellLoads.delete(address);
      if (!isRedirect && this.#isShellLoad) return true;
    }
    const event = isRedirect ? 'willRedirect' : 'willNavigate';
    const allowed = passes(({ cancel }) => this.#events.emit(event, { address, isMainFrame, cancel }));
    if (!allowed) this.#events.emit('loadFailed', { code: LOAD_ABORTED, address, isMainFrame });
    return allowed;
  }

  answered({ frameId, status }: { frameId: string; status: number }): undefined {
    if (frameId === this.#page.frameId) this.#status = status;
  }

  /** A page that can't reach the address it wanted to leave for stays, with all that the user has typed. */
  failed({ address, frameId }: { address: string; frameId: string }): 'refuse' | undefined {
    if (frameId !== this.#page.frameId || this.#isShellLoad) return undefined;
    this.#events.emit('loadFailed', { code: LOAD_FAILED, address, isMainFrame: true });
    return 'refuse';
  }

  /** What the injected script couldn't catch: the wish of a frame or a form, or of a script that went around it. */
  #requestWindow(address: string): void {
    if (performance.now() - this.#lastWindowAt < WINDOW_INTERVAL_MS) return;
    this.#lastWindowAt = performance.now();
    this.#events.emit('windowRequested', address);
  }

  #committed({ id, loaderId, url, urlFragment = '', unreachableUrl }: Frame): void {
    const isMainFrame = id === this.#page.frameId;
    const address = url + urlFragment;
    if (isMainFrame) {
      clearTimeout(this.#lateReload);
      this.address = unreachableUrl ?? address;
      this.#document = { loaderId, failed: Boolean(unreachableUrl), loaded: false };
      if (this.#awaited?.loaderId !== loaderId) this.#awaited?.settle(false);
    }
    // The browser's error page commits under an address of its own, so it is never taken for the page that failed.
    this.#events.emit('navigated', { address, isMainFrame, status: isMainFrame ? this.#status : 0 });
    if (unreachableUrl) this.#events.emit('loadFailed', { code: LOAD_FAILED, address: unreachableUrl, isMainFrame });
  }

  #loaded(document: CommittedDocument): void {
    document.loaded = true;
    if (this.#awaited?.loaderId === document.loaderId) this.#awaited.settle(true);
    if (!document.failed) this.#events.emit('loadFinished');
  }
}
