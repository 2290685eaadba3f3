/*
 * Turns reports of the IM connection into three fields that a view reads, and notifies the view
 * after each change. A report first ends all measuring that belonged to the former status, then
 * resets the fields, and starts probing anew if the connection is up. At most one probe counts at
 * a time, and its abort controller also tells whether its answer is still wanted. Listening starts
 * on mounting, and unmounting ends both the listening and the probing.
 */
import { ConnectStatus } from '@/imClient/connectManager';
import {
  addImConnectStatusListener,
  getImConnectStatus,
  reconnectImWhenNotConnected,
} from '@/imClient/connectStatusListener';
import type { ImClient } from '@/imClient/ImClient';
import { APIClient } from '../rest/apiClient';
import { apiFetch } from '../rest/apiFetch';
import { buildUrl } from '../rest/http';
import { keepFresh } from '../timing/keepFresh';
import { ProviderListener } from '../viewModel/providerListener';
import { currentImRuntime } from './currentImRuntime';

const PROBE_INTERVAL_MS = 5000;

/**
 * Only when it settles matters, not with what: resolving gives a latency, rejecting gives none.
 */
type Probe = (signal: AbortSignal) => Promise<unknown>;

/**
 * Follows the IM connection and, while it is up, times a request to the service every few seconds, as long as the window
 * is in use.
 */
export class ConnectionStatusVM extends ProviderListener {
  status: ConnectStatus;
  /** Milliseconds; none before the first answer and after a failed probe. */
  latency: number | undefined;
  connectedSince: number | undefined;
  readonly #im: ImClient;
  readonly #probe: Probe;
  #stopListening: (() => void) | undefined;
  #stopMeasuring: (() => void) | undefined;
  /**
   * Set exactly while a probe is unanswered, which is how the next one knows that it failed.
   */
  #runningProbe: AbortController | undefined;

  constructor(im: ImClient = currentImRuntime(), probe: Probe = probeHealth) {
    super();
    this.#im = im;
    this.#probe = probe;
    // Gives the first drawing a status before any report has come.
    this.status = getImConnectStatus(im);
  }

  override didMount(): void {
    this.#stopListening = addImConnectStatusListener(this.#im, (status) => this.#onStatus(status));
  }

  override didUnMount(): void {
    this.#stopListening?.();
    this.#stopProbing();
  }

  reconnect(): void {
    reconnectImWhenNotConnected(this.#im, this.status);
  }

  #onStatus(status: ConnectStatus): void {
    const connected = status === ConnectStatus.connected;
    // Comes before the new start, or a second report of connected would leave the former interval
    // running beside the new one.
    this.#stopProbing();
    this.status = status;
    this.latency = undefined;
    this.connectedSince = connected ? Date.now() : undefined;
    if (connected) {
      this.#stopMeasuring = keepFresh(PROBE_INTERVAL_MS, () => void this.#measure());
      // Brings the first figure without waiting out an interval.
      void this.#measure();
    }
    this.notifyListener();
  }

  #stopProbing(): void {
    this.#stopMeasuring?.();
    this.#runningProbe?.abort();
    this.#runningProbe = undefined;
  }

  async #measure(): Promise<void> {
    // A probe still unanswered has failed. Left open, such requests would use up the connections to the service.
    if (this.#runningProbe) {
      this.#runningProbe.abort();
      this.#setLatency(undefined);
    }
    const running = new AbortController();
    this.#runningProbe = running;
    const start = Date.now();
    // A failure becomes undefined here, so a rejected probe goes the same way as an answered one.
    const latency = await this.#probe(running.signal).then(
      () => Date.now() - start,
      () => undefined,
    );
    // A late answer must touch nothing, since the field may hold a newer probe by now. One sent at
    // 5 s and given up at 10 s may still answer at 12 s.
    if (running.signal.aborted) return;
    this.#runningProbe = undefined;
    this.#setLatency(latency);
  }

  #setLatency(latency: number | undefined): void {
    this.latency = latency;
    this.notifyListener();
  }
}

/**
 * Without a fresh check at the server, a cached response would pass for a fast service.
 */
function probeHealth(signal: AbortSignal): Promise<Response> {
  return apiFetch(buildUrl({ url: '/health', baseURL: APIClient.shared.config.apiURL }), { cache: 'no-cache', signal });
}
