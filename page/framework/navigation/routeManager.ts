import type { ReactNode } from 'react';
import { captureShellDocumentUrl, isShellDocument } from '../desktop/shellDocument';
import { EndpointCategory, EndpointID } from '../registry/endpointKeys';
import { EndpointManager } from '../registry/endpointManager';
import { ListenerList } from '../registry/listenerList';
import { ensureSessionSid, stripSessionSidFromUrl } from '../session/sessionScope';

/**
 * Asked before the back or forward button leads to `path`. It lets the move pass by answering true or by calling
 * `proceed` at once. Otherwise the move is undone, and repeated when `proceed` is called later.
 */
export type HistoryGuard = (path: string, proceed: () => void) => boolean;

/** One leading slash, no trailing one, no query, no fragment. */
export function normalizeRoutePath(path: string | null | undefined): string {
  const bare = (path ?? '').trim().replace(/[?#].*/s, '');
  return (bare.startsWith('/') ? bare : `/${bare}`).replace(/\/+$/, '') || '/';
}

/** The routes of the main menus. `currentPath` is the truth; the address follows it where it can. */
export class RouteManager {
  static readonly shared = new RouteManager(EndpointManager.shared);

  currentPath = '/';
  /** Receives the view of a path after a history move. */
  onContent: ((view: ReactNode) => void) | undefined;

  readonly #registry: EndpointManager;
  readonly #hostShells = new Map<string, () => ReactNode>();
  readonly #historyListeners = new ListenerList<[path: string]>();
  #guard: HistoryGuard | undefined;
  #replaying = false;

  constructor(registry: EndpointManager) {
    this.#registry = registry;
  }

  /** Takes the session id and the path from the address and follows the history. Answers how to stop. */
  start(): () => void {
    if (!globalThis.window) return () => {};
    captureShellDocumentUrl();
    ensureSessionSid();
    stripSessionSidFromUrl();
    this.currentPath = this.addressPath();

    const page = window;
    const onPopState = (event: Event) => this.#onHistoryMove(event);
    const onPageShow = () => this.renderCurrentPath(this.addressPath());
    page.addEventListener('popstate', onPopState);
    page.addEventListener('pageshow', onPageShow);
    return () => {
      page.removeEventListener('popstate', onPopState);
      page.removeEventListener('pageshow', onPageShow);
    };
  }

  /** The route that the address names. Read this, not `location`: the shell's document has its route in memory. */
  addressPath(): string {
    return hasRouteInAddress() ? normalizeRoutePath(location.pathname) : this.currentPath;
  }

  register(path: string, factory: (param: never) => ReactNode, options: { hostShell?: () => ReactNode } = {}): void {
    const route = normalizeRoutePath(path);
    this.#registry.setMethod(EndpointID.routePrefix + route, factory, { category: EndpointCategory.routes });
    if (options.hostShell) this.#hostShells.set(route, options.hostShell);
    else this.#hostShells.delete(route);
  }

  get(path: string, param?: unknown): ReactNode {
    return this.#registry.invoke<ReactNode>(EndpointID.routePrefix + normalizeRoutePath(path), param);
  }

  /** Makes the path current and writes it into the address, there with its query. Never throws. */
  syncPath(path: string, mode: 'push' | 'replace' = 'push'): void {
    this.currentPath = normalizeRoutePath(path);
    const address = this.currentPath + (/\?[^#]*/.exec(path)?.[0] ?? '');
    if (hasRouteInAddress() && location.pathname + location.search !== address) this.#writeAddress(mode, address);
  }

  renderCurrentPath(path: string, param?: unknown): void {
    this.currentPath = normalizeRoutePath(path);
    const hostShell = this.#hostShells.get(this.currentPath);
    const view = hostShell ? hostShell() : this.get(this.currentPath, param);
    if (view) this.onContent?.(view);
  }

  /**
   * The router has the page's only history listener, because listeners on the window run in order of registration
   * whatever their phase: a later one could not hold a move back. Answers the removal.
   */
  setHistoryGuard(guard: HistoryGuard): () => void {
    this.#guard = guard;
    return () => {
      if (this.#guard === guard) this.#guard = undefined;
    };
  }

  /** Hears of every back or forward move that the guard let pass. Answers the removal. */
  addHistoryListener(listener: (path: string) => void): () => void {
    return this.#historyListeners.add(listener);
  }

  #onHistoryMove(event: Event): void {
    const path = this.addressPath();
    if (this.#mayMoveTo(path)) {
      this.renderCurrentPath(path);
      this.#historyListeners.call(path);
    } else {
      event.stopImmediatePropagation();
      this.#writeAddress('push');
    }
  }

  #mayMoveTo(path: string): boolean {
    const isReplay = this.#replaying;
    this.#replaying = false;
    if (isReplay || !this.#guard || path === this.currentPath) return true;

    let verdict: 'open' | 'passed' | 'held' = 'open';
    const allowed = this.#guard(path, () => {
      if (verdict === 'held') {
        this.#replaying = true;
        history.back();
      }
      verdict = 'passed';
    });
    verdict = allowed || verdict !== 'open' ? 'passed' : 'held';
    return verdict === 'passed';
  }

  #writeAddress(mode: 'push' | 'replace', address = this.currentPath): void {
    try {
      history[mode === 'push' ? 'pushState' : 'replaceState']({}, '', address);
    } catch {
      // An address that cannot change must not stop a menu click half-way.
    }
  }
}

/** A reload of the shell's document under a pushed path would ask for a file that does not exist. */
function hasRouteInAddress(): boolean {
  return Boolean(globalThis.location) && !isShellDocument();
}
