/*
 * Reads and removes the browser's cookies, clears its caches, and turns its download events into
 * download objects for the shell. A download starts either from a page or through `startDownload`,
 * which sends a hidden page to the address; both ways meet in `#begin`, which finds the contents
 * it belongs to and announces it. From then on the browser's `guid` links progress events to the
 * running download. The listeners are set up anew for each browser that the host starts.
 */
import { basename, join } from 'node:path';
import { matchesCookie } from '../common/cookies';
import { Emitter } from '../common/Emitter';
import type { BrowsingSession, Contents, Cookie, CookieFilter, SessionEvents } from '../types';
import type { Browser } from './Browser';
import type { BrowserHost } from './BrowserHost';
import type { ChromiumContents } from './ChromiumContents';
import { ChromiumDownload } from './ChromiumDownload';
import type { Header, ProtocolEvents, StoredCookie } from './protocol';

interface SessionSurroundings {
  host: BrowserHost;
  /** The contents of all windows, those with the focus first. */
  contents(): ChromiumContents[];
  downloadsDirectory(): string;
  askForPath(contents: Contents, defaultPath: string): Promise<string | undefined>;
}

/** A download that the shell has asked for and that has not yet begun. */
interface Request {
  contents: Contents;
  redirectChain: string[];
  /**
   * Called by `#begin`, so that the waiting `#fetch` can go on to close its hidden page.
   */
  begun(): void;
}

export class ChromiumSession extends Emitter<SessionEvents> implements BrowsingSession {
  readonly #surroundings: SessionSurroundings;
  /** By the frame that fetches each. */
  readonly #requests = new Map<string, Request>();
  /**
   * By the browser's `guid`; an entry stays until its download has emitted `done`.
   */
  readonly #running = new Map<string, ChromiumDownload>();

