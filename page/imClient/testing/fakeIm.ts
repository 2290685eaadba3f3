import { EventEmitter } from 'node:events';
import type { Cancel, Clock } from '../clock';
import type { ClientFrame, SendFrame, ServerFrame, WireMessage } from '../frames';
import { ImClient } from '../ImClient';
import type { ImSocket } from '../link';

export class FakeClock implements Clock {
  spread?: Clock['spread'];
  #now = 1_700_000_000_000;
  readonly #timers = new Set<{ at: number; run(): void }>();

  get pendingTimers(): number {
    return this.#timers.size;
  }

  now(): number {
    return this.#now;
  }

  after(ms: number, run: () => void): Cancel {
    const timer = { at: this.#now + ms, run };
    this.#timers.add(timer);
    return () => this.#timers.delete(timer);
  }

  /** The time goes on, and what is left of each timer stays. */
  sleep(ms: number): void {
    this.#now += ms;
    for (const timer of this.#timers) timer.at += ms;
  }

  advance(ms: number): void {
    const end = this.#now + ms;
    const next = () => [...this.#timers].filter(({ at }) => at <= end).sort((a, b) => a.at - b.at)[0];
    for (let timer = next(); timer; timer = next()) {
      this.#timers.delete(timer);
      this.#now = timer.at;
      timer.run();
    }
    this.#now = end;
  }
}

/** A socket whose other end the test plays. It answers pings by itself until it is made `silent`. */
export class FakeSocket implements ImSocket {
  readonly #events = new EventEmitter();
  readonly address: string;
  readonly written: ClientFrame[] = [];
  closed = false;
  silent = false;

  constructor(address: string) {
    this.address = address;
  }

  get sent(): SendFrame[] {
    return this.written.filter((frame) => frame.t === 'send');
  }

  send(text: string): void {
    const frame: ClientFrame = JSON.parse(text);
    this.written.push(frame);
    if (frame.t === 'ping' && !this.silent) this.receive({ t: 'pong' });
  }

  close(): void {
    this.closed = true;
  }

  addEventListener(type: string, listener: (event: { data: unknown }) => void): void {
    this.#events.on(type, listener);
  }

  /** Opens and answers the greeting. */
  accept(reasonCode = 1): void {
    this.#events.emit('open');
    this.receive({ t: 'connack', reasonCode });
  }

  receive(frame: ServerFrame | string): void {
    this.#events.emit('message', { data: typeof frame === 'string' ? frame : JSON.stringify(frame) });
  }

  deliver(fields: Partial<WireMessage> = {}): void {
    this.receive({ t: 'message', ...wireMessage(fields) });
  }

  acknowledge(
    { clientSeq, clientMsgNo }: { clientSeq: number; clientMsgNo: string },
    messageSeq: number,
    reasonCode = 1,
  ) {
    const messageId = `id${messageSeq}`;
    this.receive({ t: 'sendack', clientSeq, clientMsgNo, messageId, messageSeq, timestamp: 1_700_000_500, reasonCode });
  }

  drop(): void {
    this.#events.emit('close');
  }
}

/** A text of "bo" in the group "g1", unless the fields say otherwise. */
export function wireMessage(fields: Partial<WireMessage> = {}): WireMessage {
  const seq = fields.message_seq ?? 1;
  return {
    message_idstr: `id${seq}`,
    message_seq: seq,
    client_msg_no: `no${seq}`,
    from_uid: 'bo',
    channel_id: 'g1',
    channel_type: 2,
    timestamp: 1_700_000_000 + seq,
    header: { red_dot: 1 },
    payload: { type: 1, content: `text ${seq}` },
    ...fields,
  };
}

/** A client on fake sockets and a fake clock, not yet connected. */
export function createFakeIm(uid = 'ann') {
  const clock = new FakeClock();
  const sockets: FakeSocket[] = [];
  const im = new ImClient({
    clock,
    createSocket(address) {
      const socket = new FakeSocket(address);
      sockets.push(socket);
      return socket;
    },
  });
  im.config.uid = uid;
  im.config.token = `token of ${uid}`;
  im.config.provider.connectAddrCallback = (deliver) => deliver('ws://im.test');

  function latestSocket(): FakeSocket {
    const socket = sockets.at(-1);
    if (!socket) throw new Error('The client has opened no socket');
    return socket;
  }

  /** Connects at once and answers the socket. */
  function connect(): FakeSocket {
    im.connect();
    latestSocket().accept();
    return latestSocket();
  }

  return { im, clock, sockets, latestSocket, connect };
}
