import type { Cancel } from '@/imClient/clock';
import type { ConversationHost } from '../conversationHost';
import { takeTurn } from './unreadReport';

declare module '@/framework/app/bus' {
  interface BusEvents {
    'sidebar-reload': undefined;
  }
}

interface Reading {
  /** The view is still there, for the same account, space and service. */
  isCurrent(): boolean;
  isAllowed(): boolean;
  /** Nothing is unread, and no message after that one is known. */
  isAllReadAt(messageSeq: number): boolean;
}

const PAUSE_MS = 1000;

/**
 * Tells the service that everything is read: at once, and then with a pause after each request, since whoever reads
 * along in a busy chat has soon read more. It lasts from mount to unmount.
 */
export class ReadNotice {
  /** The service still counts unread messages. A failed request leaves this set for the next recount to find. */
  isNeeded = false;
  readonly #host: ConversationHost;
  readonly #reading: Reading;
  #pendingSeq?: number;
  #objections = 0;
  #running?: Promise<unknown>;
  #cancelPause?: Cancel;

  constructor(host: ConversationHost, reading: Reading) {
    this.#host = host;
    this.#reading = reading;
  }

  /** Notes that the service is to be told that everything up to that message is read. */
  noteRead(messageSeq: number): void {
    this.isNeeded = true;
    this.#pendingSeq = messageSeq;
  }

  /** The service counts again what was read, perhaps since a notice that is still on its way. */
  noteObjection(): void {
    this.isNeeded = true;
    this.#objections++;
  }

  /** Resolves when the service knows, or at once when it will be told after the pause. */
  async tell(): Promise<void> {
    if (this.#cancelPause) return;
    const { currentSpaceId } = this.#host.env;
    // After the running work, which may bring a message that makes the notice void.
    this.#running ??= Promise.resolve().then(() => takeTurn(this.#host, currentSpaceId, () => this.#run()));
    await this.#running;
  }

  /** What is still due is left to the view, which stores its count when it closes. */
  stop(): void {
    this.#cancelPause?.();
  }

  async #run(): Promise<void> {
    const { channel, env } = this.#host;
    const { isCurrent, isAllowed, isAllReadAt } = this.#reading;
    const readSeq = this.#pendingSeq;
    const objections = this.#objections;
    try {
      if (!isCurrent() || !isAllowed() || readSeq === undefined || !isAllReadAt(readSeq)) return;
      await env.conversationProvider.markConversationUnread(channel, 0);
      if (!isCurrent()) return;
      this.#cancelPause = env.clock.after(PAUSE_MS, () => {
        this.#cancelPause = undefined;
        void this.tell();
      });
      if (this.#pendingSeq !== readSeq || this.#objections !== objections) return;
      this.#pendingSeq = undefined;
      this.isNeeded = false;
      if (isAllReadAt(readSeq)) env.bus.emit('sidebar-reload');
    } catch {
      // The provider has logged it.
    } finally {
      this.#running = undefined;
    }
  }
}
