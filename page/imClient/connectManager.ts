import type { Cancel, Clock } from './clock';
import type { ImConfig } from './config';
import { type ClientFrame, type ConnectFrame, MessageReasonCode, type ServerFrame } from './frames';
import { Link, type SocketFactory } from './link';
import { Listeners, type Unsubscribe } from './listeners';

export const ConnectStatus = {
  connected: 'connected',
  connecting: 'connecting',
  disconnected: 'disconnected',
  kicked: 'kicked',
} as const;
export type ConnectStatus = (typeof ConnectStatus)[keyof typeof ConnectStatus];

export type ConnectStatusListener = (status: ConnectStatus, reasonCode?: number) => void;

/** The rest of the client, as the connection sees it. It hears of a change before any status listener does. */
export interface Traffic {
  onOpen(uid: string): void;
  onFrame(frame: ServerFrame): void;
  onClose(): void;
}

const FIRST_RETRY_MS = 1000;
const LAST_RETRY_MS = 30_000;
const ADDRESS_WITHIN_MS = 10_000;

/** Keeps one connection up from `connect` until `disconnect`, a kick or a refused token. */
export class ConnectManager {
  readonly #config: ImConfig;
  readonly #clock: Clock;
  readonly #createSocket: SocketFactory;
  readonly #traffic: Traffic;
  readonly #listeners = new Listeners<Parameters<ConnectStatusListener>>();
  readonly #reports: Parameters<ConnectStatusListener>[] = [];
  #status: ConnectStatus = ConnectStatus.disconnected;
  /** The greeting of the running attempt or connection; its identity tells late answers from current ones. */
  #greeting?: ConnectFrame;
  #link?: Link;
  #cancelTimer?: Cancel;
  #retryMs = FIRST_RETRY_MS;

  constructor(config: ImConfig, clock: Clock, createSocket: SocketFactory, traffic: Traffic) {
    this.#config = config;
    this.#clock = clock;
    this.#createSocket = createSocket;
    this.#traffic = traffic;
  }

  get status(): ConnectStatus {
    return this.#status;
  }

  addConnectStatusListener(listener: ConnectStatusListener): Unsubscribe {
    return this.#listeners.add(listener);
  }

  removeConnectStatusListener(listener: ConnectStatusListener): void {
    this.#listeners.remove(listener);
  }

  /** Connects now, also in the pause between two attempts. Does nothing while under way with the same login. */
  connect(): void {
    const { uid, token, deviceFlag } = this.#config;
    if (this.#greeting?.uid === uid && this.#greeting.token === token) return;
    this.#tearDown();
    const greeting: ConnectFrame = { t: 'connect', uid, token, deviceFlag };
    this.#greeting = greeting;
    this.#cancelTimer = this.#clock.after(ADDRESS_WITHIN_MS, () => this.#retryLater());
    this.#report(ConnectStatus.connecting);
    if (this.#greeting === greeting) void this.#askAddress(greeting);
  }

  /** Ends a pause that may take long. An attempt under way goes on, and after it the pauses are short again. */
  hurry(): void {
    if (this.#retryMs <= 2 * FIRST_RETRY_MS) return;
    this.#retryMs = FIRST_RETRY_MS;
    this.connect();
  }

  disconnect(): void {
    this.#end(ConnectStatus.disconnected);
  }

  send(frame: ClientFrame): void {
    this.#link?.send(frame);
  }

  async #askAddress(greeting: ConnectFrame): Promise<void> {
    const stillAsking = () => this.#greeting === greeting && !this.#link;
    try {
      const asked = this.#config.provider.connectAddrCallback?.((address) => {
        if (stillAsking()) this.#open(address, greeting);
      });
      // Without a promise nobody knows whether an address is still to come: the attempt's time limit decides.
      if (!(asked instanceof Promise)) return;
      await asked;
    } catch (error) {
      console.warn('[im] no connect address', error);
    }
    if (stillAsking()) this.#retryLater();
  }

  #open(address: string, greeting: ConnectFrame): void {
    try {
      this.#link = new Link(this.#createSocket(address), greeting, this.#clock, {
        onFrame: (frame) => this.#receive(frame, greeting),
        onLost: () => this.#retryLater(),
      });
      this.#cancelTimer?.();
    } catch (error) {
      console.warn('[im] could not open a socket', error);
      this.#retryLater();
    }
  }

  #receive(frame: ServerFrame, { uid }: ConnectFrame): void {
    if (frame.t === 'kick') {
      this.#end(ConnectStatus.kicked, frame.reasonCode);
    } else if (frame.t !== 'connack') {
      this.#traffic.onFrame(frame);
    } else if (frame.reasonCode === MessageReasonCode.reasonSuccess) {
      this.#retryMs = FIRST_RETRY_MS;
      this.#traffic.onOpen(uid);
      this.#report(ConnectStatus.connected);
    } else if (frame.reasonCode === MessageReasonCode.reasonAuthFail) {
      this.#end(ConnectStatus.disconnected, frame.reasonCode);
    } else {
      this.#retryLater(frame.reasonCode);
    }
  }

  #retryLater(reasonCode?: number): void {
    this.#tearDown();
    const pause = this.#clock.spread?.(this.#retryMs) ?? this.#retryMs;
    // The timer is set first, so that a listener that connects or disconnects cancels it.
    this.#cancelTimer = this.#clock.after(pause, () => this.connect());
    this.#retryMs = Math.min(this.#retryMs * 2, LAST_RETRY_MS);
    this.#report(ConnectStatus.disconnected, reasonCode);
  }

  #end(status: ConnectStatus, reasonCode?: number): void {
    this.#retryMs = FIRST_RETRY_MS;
    this.#tearDown();
    this.#report(status, reasonCode);
  }

  #tearDown(): void {
    this.#cancelTimer?.();
    this.#link?.close();
    this.#link = undefined;
    this.#greeting = undefined;
    this.#traffic.onClose();
  }

  /** A change that a listener causes waits its turn, so that every listener ends on the true status. */
  #report(status: ConnectStatus, reasonCode?: number): void {
    if (status === this.#status) return;
    this.#status = status;
    if (this.#reports.push([status, reasonCode]) > 1) return;
    for (const report of this.#reports) this.#listeners.emit(...report);
    this.#reports.length = 0;
  }
}
