import { setTimeout as delay } from 'node:timers/promises';
import { Emitter } from '../common/Emitter';
import type { MessageRouter } from '../common/MessageRouter';
import type { Contents, ContentsEvents } from '../types';
import type { Page } from './Browser';
import { DocumentLink, type LinkSetup, type Notice } from './DocumentLink';
import type { DocumentMenu } from './injected/wire';
import { PageNavigator } from './PageNavigator';

/** What contents need of their window. */
export interface ContentsOwner {
  messages: MessageRouter;
  /** Settles once the contents are attached to a page. */
  page(): Promise<Page>;
  notice(notice: Notice): void;
  painted(): void;
  startDownload(address: string): void;
}

/** A page that hangs, or is only coming back after a crash, can't be asked. */
const ANSWER_WITHIN_MS = 1000;
/** No honest work keeps a page from answering for so long. */
const HANGS_AFTER_MS = 5000;

let lastId = 0;

/** Contents outlive the browser: after a crash they are attached to a new page. */
export class ChromiumContents extends Emitter<ContentsEvents> implements Contents {
  readonly id = ++lastId;
  /** What the window was opened for, and comes back to after a crash. */
  firstAddress: string | undefined;
  readonly #owner: ContentsOwner;
  #navigator: PageNavigator | undefined;
  #link: DocumentLink | undefined;
  /** The browser asks the user something, and the page waits for the answer. */
  #isAsking = false;
  #destroyed = false;

  constructor(owner: ContentsOwner) {
    super();
    this.#owner = owner;
  }

  /** Without `setup` nothing is injected into the page's documents. */
  async attach(page: Page, setup: LinkSetup | undefined): Promise<void> {
    this.#isAsking = false;
    page.session.on('Page.javascriptDialogOpening', () => (this.#isAsking = true));
    page.session.on('Page.javascriptDialogClosed', () => (this.#isAsking = false));
    this.#navigator = new PageNavigator(page, this, () => this.#owner.painted());
    this.#link = new DocumentLink(page, {
      notice: (notice) => this.#notice(notice),
      request: (channel, values) => this.#owner.messages.request(this.#sender(), channel, values),
    });
    await Promise.all([this.#navigator.start(), setup && this.#link.install(setup)]);
  }

  async load(address: string): Promise<void> {
    this.firstAddress ??= address;
    const { session } = await this.#owner.page();
    await this.#navigator?.load(address);
    // A mouse's back button must not lead to the pages of a sign-on that is over.
    session.post('Page.resetNavigationHistory');
  }

  reload({ ignoreCache = false } = {}): void {
    this.#navigator?.reload(ignoreCache);
  }

  address(): string {
    return this.#navigator?.address ?? '';
  }

  isDestroyed(): boolean {
    return this.#destroyed;
  }

  setZoomFactor(factor: number): void {
    this.#withPage('zoom', async ({ browser, session, frameId }) => {
      // The browser remembers the zoom of an origin and announces each change, so it is left alone when it is right.
      const { cssVisualViewport } = await session.send('Page.getLayoutMetrics');
      if (Math.abs((cssVisualViewport.zoom ?? 1) - factor) < 0.001) return;
      const { windowId } = await browser.root.send('Browser.getWindowForTarget', { targetId: frameId });
      await browser.helper.setZoom(windowId, factor);
    });
  }

  async asksBeforeLeaving(): Promise<boolean> {
    const asks = this.#owner
      .page()
      .then(({ session }) =>
        session.evaluate<boolean>(`!dispatchEvent(new Event('beforeunload', { cancelable: true }))`),
      );
    return Promise.race([asks.catch(() => false), delay(ANSWER_WITHIN_MS, false)]);
  }

  async endHang(): Promise<void> {
    const { session } = await this.#owner.page();
    const answered = session.evaluate('true').catch(() => true);
    const hangs = !(await Promise.race([answered, delay(HANGS_AFTER_MS, false)]));
    // It would never get to a reload, but comes back from a crash.
    if (hangs && !this.#isAsking) session.post('Page.crash');
  }

  openDeveloperTools(): void {
    this.#withPage('open the developer tools', ({ browser, frameId }) =>
      browser.root.send('Target.openDevTools', { targetId: frameId }),
    );
  }

  startDownload(address: string): void {
    this.#owner.startDownload(address);
  }

  send(channel: string, payload?: unknown): void {
    if (!this.#destroyed) this.#link?.send({ kind: 'event', channel, payload });
  }

  showMenu(menu: DocumentMenu): void {
    this.#link?.send({ kind: 'menu', menu });
  }

  ownsFrame(frameId: string): boolean {
    return this.#navigator?.owns(frameId) ?? false;
  }

  /** The way by which the page's last navigation came to this address. */
  redirectChainTo(address: string): string[] {
    const chain = this.#navigator?.redirectChain;
    return chain?.at(-1) === address ? chain : [address];
  }

  destroy(): void {
    this.#destroyed = true;
    this.emit('destroyed');
  }

  #sender() {
    return { contents: this, frame: this.#destroyed ? 'gone' : 'top' } as const;
  }

  #notice(notice: Notice): void {
    if (notice.kind === 'message') this.#owner.messages.deliver(this.#sender(), notice.channel, notice.values);
    else if (notice.kind === 'newWindow') this.emit('windowRequested', notice.address);
    else if (notice.kind === 'download') this.startDownload(notice.address);
    else this.#owner.notice(notice);
  }

  #withPage(purpose: string, job: (page: Page) => Promise<unknown>): void {
    this.#owner
      .page()
      .then(job)
      .catch((error) => this.#destroyed || console.warn(`[platform] could not ${purpose}:`, error));
  }
}
