import type { Cancel, Clock } from './clock';
import { parseForeignJson, writeJson } from './foreignJson';
import { type ClientFrame, type ConnectFrame, isJsonObject, MAX_FRAME_BYTES, type ServerFrame } from './frames';

/** As much of a web socket as the client needs. */
export interface ImSocket {
  send(text: string): void;
  close(): void;
  addEventListener(type: 'open' | 'close' | 'error', listener: () => void): void;
  addEventListener(type: 'message', listener: (event: { data: unknown }) => void): void;
}

export type SocketFactory = (address: string) => ImSocket;

interface LinkEvents {
  onFrame(frame: ServerFrame): void;
  /** At most once, and never after `close`. */
  onLost(): void;
}

const PING_AFTER_MS = 15_000;
const ANSWER_WITHIN_MS = 10_000;
const LOOK_AT_CLOCK_EVERY_MS = 3000;
/** A hidden page's timers can be late by a minute. */
const SLEPT_MS = 120_000;

/** Only that is certain: a browser also counts as online where no service can be reached. */
export const isOffline = () => globalThis.navigator?.onLine === false;

/** The life of one socket: it greets the server, reads frames, and notices when the other end has gone silent. */
export class Link {
  readonly #socket: ImSocket;
  readonly #clock: Clock;
  readonly #events: LinkEvents;
  #closed = false;
  #heard = false;
  #cancelTimer?: Cancel;

  constructor(socket: ImSocket, greeting: ConnectFrame, clock: Clock, events: LinkEvents) {
    this.#socket = socket;
    this.#clock = clock;
    this.#events = events;
    socket.addEventListener('open', () => this.send(greeting));
    socket.addEventListener('message', ({ data }) => this.#read(data));
    socket.addEventListener('close', () => this.#lose());
    socket.addEventListener('error', () => this.#lose());
    this.#expectAnswer();
  }

  /** Throws for a frame that can't be written. */
  send(frame: ClientFrame): void {
    const text = writeJson(frame);
    if (isTooBig(text)) throw new RangeError('The frame is too big for the server');
    if (!this.#closed) this.#socket.send(text);
  }

  close(): void {
    this.#closed = true;
    this.#cancelTimer?.();
    this.#socket.close();
  }

  #read(data: unknown): void {
    if (this.#closed) return;
    this.#heard = true;
    const frame = parseFrame(data);
    if (frame) this.#events.onFrame(frame);
    else console.warn('[im] dropped an unreadable frame');
  }

  /** Any frame counts as the answer: behind a burst of messages the pong itself may be long in coming. */
  #expectAnswer(): void {
    this.#heard = false;
    this.#wait(ANSWER_WITHIN_MS, () => {
      if (this.#heard) this.#wait(PING_AFTER_MS, () => this.#ping());
      else this.#lose();
    });
  }

  /**
   * Timers stand still while the computer sleeps, and afterwards nobody is left at the other end. When the clock is set
   * back, whatever is measured at a connection has to be measured again.
   */
  #wait(ms: number, run: () => void): void {
    const startedAt = this.#clock.now();
    const step = Math.min(ms, LOOK_AT_CLOCK_EVERY_MS);
    this.#cancelTimer = this.#clock.after(step, () => {
      const byClock = this.#clock.now() - startedAt;
      const passed = Math.max(step, byClock);
      if (Math.abs(byClock) > SLEPT_MS) this.#lose();
      else if (passed < ms) this.#wait(ms - passed, run);
      else run();
    });
  }

  #ping(): void {
    this.#expectAnswer();
    this.send({ t: 'ping' });
  }

  #lose(): void {
    if (this.#closed) return;
    this.close();
    this.#events.onLost();
  }
}

/** A code unit takes at most three bytes, so ordinary frames need no counting. */
function isTooBig(text: string): boolean {
  return text.length * 3 > MAX_FRAME_BYTES && new TextEncoder().encode(text).length > MAX_FRAME_BYTES;
}

function parseFrame(data: unknown): ServerFrame | undefined {
  try {
    const frame = parseForeignJson(String(data));
    return isFrame(frame) ? frame : undefined;
  } catch {
    return undefined;
  }
}

/** The server's own fields are trusted. What other people wrote lies in `payload`, which is decoded with care. */
function isFrame(value: unknown): value is ServerFrame {
  return isJsonObject(value) && typeof value.t === 'string';
}
