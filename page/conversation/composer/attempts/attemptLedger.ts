import { ProviderListener } from '@/framework/viewModel/providerListener';
import { wait } from '@/im/services/wait';
import { systemClock } from '@/imClient/clock';
import { isOffline } from '@/imClient/link';
import { UPLOAD_GOES_FIRST_FOR_MS } from '@/imClient/outbox';
import type { Attachment, ChatSendProgress, PendingDraft } from '../../contracts';
import { SerialQueue } from '../../recovery/serialQueue';

/** One press of the send key, from the emptied editor until all of it is sent or back. */
export interface ComposeAttempt extends PendingDraft {
  previewText: string;
  attachments: readonly Attachment[];
  /** The composer that it began in, which the chat may have closed since. */
  origin: object;
  /** The parts that the IM client does not have yet; unknown until the attempt's turn has come. */
  awaitedPartIds?: readonly string[];
}

let lastAttemptNo = 0;

const ledgers = new Map<string, AttemptLedger>();

/** One for all composers that a chat has after one another, so that the next one shows what is still on its way. */
export function ledgerOf(channelKey: string): AttemptLedger {
  const ledger = ledgers.get(channelKey) ?? new AttemptLedger();
  ledgers.set(channelKey, ledger);
  return ledger;
}

/** The attempts of one chat. They are sent one after another, but none waits for long for the pictures of another. */
export class AttemptLedger extends ProviderListener {
  readonly #attempts = new Map<string, ComposeAttempt>();
  readonly #queue = new SerialQueue();

  get pending(): ComposeAttempt[] {
    return [...this.#attempts.values()];
  }

  get preEnqueue(): ComposeAttempt[] {
    return this.pending.filter(({ awaitedPartIds }) => awaitedPartIds?.length !== 0);
  }

  /** The attempt is on record at once, and until `send` has ended, however it ends. */
  enqueue<Result>(
    captured: Pick<ComposeAttempt, 'previewText' | 'draftText' | 'attachments' | 'origin'>,
    send: (attemptId: string, progress: ChatSendProgress) => Promise<Result>,
  ): Promise<Result> {
    const attempt: ComposeAttempt = { ...captured, attemptId: `compose-${++lastAttemptNo}` };
    const { attemptId } = attempt;
    let awaited: readonly string[] = [];
    const setAwaited = (awaitedPartIds: readonly string[]) => {
      awaited = awaitedPartIds;
      this.#put({ ...attempt, awaitedPartIds });
    };
    const progress: ChatSendProgress = {
      setExpectedPartIds: setAwaited,
      markPartsEnqueued: (partIds) => setAwaited(awaited.filter((id) => !partIds.includes(id))),
    };

    this.#put(attempt);
    return new Promise((resolve) => {
      void this.#queue.enqueue(async () => {
        const ended = new AbortController();
        const sent = send(attemptId, progress).finally(() => {
          ended.abort();
          this.#attempts.delete(attemptId);
          this.notifyListener();
        });
        resolve(sent);
        do await wait(systemClock, UPLOAD_GOES_FIRST_FOR_MS, ended.signal).catch(() => {});
        while (isOffline() && !ended.signal.aborted);
      });
    });
  }

  #put(attempt: ComposeAttempt): void {
    this.#attempts.set(attempt.attemptId, attempt);
    this.notifyListener();
  }
}
