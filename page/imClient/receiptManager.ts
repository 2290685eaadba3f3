import type { Cancel, Clock } from './clock';
import type { ImConfig } from './config';
import type { Channel, Message } from './records';

const COLLECT_MS = 500;

/** Gathers the messages that the user has seen while scrolling into one report for each channel. */
export class ReceiptManager {
  readonly #config: ImConfig;
  readonly #clock: Clock;
  readonly #batches = new Map<string, { channel: Channel; byId: Map<string, Message> }>();
  #cancelTimer?: Cancel;

  constructor(config: ImConfig, clock: Clock) {
    this.#config = config;
    this.#clock = clock;
  }

  addReceiptMessages(channel: Channel, messages: readonly Message[]): void {
    const unreported = messages.filter(({ messageID, remoteExtra }) => messageID && !remoteExtra.readed);
    if (unreported.length === 0) return;
    const batch = this.#batches.get(channel.getChannelKey()) ?? { channel, byId: new Map<string, Message>() };
    for (const message of unreported) batch.byId.set(message.messageID, message);
    this.#batches.set(channel.getChannelKey(), batch);
    this.#cancelTimer ??= this.#clock.after(COLLECT_MS, () => this.#flush());
  }

  /** Drops what was gathered and not yet reported. */
  clear(): void {
    this.#cancelTimer?.();
    this.#cancelTimer = undefined;
    this.#batches.clear();
  }

  #flush(): void {
    const batches = [...this.#batches.values()];
    this.clear();
    for (const { channel, byId } of batches) void this.#report(channel, [...byId.values()]);
  }

  /** After a failure the messages count as unreported again, so the next scroll brings them back. */
  async #report(channel: Channel, messages: Message[]): Promise<void> {
    const extras = messages.map((message) => message.remoteExtra);
    for (const extra of extras) extra.readed = true;
    try {
      await this.#config.provider.messageReadedCallback?.(channel, messages);
    } catch (error) {
      console.warn('[im] read receipts were not reported', error);
      for (const extra of extras) extra.readed = false;
    }
  }
}
