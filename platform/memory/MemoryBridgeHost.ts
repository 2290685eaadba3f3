/*
 * Plays the bridge between one document's script and the shell. Messages and requests go out
 * through the shared router under a sender that is worked out anew each time, and events of the
 * shell come in through `receive` to the listeners registered here. Since each document has its
 * own host, its listeners and globals go out of use with it.
 */
import { EventEmitter } from 'node:events';
import type { MessageRouter } from '../common/MessageRouter';
import type { BridgeHost, BridgeListener, Sender } from '../types';

export class MemoryBridgeHost implements BridgeHost {
  readonly documentAddress: string;
  readonly arguments: readonly string[];
  /** What the bridge script has exposed to the page. */
  readonly globals: Record<string, unknown> = {};
  readonly #events = new EventEmitter();
  readonly #messages: MessageRouter;
  /**
   * A function, not a value: the same document reads `top` at first and `gone` once it has been
   * replaced.
   */
  readonly #sender: () => Sender;

  constructor(address: string, bridgeArguments: string[], messages: MessageRouter, sender: () => Sender) {
    this.documentAddress = address;
    this.arguments = bridgeArguments;
    this.#messages = messages;
    this.#sender = sender;
  }

  send(channel: string, ...values: unknown[]): void {
    // The copy keeps later changes on one side from showing on the other, and throws on values
    // that can't be cloned, such as functions.
    this.#messages.deliver(this.#sender(), channel, structuredClone(values));
  }

  async invoke(channel: string, ...values: unknown[]): Promise<unknown> {
    // Copied in both directions. As the method is async, a failed copy rejects the promise instead
    // of throwing at the caller.
    return structuredClone(await this.#messages.request(this.#sender(), channel, structuredClone(values)));
  }

  on(channel: string, listener: BridgeListener): void {
    this.#events.on(channel, listener);
  }

  once(channel: string, listener: BridgeListener): void {
    this.#events.once(channel, listener);
  }

  removeListener(channel: string, listener: BridgeListener): void {
    this.#events.removeListener(channel, listener);
  }

  expose(name: string, value: unknown): void {
    this.globals[name] = value;
  }

  /** An event of the shell arrives. */
  receive(channel: string, payload: unknown): void {
    this.#events.emit(channel, payload);
  }
}
