import { Emitter, passes } from '../common/Emitter';
import type { MessageRouter } from '../common/MessageRouter';
import { type Contents, type ContentsEvents, LOAD_ABORTED, type Sender } from '../types';
import { MemoryBridgeHost } from './MemoryBridgeHost';

/** How the network answers an address. By default every address loads with status 200. */
export type Reply = { status: number } | { redirect: string } | { errorCode: number } | 'never';

let lastId = 0;

export class MemoryContents extends Emitter<ContentsEvents> implements Contents {
  readonly id = ++lastId;
  /** The addresses that the shell asked to load. */
  readonly loads: string[] = [];
  readonly reloads: { ignoreCache: boolean }[] = [];
  readonly requestedDownloads: string[] = [];
  /** The events that the shell sent. */
  readonly sent: { channel: string; payload: unknown }[] = [];
  zoomFactor = 1;
  hasUnsavedInput = false;
  developerToolsOpen = false;
  /** Replace it to play servers. It is asked after the shell's current turn. */
  network: (address: string) => Reply = () => ({ status: 200 });
  /** What the bridge script of the current document works with. Each document has its own. */
  bridgeHost: MemoryBridgeHost;
  readonly #messages: MessageRouter;
  readonly #bridgeArguments: string[];
  #destroyed = false;
  #currentLoad = 0;

  constructor(messages: MessageRouter, bridgeArguments: string[]) {
    super();
    this.#messages = messages;
    this.#bridgeArguments = bridgeArguments;
    this.bridgeHost = this.#newDocument('');
  }

  async load(address: string): Promise<void> {
    this.loads.push(address);
    const load = ++this.#currentLoad;
    await Promise.resolve();
    const outcome = load === this.#currentLoad && !this.#destroyed ? this.#fetch(address) : 'failed';
    if (outcome === 'pending') await new Promise<void>((resolve) => this.once('destroyed', resolve));
    if (outcome !== 'loaded') throw new Error('The load failed');
  }

  reload({ ignoreCache = false } = {}): void {
    this.reloads.push({ ignoreCache });
  }

  address(): string {
    return this.bridgeHost.documentAddress;
  }

  isDestroyed(): boolean {
    return this.#destroyed;
  }

  setZoomFactor(factor: number): void {
    this.zoomFactor = factor;
  }

  async asksBeforeLeaving(): Promise<boolean> {
    return this.hasUnsavedInput;
  }

  async endHang(): Promise<void> {}

  openDeveloperTools(): void {
    this.developerToolsOpen = true;
  }

  startDownload(address: string): void {
    this.requestedDownloads.push(address);
  }

  send(channel: string, payload?: unknown): void {
    if (this.#destroyed) return;
    this.sent.push({ channel, payload: structuredClone(payload) });
    this.bridgeHost.receive(channel, structuredClone(payload));
  }

  /** The page sets its own address. Tells whether a new document came of it. */
  navigate(address: string): boolean {
    return this.#allows('willNavigate', address) && this.#fetch(address) === 'loaded';
  }

  /** The page sends a message. */
  sendFromPage(channel: string, ...values: unknown[]): void {
    this.bridgeHost.send(channel, ...values);
  }

  /** The page makes a request. */
  invoke(channel: string, ...values: unknown[]): Promise<unknown> {
    return this.bridgeHost.invoke(channel, ...values);
  }

  /** A request from a subframe, or from a document that has been replaced. */
  invokeFrom(frame: Sender['frame'], channel: string, ...values: unknown[]): Promise<unknown> {
    return this.#messages.request({ contents: this, frame }, channel, values);
  }

  destroy(): void {
    this.#destroyed = true;
    this.emit('destroyed');
  }

  #fetch(address: string): 'loaded' | 'failed' | 'pending' {
    const reply = this.network(address);
    if (reply === 'never') return 'pending';
    if ('redirect' in reply)
      return this.#allows('willRedirect', reply.redirect) ? this.#fetch(reply.redirect) : 'failed';
    if ('errorCode' in reply) {
      this.#commit('about:blank', 0);
      this.emit('loadFailed', { code: reply.errorCode, address, isMainFrame: true });
      return 'failed';
    }
    this.#commit(address, reply.status);
    if (!this.#destroyed) this.emit('loadFinished');
    return 'loaded';
  }

  #allows(event: 'willNavigate' | 'willRedirect', address: string): boolean {
    const allowed = passes(({ cancel }) => this.emit(event, { address, isMainFrame: true, cancel }));
    if (this.#destroyed) return false;
    if (!allowed) this.emit('loadFailed', { code: LOAD_ABORTED, address, isMainFrame: true });
    return allowed;
  }

  #commit(address: string, status: number): void {
    this.bridgeHost = this.#newDocument(address);
    this.emit('navigated', { address, isMainFrame: true, status });
  }

  #newDocument(address: string): MemoryBridgeHost {
    const host: MemoryBridgeHost = new MemoryBridgeHost(address, this.#bridgeArguments, this.#messages, () => ({
      contents: this,
      frame: host === this.bridgeHost && !this.#destroyed ? 'top' : 'gone',
    }));
    return host;
  }
}
