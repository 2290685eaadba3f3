import type { NotificationHandle } from './showNotification';

interface Attempt {
  handle?: NotificationHandle;
  timer?: ReturnType<typeof setTimeout>;
}

interface TaggedRequest {
  tag: string;
  create(onClick: () => void): Promise<NotificationHandle | undefined>;
  onClick(): void;
  /** Without it the notification stays until it is clicked, replaced or closed. */
  closeAfterMs?: number;
}

/**
 * At most one notification for each tag. An attempt is current while the map holds that very record, so a late
 * result can never be taken for a newer one, and a tag leaves nothing behind once it is closed.
 */
export class TaggedNotifications {
  readonly #attempts = new Map<string, Attempt>();

  async show({ tag, create, onClick, closeAfterMs }: TaggedRequest): Promise<NotificationHandle | undefined> {
    this.close(tag);
    const attempt: Attempt = {};
    this.#attempts.set(tag, attempt);
    const isCurrent = () => this.#attempts.get(tag) === attempt;

    const handle = await create(() => {
      if (!isCurrent()) return;
      this.close(tag);
      onClick();
    });

    if (!isCurrent()) {
      // The shell closes by tag, which would take a successor off the screen too.
      if (handle?.dispose && this.#attempts.has(tag)) handle.dispose();
      else handle?.close();
      return undefined;
    }
    attempt.handle = handle;
    if (!handle) this.#attempts.delete(tag);
    else if (closeAfterMs) attempt.timer = setTimeout(() => this.close(tag), closeAfterMs);
    return handle;
  }

  close(tag: string): void {
    const attempt = this.#attempts.get(tag);
    this.#attempts.delete(tag);
    clearTimeout(attempt?.timer);
    attempt?.handle?.close();
  }

  closeAll(): void {
    for (const tag of [...this.#attempts.keys()]) this.close(tag);
  }
}
