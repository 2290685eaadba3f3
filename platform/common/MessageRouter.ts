/*
 * Routes messages by channel name in two ways. `deliver` passes a message to any number of
 * listeners and returns nothing, while `request` calls the single handler of a channel and gives
 * back its result. In both cases the sender comes first, before the message's own values.
 */
import type { Messages, Sender, Unsubscribe } from '../types';
import { Emitter } from './Emitter';

type Handler = (sender: Sender, ...values: unknown[]) => unknown;

export class MessageRouter implements Messages {
  readonly #listeners = new Emitter<Record<string, Parameters<Handler>>>();
  readonly #handlers = new Map<string, Handler>();

  on(channel: string, listener: Handler): Unsubscribe {
    return this.#listeners.on(channel, listener);
  }

  handle(channel: string, handler: Handler): Unsubscribe {
    // A request has one answer, so a second handler is refused instead of replacing the first.
    if (this.#handlers.has(channel)) throw new Error(`A second handler for the channel ${channel}`);
    this.#handlers.set(channel, handler);
    return () => {
      // The check matters when this function is called late: by then another handler may have
      // taken the channel, and it must stay.
      if (this.#handlers.get(channel) === handler) this.#handlers.delete(channel);
    };
  }

  deliver(sender: Sender, channel: string, values: unknown[]): void {
    this.#listeners.emit(channel, sender, ...values);
  }

  /** Calls the handler at once. Of a failure only the text is passed on. */
  async request(sender: Sender, channel: string, values: unknown[]): Promise<unknown> {
    const handler = this.#handlers.get(channel);
    if (!handler) throw new Error(`No handler for the channel ${channel}`);
    try {
      // The `await` keeps a rejected promise inside this `try`. A bare `return` would let the
      // original error through.
      return await handler(sender, ...values);
    } catch (error) {
      throw new Error(errorText(error));
    }
  }
}

export function errorText(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}
