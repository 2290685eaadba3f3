import type { Session } from './Connection';
import type { Served } from './pageFiles';
import type { Header, PausedRequest } from './protocol';

/** Answers the requests to one origin that exists inside this platform only. */
export type Site = (address: string, range: string | undefined) => Served | Promise<Served>;

/** Watches the documents that some frames load. */
export interface DocumentGuard {
  owns(frameId: string): boolean;
  /** Asked for the first request and for each redirect, before anything is sent. */
  allows(request: { address: string; frameId: string; isRedirect: boolean }): boolean;
  /** Hears the final answer. It may refuse it or give it other headers. */
  answered?(answer: { frameId: string; status: number; headers: Header[] }): Header[] | 'refuse' | undefined;
  /** Hears that no answer came. It may refuse the error page that the browser would show instead. */
  failed?(request: { address: string; frameId: string }): 'refuse' | undefined;
}

const REDIRECT_STATUSES = [301, 302, 303, 307, 308];

/** Sees every request for a document and every request to an own site. */
export class RequestRouter {
  readonly #root: Session;
  readonly #sites: ReadonlyMap<string, Site>;
  readonly #guards = new Set<DocumentGuard>();
  readonly #isHeld: (address: string) => boolean;

  constructor(root: Session, sites: ReadonlyMap<string, Site>, isHeld: (address: string) => boolean) {
    this.#root = root;
    this.#sites = sites;
    this.#isHeld = isHeld;
    root.on('Fetch.requestPaused', (paused) => this.#route(paused));
  }

  async start(): Promise<void> {
    const ownSites = [...this.#sites.keys()].map((origin) => ({ urlPattern: `${origin}/*` }));
    await this.#root.send('Fetch.enable', { patterns: [...ownSites, { urlPattern: '*', resourceType: 'Document' }] });
  }

  /** The guard stays as long as the session. */
  guard(session: Session, guard: DocumentGuard): void {
    this.#guards.add(guard);
    session.once('ended', () => this.#guards.delete(guard));
  }

  #route(paused: PausedRequest): void {
    const { requestId, frameId, request } = paused;
    if (this.#isHeld(request.url)) return;
    const isDocument = paused.resourceType === 'Document';
    const guard = isDocument ? [...this.#guards].find((g) => g.owns(frameId)) : undefined;
    // The browser takes some addresses that can't be parsed here.
    const site = this.#sites.get(URL.parse(request.url)?.origin ?? '');

    if (paused.responseStatusCode !== undefined || paused.responseErrorReason) {
      this.#passAnswer(paused, guard);
    } else if (guard && !guard.allows({ address: request.url, frameId, isRedirect: !!paused.redirectedRequestId })) {
      this.#refuse(requestId);
    } else if (site) {
      void this.#serve(paused, site, guard);
    } else {
      this.#root.post('Fetch.continueRequest', { requestId, interceptResponse: isDocument });
    }
  }

  #passAnswer(paused: PausedRequest, guard: DocumentGuard | undefined): void {
    const { requestId, frameId, responseStatusCode: status, responseHeaders: headers = [] } = paused;
    let verdict: Header[] | 'refuse' | undefined;
    if (status !== undefined) {
      if (!REDIRECT_STATUSES.includes(status)) verdict = guard?.answered?.({ frameId, status, headers });
      else if (headers.some(leadsOffTheWeb)) verdict = 'refuse';
    } else if (paused.responseErrorReason !== 'Aborted') {
      verdict = guard?.failed?.({ address: paused.request.url, frameId });
    }
    if (verdict === 'refuse') this.#refuse(requestId);
    else if (!verdict) this.#root.post('Fetch.continueRequest', { requestId });
    else this.#root.post('Fetch.continueResponse', { requestId, responseCode: status, responseHeaders: verdict });
  }

  async #serve({ requestId, frameId, request }: PausedRequest, site: Site, guard?: DocumentGuard): Promise<void> {
    const served = await site(request.url, request.headers.Range ?? request.headers.range);
    const headers = Object.entries(served.headers).map(([name, value]) => ({ name, value }));
    const verdict = guard?.answered?.({ frameId, status: served.status, headers });
    if (verdict === 'refuse') return this.#refuse(requestId);
    const answer = { responseCode: served.status, responseHeaders: verdict ?? headers };
    await this.#root
      .send('Fetch.fulfillRequest', { requestId, ...answer, body: served.body?.toString('base64') ?? '' })
      .catch(() => this.#refuse(requestId));
  }

  /** As "aborted", which is the one failure that leaves the old document in place. */
  #refuse(requestId: string): void {
    this.#root.post('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
  }
}

/** The browser would hand such a redirect to another program, and no guard would hear of it. */
function leadsOffTheWeb({ name, value }: Header): boolean {
  return name.toLowerCase() === 'location' && !/^https?:$/.test(URL.parse(value, 'https://relative')?.protocol ?? '');
}
