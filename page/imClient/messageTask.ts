import { Listeners, type Unsubscribe } from './listeners';
import type { Message } from './records';

export const TaskStatus = {
  waiting: 'waiting',
  processing: 'processing',
  success: 'success',
  failed: 'failed',
  cancelled: 'cancelled',
  suspended: 'suspended',
} as const;
export type TaskStatus = (typeof TaskStatus)[keyof typeof TaskStatus];

/** Work that has to succeed before a message can go out. A subclass sets `status` and `progress`, then calls `update`. */
export abstract class MessageTask {
  readonly #listeners = new Listeners<[]>();
  readonly message: Message;
  status: TaskStatus = TaskStatus.waiting;
  /** Percent. */
  progress = 0;

  constructor(message: Message) {
    this.message = message;
  }

  get id(): string {
    return this.message.clientMsgNo;
  }

  abstract start(): void | Promise<void>;
  abstract cancel(): void;
  abstract restart(): void | Promise<void>;
  suspend(): void {}
  resume(): void {}

  /** Announces a change of status or progress. */
  update(): void {
    this.#listeners.emit();
  }

  onUpdate(listener: () => void): Unsubscribe {
    return this.#listeners.add(listener);
  }
}
