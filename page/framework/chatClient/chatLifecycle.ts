import type { ChatBootstrap } from './chatAdapters';
import type { ChatFailureCode } from './chatContext';
import { gather } from './chatErrors';
import type { ManagedChatClient } from './managedChatClient';

interface Run {
  client: ManagedChatClient;
  bootstrap: ChatBootstrap;
  /** Only a retry that the user asked for tries again to stop a client whose stop has failed. */
  isRetry: boolean;
  report(error: Error, code: ChatFailureCode): void;
  onSettled(error?: Error): void;
}

/** Starts and stops clients strictly in turn: no client starts until the one before it has stopped cleanly. */
export class ChatLifecycle {
  #chain = Promise.resolve();
  #pendingStop?: { client: ManagedChatClient; error: Error; reported: boolean };

  /** Starts the client and returns the operation that stops it again. */
  run({ client, bootstrap, isRetry, report, onSettled }: Run): () => void {
    let cancelled = false;
    let attempted = false;
    const reportPendingStop = () => {
      if (!this.#pendingStop || this.#pendingStop.reported) return;
      this.#pendingStop.reported = true;
      report(this.#pendingStop.error, 'chat-client-stop-failed');
    };

    this.#append(async () => {
      if (isRetry && this.#pendingStop && !cancelled) await this.#stop(this.#pendingStop.client);
      if (cancelled) return;
      if (this.#pendingStop) {
        onSettled(this.#pendingStop.error);
        return reportPendingStop();
      }
      attempted = true;
      const [error] = await gather(() => client.start(bootstrap));
      if (cancelled) return;
      onSettled(error);
      if (error) report(error, 'chat-client-start-failed');
    });

    return () => {
      cancelled = true;
      this.#append(async () => {
        if (!attempted) return;
        await this.#stop(client);
        reportPendingStop();
      });
    };
  }

  async #stop(client: ManagedChatClient): Promise<void> {
    const [error] = await gather(() => client.stop());
    this.#pendingStop = error && { client, error, reported: false };
  }

  #append(step: () => Promise<void>): void {
    this.#chain = this.#chain.then(step);
  }
}
