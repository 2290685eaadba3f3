import type { ChatChannelRef, ChatConversationHandle } from './chatAdapters';

/** The hold on one open conversation. Releasing it closes the conversation. */
export class ManagedConversationLease {
  readonly channel: ChatChannelRef;
  #released = false;
  readonly #onRelease: () => void;

  constructor(handle: ChatConversationHandle, onRelease: () => void) {
    this.channel = handle.channel;
    this.#onRelease = onRelease;
  }

  get released(): boolean {
    return this.#released;
  }

  release(): void {
    if (this.#released) return;
    this.#released = true;
    this.#onRelease();
  }

  /** For the client, when it ends the lease itself. */
  markReleased(): void {
    this.#released = true;
  }
}
