import { KeptInput } from '@/framework/leaving/kept/KeptInput';
import { CHOICE } from '@/framework/leaving/kept/keptDrafts';
import type { ChannelRef } from '@/imClient/channelIds';

/**
 * A summary that the user has begun to ask for. The next window finds of each kept entry what any of the last ones wrote
 * there, so a text and what was chosen for it lie in one. Otherwise the summary could read more than the user wants.
 */
export class KeptRequest<Request extends { text: string }> {
  readonly #written: KeptInput<Request | string>;
  readonly #chosen: KeptInput<Request>;

  constructor(kind: string, channel?: ChannelRef) {
    this.#written = new KeptInput(kind, channel);
    this.#chosen = new KeptInput(CHOICE + kind, channel);
  }

  get key(): string {
    return this.#written.key;
  }

  /** Whether there is a text. */
  get isWritten(): boolean {
    return this.#written.read() !== undefined;
  }

  read(): Partial<Request> {
    const kept = this.#written.read() ?? this.#chosen.read() ?? {};
    // Earlier versions kept the text alone.
    return typeof kept === 'string' ? ({ text: kept } as Partial<Request>) : kept;
  }

  keep(request: Request): void {
    const [entry, other] = request.text ? [this.#written, this.#chosen] : [this.#chosen, this.#written];
    entry.keep(request);
    other.forget();
  }

  forget(): void {
    this.#written.forget();
    this.#chosen.forget();
  }
}
