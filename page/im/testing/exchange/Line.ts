import { EventEmitter } from 'node:events';
import type { Clock } from '@/imClient/clock';
import type { Random } from '../../conversation/testing/seededRandom';
import type { PlayedService } from './servicePart';
import type { VirtualTime } from './VirtualTime';

/** How the lines of everybody are at the moment. */
export interface Weather {
  isStormy: boolean;
}

const LONGEST_OUTAGE_MS = 40_000;
const LONGEST_UPLOAD_MS = 35_000;
/** How long one end may take to notice that the other has gone. */
const UNNOTICED_MS = 12_000;

/**
 * The way from one page to the service. In a storm requests, answers and frames overtake each other or get lost, and a
 * socket can break without either end being told. Only within one socket does the order stay.
 */
export class Line {
  readonly #time: VirtualTime;
  readonly #random: Random;
  readonly #service: PlayedService;
  readonly #weather: Weather;
  readonly #sockets = new Set<PageSocket>();
  #isDown = false;
  #hasPage = true;
  /** What has happened since the computer fell asleep. */
  #missed?: (() => unknown)[];

  constructor(time: VirtualTime, random: Random, service: PlayedService, weather: Weather) {
    this.#time = time;
    this.#random = random;
    this.#service = service;
    this.#weather = weather;
  }

  readonly fetch = async (url: string, init: RequestInit = {}): Promise<Response> => {
    try {
      await this.#travel(init.signal);
      // What a page has only begun to send ends with it, unless it asked for more.
      if (!this.#hasPage && !init.keepalive) return new Promise(() => {});
      const isSlow = url.includes('/file/store/') && this.#weather.isStormy && this.#random.chance(0.3);
      if (isSlow) await this.#time.wait(this.#random.below(LONGEST_UPLOAD_MS));
      const { text, ...answer } = await this.#time.during(this.#service.answer(url, init));
      await this.#travel(init.signal);
      return { ...answer, ok: answer.status < 300, statusText: '', text: async () => text } as unknown as Response;
    } finally {
      await new Promise<void>(this.reach);
    }
  };

  /** The page's own time, which stands still while the computer sleeps, and ends with the page. */
  readonly clock: Clock = {
    now: () => this.#time.now(),
    after: (ms, run) => {
      let isCancelled = false;
      const cancel = this.#time.after(ms, () => this.reach(() => isCancelled || run()));
      return () => {
        isCancelled = true;
        cancel();
      };
    },
  };

  /** Whatever happens to the page: a sleeping one hears of it when it wakes, and one that has gone never. */
  readonly reach = (hear: () => unknown): void => {
    if (this.#missed) this.#missed.push(hear);
    else if (this.#hasPage) hear();
  };

  get isAsleep(): boolean {
    return this.#missed !== undefined;
  }

  readonly openSocket = (): PageSocket => {
    const socket = new PageSocket(this.#time, () => this.#latency(), this.reach);
    this.#sockets.add(socket);
    this.#time.after(this.#latency(), () => {
      if (this.#isDown) socket.break(0);
      else socket.open((serverEnd) => this.#service.accept(serverEnd));
    });
    return socket;
  };

  /** Whatever is on the way is lost. Sometimes the page isn't told, and has to find out. */
  cut(notice = this.#random.chance(0.7) ? 0 : Number.POSITIVE_INFINITY): void {
    for (const socket of this.#sockets) socket.break(notice, this.#random.below(UNNOTICED_MS));
    this.#sockets.clear();
  }

  /** Nothing gets through for a while. */
  goDown(): void {
    this.#isDown = true;
    this.cut();
    this.#time.after(this.#random.below(LONGEST_OUTAGE_MS), () => this.isAsleep || this.restore());
  }

  /** The computer sleeps until the line is restored. Nobody says goodbye. */
  sleep(): void {
    this.#missed ??= [];
    this.#isDown = true;
    this.cut(Number.POSITIVE_INFINITY);
  }

  restore(): void {
    this.#isDown = false;
    const missed = this.#missed ?? [];
    this.#missed = undefined;
    for (const hear of missed) this.reach(hear);
  }

  /** The page is gone, and so nobody is left to hear of anything. */
  leave(): void {
    this.#hasPage = false;
    for (const socket of this.#sockets) socket.break(Number.POSITIVE_INFINITY, 0);
  }

  #latency(): number {
    const isSlow = this.#weather.isStormy && this.#random.chance(0.1);
    return 1 + this.#random.below(isSlow ? 2000 : 30);
  }

  async #travel(signal: AbortSignal | null | undefined): Promise<void> {
    await this.#time.wait(this.#latency());
    signal?.throwIfAborted();
    if (this.#isDown || (this.#weather.isStormy && this.#random.chance(0.03))) throw new TypeError('The line is cut');
  }
}

/** Both ends of a web socket: the page's own interface, and an emitter as the server's library has it. */
class PageSocket {
  readonly #time: VirtualTime;
  readonly #latency: () => number;
  readonly #reachPage: Line['reach'];
  readonly #page = new EventEmitter();
  readonly #server = Object.assign(new EventEmitter(), {
    OPEN: 1,
    readyState: 1,
    send: (text: string) => this.#toPage(text),
    close: () => this.#end(),
    terminate: () => this.#end(),
  });
  /** When the last frame in each direction arrives. */
  #arrivals = { atPage: 0, atServer: 0 };
  #isOpen = false;
  #isBroken = false;

  constructor(time: VirtualTime, latency: () => number, reachPage: Line['reach']) {
    this.#time = time;
    this.#latency = latency;
    this.#reachPage = reachPage;
  }

  addEventListener(type: string, listener: (event?: unknown) => void): void {
    this.#page.on(type, (event) => this.#reachPage(() => listener(event)));
  }

  send(text: string): void {
    this.#carry('atServer', () => this.#server.emit('message', text));
  }

  close(): void {
    // The farewell comes after what was sent before it.
    this.#carry('atServer', () => this.#end());
  }

  open(accept: (serverEnd: EventEmitter) => void): void {
    if (this.#isBroken) return;
    this.#isOpen = true;
    accept(this.#server);
    this.#carry('atPage', () => this.#page.emit('open'));
  }

  /** Nothing arrives any more. Each end is told after the given time, or never. */
  break(pageIsToldAfter: number, serverIsToldAfter = 0): void {
    if (this.#isBroken) return;
    this.#isBroken = true;
    if (Number.isFinite(pageIsToldAfter)) this.#time.after(pageIsToldAfter, () => this.#page.emit('close'));
    if (this.#isOpen) this.#time.after(serverIsToldAfter, () => this.#closeServerEnd());
  }

  #toPage(text: string): void {
    this.#carry('atPage', () => this.#page.emit('message', { data: text }));
  }

  #end(): void {
    this.break(this.#latency());
  }

  #closeServerEnd(): void {
    this.#server.readyState = 3;
    this.#server.emit('close');
  }

  #carry(end: 'atPage' | 'atServer', arrive: () => void): void {
    if (this.#isBroken) return;
    const now = this.#time.now();
    this.#arrivals[end] = Math.max(this.#arrivals[end], now + this.#latency());
    this.#time.after(this.#arrivals[end] - now, () => {
      if (!this.#isBroken) arrive();
    });
  }
}
