/*
 * Offers an attachment to an embedding host and settles a promise with the outcome. The active
 * request is the shared state: a new one cancels the one before, is put to the host in a
 * microtask, and stays active only if the host accepts. Answers, layouts, states and releases are
 * compared with it first, so those of a replaced request have no effect. Listeners hear which
 * attachment the host shows, how its drawing goes and when it has closed a placeholder.
 */
import { ListenerList } from '@/framework/registry/listenerList';
import type { PreviewFile } from '@/messages/files/previewFile';
import {
  type FilePreviewHost,
  type HostPreviewLayout,
  type HostPreviewState,
  locatorOf,
  type MessageAttachmentLocator,
  parseAttachmentPreviewResult,
} from './hostRecords';

type TakeoverOutcome = 'taken' | 'fallback' | 'cancelled' | 'error';

interface ActiveRequest {
  requestId: string;
  locator: MessageAttachmentLocator;
  inPlace: boolean;
  /**
   * Until the host has accepted, subscribers are told of no source.
   */
  accepted: boolean;
  settle(outcome: TakeoverOutcome): void;
}

/** Lets an embedding host draw the preview of an attachment, one at a time. Without a host the page draws all itself. */
export class HostTakeover {
  /** No host is installed in this client. */
  static readonly shared = new HostTakeover();

  readonly #host: FilePreviewHost | undefined;
  readonly #onSource = new ListenerList<[MessageAttachmentLocator | undefined]>();
  readonly #onClosed = new ListenerList<[requestId: string]>();
  readonly #onState = new ListenerList<[HostPreviewState]>();
  #active?: ActiveRequest;
  #state?: HostPreviewState;

  constructor(host?: FilePreviewHost) {
    this.#host = host;
  }

  canForwardToHost(file: PreviewFile): boolean {
    return !!this.#host && !!locatorOf(file);
  }

  /** `openInPlace` is given the file with its request at once, so that the placeholder stands before the host answers. */
  tryHostTakeover(file: PreviewFile, openInPlace?: (file: PreviewFile) => void): Promise<TakeoverOutcome> {
    // Runs before the checks, so even a file that can't be forwarded ends the request before it.
    this.cancelHostAttachmentRequests();
    const host = this.#host;
    const locator = locatorOf(file);
    if (!host || !locator) return Promise.resolve('fallback');

    return new Promise((settle) => {
      const requestId = crypto.randomUUID();
      const inPlace = Boolean(openInPlace && host.openFilePreviewInPlace && host.setFilePreviewLayout);
      const request = { requestId, locator, inPlace, accepted: false, settle };
      // Set before `openInPlace` is called, so that a placeholder which appears at once finds its
      // request active and its layouts get through.
      this.#active = request;
      if (inPlace) openInPlace?.({ ...file, hostPreview: { requestId } });
      // A request that is cancelled or replaced before this microtask runs is never put to the
      // host.
      queueMicrotask(() => this.#active === request && void this.#ask(host, request));
    });
  }

  cancelHostAttachmentRequests(): void {
    const request = this.#active;
    // Both fields are cleared before any listener is called, so a request that a listener starts
    // from here isn't wiped out afterwards.
    this.#state = undefined;
    this.#active = undefined;
    if (!request) return;
    // Changes nothing for an accepted request, whose promise has already settled as "taken".
    request.settle('cancelled');
    // The host may be gone by then, which is all the same.
    Promise.resolve()
      .then(() => this.#host?.cancelFilePreview({ version: 1, requestId: request.requestId }))
      .catch(() => undefined);
    // Only an accepted request was announced as a source, so only that is taken back.
    if (request.accepted) this.#onSource.call(undefined);
  }

  releaseHostAttachmentPreview(requestId: string): void {
    // The id keeps a placeholder that goes late from cancelling the request that came after its
    // own.
    if (this.#active?.requestId === requestId) this.cancelHostAttachmentRequests();
  }

  async updateHostAttachmentLayout(layout: HostPreviewLayout): Promise<void> {
    if (this.#active?.requestId === layout.requestId) await this.#host?.setFilePreviewLayout?.(layout);
  }

  /** For the host, to say how its drawing goes. */
  publishState(state: HostPreviewState): void {
    if (this.#active?.requestId !== state.requestId) return;
    this.#state = state;
    this.#onState.call(state);
  }

  /** Tells what the host shows, at once and at each change. */
  subscribeHostAttachmentPreview(listener: (locator: MessageAttachmentLocator | undefined) => void): () => void {
    listener(this.#active?.accepted ? this.#active.locator : undefined);
    return this.#onSource.add(listener);
  }

  subscribeHostAttachmentClosed(listener: (requestId: string) => void): () => void {
    return this.#onClosed.add(listener);
  }

  subscribeHostAttachmentState(listener: (state: HostPreviewState) => void): () => void {
    // A declined request is cleared without its state, so the stored state is compared again
    // before it is replayed.
    if (this.#state && this.#state.requestId === this.#active?.requestId) listener(this.#state);
    return this.#onState.add(listener);
  }

  async #ask(host: FilePreviewHost, request: ActiveRequest): Promise<void> {
    const { requestId, locator, inPlace, settle } = request;
    const question = { version: 1, requestId, locator } as const;
    // Serves the debug message alone: it tells whether the call, the form of the answer or the
    // handling after it threw.
    let stage = 'transport';
    try {
      const answer = await (inPlace ? host.openFilePreviewInPlace?.(question) : host.openFilePreview(question));
      // Compares the object itself. If the request gave way while the host was answering, its
      // promise has been settled and the answer no longer counts.
      if (this.#active !== request) return;
      stage = 'response-validation';
      const { status } = parseAttachmentPreviewResult(answer);
      stage = 'lifecycle';
      if (status === 'accepted') {
        request.accepted = true;
        this.#onSource.call(locator);
        return settle('taken');
      }
      // Cleared directly and not by cancelling, so the host gets no notice for a request that it
      // has just turned down.
      this.#active = undefined;
      // Only a request in place has a placeholder to close.
      if (status === 'cancelled' && inPlace) this.#onClosed.call(requestId);
      settle(status === 'cancelled' ? 'cancelled' : 'fallback');
    } catch {
      if (this.#active !== request) return;
      console.debug('[file-preview] Native takeover failed', { stage });
      // Comes before the cancelling, which settles with "cancelled": a promise keeps its first
      // outcome.
      settle('error');
      this.cancelHostAttachmentRequests();
    }
  }
}
