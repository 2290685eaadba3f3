/*
 * Keeps track of each opening of the conversation picker and of the document forward that may
 * follow it. `begin` opens a picker and returns a function that cancels it. The picker's answer
 * goes to `#confirm`, which hands the channels over or runs the forward. Membership in
 * `#unsettled` decides who may report: the path that deletes an operation from the set reports its
 * end, and later ones find nothing to delete.
 */
import type { DocForwardRequest, OverlayOperations } from '@/im/services/overlayHost';
import type { Channel } from '@/imClient/records';
import { runDocForward } from '../forward/document/runDocForward';
import type { PickerOptions } from '../forward/ForwardVM';
import type { GrantPayload } from '../forward/grant/grantPayload';

/** One opening of the picker, and the document forward that may follow it. */
interface Operation {
  key: number;
  picker: PickerOptions;
  request?: DocForwardRequest;
  onFinished?: (channels: Channel[]) => void;
  onCancel?: () => void;
}

/** An operation is open, then perhaps confirmed, then settled. Its caller hears of exactly one end. */
export class ForwardOperations {
  readonly #onChange: () => void;
  readonly #unsettled = new Set<Operation>();
  #lastKey = 0;
  /** The one whose picker shows. An unsettled operation that isn't this one has been confirmed. */
  open: Operation | undefined;

  constructor(onChange: () => void) {
    this.#onChange = onChange;
  }

  readonly begin: OverlayOperations['showConversationSelect'] = (onFinished, title, request, onCancel, tab) => {
    // This ends only an operation whose picker still shows; a forward already confirmed runs on
    // beside the new one.
    if (this.open) this.#cancel(this.open);
    const cancel = () => this.#cancel(operation);
    const operation: Operation = {
      key: ++this.#lastKey,
      picker: {
        title,
        tab,
        grant: request,
        onFinished: (...choice) => this.#confirm(operation, ...choice),
        onCancel: cancel,
      },
      request,
      onFinished,
      onCancel,
    };
    this.#unsettled.add(operation);
    this.#show(operation);
    return cancel;
  };

  cancelAll(): void {
    // Loops over a copy, because a cancelled caller may begin another operation, which a loop over
    // the live set would cancel too.
    for (const operation of [...this.#unsettled]) this.#cancel(operation);
  }

  #confirm(operation: Operation, channels: Channel[], grant: GrantPayload | undefined): void {
    if (operation !== this.open) return;
    this.#show(undefined);
    const { request } = operation;
    const settle = () => this.#unsettled.delete(operation);
    if (request) {
      // The last argument turns true once the operation is cancelled. A result or error that comes
      // after that finds `settle` false and is dropped.
      void runDocForward(channels, grant, request, () => !this.#unsettled.has(operation)).then(
        (result) => settle() && request.onResult?.(result),
        (error) => settle() && request.onError?.(error),
      );
    } else {
      settle();
      operation.onFinished?.(channels);
    }
  }

  #cancel(operation: Operation): void {
    if (!this.#unsettled.delete(operation)) return;
    if (operation === this.open) {
      this.#show(undefined);
      operation.onCancel?.();
    } else {
      // A confirmed forward has no picker left to close, so its caller hears of the cancellation
      // as an error.
      operation.request?.onError?.(new Error('Document forwarding cancelled'));
    }
  }

  #show(operation: Operation | undefined): void {
    this.open = operation;
    this.#onChange();
  }
}
