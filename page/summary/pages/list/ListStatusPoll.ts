import { sendSummaryEvent } from '../../events';
import { batchStatus } from '../../service/calls/tasks';
import { canCancel } from '../../service/labels';
import type { BatchStatusEntry, SummaryTask } from '../../service/records';

const INTERVAL_MS = 2000;

/**
 * Follows the unfinished tasks of a list, for as long as there are any and the list is shown. An open task's page relies
 * on it too, and looks for itself when nothing is heard.
 */
export class ListStatusPoll {
  readonly #isShown: () => boolean;
  readonly #onAnswer: (entries: BatchStatusEntry[], taskIds: readonly number[]) => void;
  #timer?: ReturnType<typeof setInterval>;
  #taskIds: number[] = [];
  #isAsking = false;

  /** The answer comes with the ids that were asked for. */
  constructor(isShown: () => boolean, onAnswer: (entries: BatchStatusEntry[], taskIds: readonly number[]) => void) {
    this.#isShown = isShown;
    this.#onAnswer = onAnswer;
  }

  /** The rows are others now or have other states, or another menu is shown. */
  follow(tasks: readonly SummaryTask[]): void {
    this.#taskIds = tasks.filter(({ status }) => canCancel(status)).map(({ task_id }) => task_id);
    if (this.#taskIds.length === 0 || !this.#isShown()) this.stop();
    else this.#timer ??= setInterval(() => void this.#poll(), INTERVAL_MS);
  }

  stop(): void {
    clearInterval(this.#timer);
    this.#timer = undefined;
  }

  async #poll(): Promise<void> {
    if (this.#isAsking) return;
    this.#isAsking = true;
    const taskIds = this.#taskIds;
    // A failure waits for the next time.
    const entries = await batchStatus(taskIds).catch(() => undefined);
    this.#isAsking = false;
    if (!entries || this.#timer === undefined) return;
    sendSummaryEvent('summary-batch-heartbeat', { taskIds });
    this.#onAnswer(entries, taskIds);
  }
}
