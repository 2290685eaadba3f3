import type { ConversationHost } from '../conversationHost';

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

/** Tells the service that everything is read, with one request at a time. It lasts from mount to unmount. */
export class UnreadClear {
  /** The service still counts unread messages. A failed request leaves this set for the next recount to find. */
  isNeeded = false;
  readonly #host: ConversationHost;
  readonly #reading: Reading;
  #pendingSeq?: number;
  #running?: Promise<void>;

  constructor(host: ConversationHost, reading: Reading) {
    this.#host = host;
    this.#reading = reading;
  }

  /** Notes that a clear is due for everything up to that message. */
  request(messageSeq: number): void {
    this.isNeeded = true;
    this.#pendingSeq = messageSeq;
  }

  persist(): Promise<void> {
    // After the running work, which may bring a message that makes the clear void.
    this.#running ??= Promise.resolve().then(() => this.#run());
    return this.#running;
  }

  async #run(): Promise<void> {
    const { channel, env } = this.#host;
    const { isCurrent, isAllowed, isAllReadAt } = this.#reading;
    try {
      while (isCurrent() && isAllowed() && this.#pendingSeq !== undefined && isAllReadAt(this.#pendingSeq)) {
        const clearedSeq = this.#pendingSeq;
        await env.conversationProvider.markConversationUnread(channel, 0);
        if (!isCurrent() || this.#pendingSeq !== clearedSeq) continue;
        this.#pendingSeq = undefined;
        this.isNeeded = false;
        if (isAllReadAt(clearedSeq)) env.bus.emit('sidebar-reload');
      }
    } catch {
      // The provider has logged it.
    } finally {
      this.#running = undefined;
    }
  }
}
