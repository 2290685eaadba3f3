import type { Messages, PlatformWindow } from '@platform/types';
import type { InvokeChannel, ReceiveChannel, SendChannel } from '@shared/channels';
import type { EventPayload, RequestReply } from '@shared/desktopRecords';
import type { TrustedShell } from './trustedShell';

/** Gets the window that asked. The values are unknown: any script in the page can call the bridge. */
type Handler<Reply> = (window: PlatformWindow, ...values: unknown[]) => Reply;

export function rejectWith(message: string): () => never {
  return () => {
    throw new Error(message);
  };
}

/** The shell's end of the bridge. A handler registered here can't forget to check its sender. */
export class PageChannels {
  readonly #messages: Messages;
  readonly #trust: TrustedShell;

  constructor(messages: Messages, trust: TrustedShell) {
    this.#messages = messages;
    this.#trust = trust;
  }

  /** Messages of an untrusted sender are dropped. */
  on(channel: SendChannel, listener: Handler<void>): void {
    this.#messages.on(channel, (sender, ...values) => {
      const window = this.#trust.resolveTrustedSender(sender);
      if (window) listener(window, ...values);
    });
  }

  /** `refuse` answers an untrusted sender. */
  handle<C extends InvokeChannel>(
    channel: C,
    handler: Handler<RequestReply<C> | Promise<RequestReply<C>>>,
    refuse: () => RequestReply<C> = rejectWith('untrusted sender'),
  ): void {
    this.#messages.handle(channel, (sender, ...values) => {
      const window = this.#trust.resolveTrustedSender(sender);
      return window ? handler(window, ...values) : refuse();
    });
  }
}

/** Dropped when the window has gone. */
export function sendToPage<C extends ReceiveChannel>(
  window: PlatformWindow,
  channel: C,
  payload: EventPayload<C>,
): void {
  window.contents.send(channel, payload);
}