  constructor(surroundings: SessionSurroundings) {
    super();
    this.#surroundings = surroundings;
    surroundings.host.on('started', (browser) => {
      browser.root.on('Browser.downloadWillBegin', (event) => this.#begin(browser, event));
      browser.root.on('Browser.downloadProgress', (event) => this.#running.get(event.guid)?.progress(event));
      browser.root.once('ended', () => {
        // No more progress can come from this browser, and without an outcome `finish` would wait
        // forever.
        for (const download of this.#running.values()) download.endFetch('interrupted');
      });
    });
  }

  async cookies(filter: CookieFilter): Promise<Cookie[]> {
    return (await this.#stored(filter)).map(({ name, domain, path, secure }) => ({ name, domain, path, secure }));
  }

  async removeCookie(address: string, name: string): Promise<void> {
    const doomed = (await this.#stored({ address })).filter((cookie) => cookie.name === name);
    const browser = await this.#surroundings.host.browser();
    // Cookies are listed through the browser's own session but deleted through a page's. The
    // partition key goes along, since cookies may otherwise agree in name, domain and path.
    await browser.withHiddenPage(async (session) => {
      for (const { domain, path, partitionKey } of doomed) {
        await session.send('Network.deleteCookies', { name, domain, path, partitionKey });
      }
    });
  }

  async clearCache(): Promise<void> {
    const browser = await this.#surroundings.host.browser();
    await browser.withHiddenPage((session) => session.send('Network.clearBrowserCache'));
  }

  async clearAuthCache(): Promise<void> {
    await (await this.#surroundings.host.browser()).helper.clearAuthCache();
  }

  /** A hidden page goes to the address, so that a failure can't replace the document of a window. */
  startDownload(address: string, contents: Contents): void {
    // `#fetch` adds redirects to this same array, so a download that fails before it begins still
    // reports the hops it took.
    const request = { contents, redirectChain: [address], begun() {} };
    this.#fetch(address, request).catch(() => {
      // For a path of `/files/report.pdf` the name is `report.pdf`; an address that can't be
      // parsed gives an empty name.
      const name = basename(URL.parse(address)?.pathname ?? '');
      this.#announce(new ChromiumDownload(request.redirectChain, name), contents);
    });
  }

  async #fetch(address: string, request: Request): Promise<void> {
    const browser = await this.#surroundings.host.browser();
    const page = await browser.openHiddenPage();
    // Whichever comes first counts: the browser announces the download, or the page ends without
    // one.
    const hasBegun = new Promise<boolean>((resolve) => {
      request.begun = () => resolve(true);
      page.session.once('ended', () => resolve(false));
    });
    // This must precede the navigation, because `#begin` looks the request up by its frame as soon
    // as the download is announced.
    this.#requests.set(page.frameId, request);
    browser.requests.guard(page.session, {
      owns: (frameId) => frameId === page.frameId,
      allows(hop) {
        if (hop.isRedirect) request.redirectChain.push(hop.address);
        return true;
      },
      // A status of 200 becomes an attachment, while 404 is refused, so that an error page isn't
      // saved as the file.
      answered: ({ status, headers }) => (status < 300 ? asAttachment(headers) : 'refuse'),
    });
    try {
      const { isDownload } = await page.session.send('Page.navigate', { url: address });
      // The error leads to the `catch` in `startDownload`, which announces a download that has
      // already failed.
      if (!isDownload || !(await hasBegun)) throw new Error('The download did not begin');
    } finally {
      this.#requests.delete(page.frameId);
      await browser.closePage(page);
    }
  }

  #begin(browser: Browser, { frameId, guid, url, suggestedFilename }: ProtocolEvents['Browser.downloadWillBegin'][0]) {
    const stop = () => browser.root.post('Browser.cancelDownload', { guid });
    const request = this.#requests.get(frameId);
    const candidates = this.#surroundings.contents();
    // A frame that no window owns falls to the first contents in the list, those with the focus if
    // there are any.
    const pageContents = candidates.find((contents) => contents.ownsFrame(frameId)) ?? candidates[0];
    const contents = request?.contents ?? pageContents;
    // Without any contents there is nobody to announce the download to, so it is cancelled.
    if (!contents) return stop();

    request?.begun();
    const redirectChain = request?.redirectChain ?? pageContents?.redirectChainTo(url) ?? [url];
    const transfer = { file: join(browser.downloadDirectory, guid), stop };
    const download = new ChromiumDownload(redirectChain, suggestedFilename, transfer);
    // Registered before it is announced, so that progress events find it and `done` can remove it
    // again.
    this.#running.set(guid, download);
    download.once('done', () => this.#running.delete(guid));
    this.#announce(download, contents);
  }

  #announce(download: ChromiumDownload, contents: Contents): void {
    const { askForPath, downloadsDirectory } = this.#surroundings;
    // Listeners hear of the download before `finish` runs, which asks for a path only if none has
    // been set by then.
    this.emit('download', download, contents);
    void download.finish(() =>
      askForPath(contents, download.dialogPath ?? join(downloadsDirectory(), basename(download.suggestedName))),
    );
  }

  async #stored(filter: CookieFilter): Promise<StoredCookie[]> {
    const { root } = await this.#surroundings.host.browser();
    return (await root.send('Storage.getCookies')).cookies.filter((cookie) => matchesCookie(cookie, filter));
  }
}

/** Makes the browser save what it would otherwise show, and keeps the name that the server suggests. */
function asAttachment(headers: Header[]): Header[] {
  const isDisposition = ({ name }: Header) => name.toLowerCase() === 'content-disposition';
  // Everything from the first semicolon on is kept: `inline; filename="a.pdf"` becomes
  // `attachment; filename="a.pdf"`, and a missing header becomes plain `attachment`.
  const parameters = /;.*/s.exec(headers.find(isDisposition)?.value ?? '')?.[0] ?? '';
  return [
    ...headers.filter((header) => !isDisposition(header)),
    { name: 'Content-Disposition', value: `attachment${parameters}` },
  ];
}
