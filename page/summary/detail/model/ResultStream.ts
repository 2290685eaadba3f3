import type { WorkflowStage } from '../../service/records';
import { type SummaryStreamScope, streamSummary } from '../../service/streams';
import { StreamedText } from './streamedText';

interface StreamHandlers {
  onText(text: string): void;
  onStage?(stage: WorkflowStage): void;
  onEnd(end: StreamEnd): void;
}

/** Finished, failed, or cut off on the way. */
export type StreamEnd = 'done' | 'error' | 'cut';

/**
 * Follows one text of a task while it is written. It opens once in each run: after its end only loading tells more.
 * A browser has few connections to one host, so whoever opens it closes it.
 */
export class ResultStream {
  readonly #scope: SummaryStreamScope;
  readonly #handlers: StreamHandlers;
  #running?: AbortController;
  #hasEnded = false;

  constructor(scope: SummaryStreamScope, handlers: StreamHandlers) {
    this.#scope = scope;
    this.#handlers = handlers;
  }

  get isOpen(): boolean {
    return this.#running !== undefined;
  }

  open(taskId: number): void {
    if (this.#running || this.#hasEnded) return;
    this.#running = new AbortController();
    void this.#follow(taskId, this.#running.signal);
  }

  /** The text may be followed again later. */
  close(): void {
    this.#running?.abort();
    this.#running = undefined;
  }

  startOver(taskId: number): void {
    this.close();
    this.#hasEnded = false;
    this.open(taskId);
  }

  async #follow(taskId: number, signal: AbortSignal): Promise<void> {
    const { onText, onStage, onEnd } = this.#handlers;
    const text = new StreamedText(onText);
    signal.addEventListener('abort', () => text.stop());
    const end = (how: StreamEnd) => {
      if (signal.aborted) return;
      this.#hasEnded = true;
      this.close();
      onEnd(how);
    };
    try {
      await streamSummary(taskId, {
        scope: this.#scope,
        signal,
        onEvent(event) {
          if (signal.aborted) return;
          if (event.type === 'stage' && event.stage) onStage?.(event.stage);
          if (event.type === 'done') end('done');
          else if (event.type === 'error') end('error');
          else text.take(event);
        },
      });
    } catch {
      // The state of the task says why.
    }
    end('cut');
  }
}
