import type { Cancel, Clock } from '@/imClient/clock';
import { ConnectStatus } from '@/imClient/connectManager';
import { handleImReconnectRefresh } from '@/imClient/connectStatusListener';
import { refusalOf } from '../../upload/untilAnswered';

const REFRESH_EVERY_MS = 5000;
/** Each pause is twice as long as the one before. */
const MAX_OWN_TRIES = 7;
/** Messages may overtake each other. */
const FIRST_GAP_PAUSE_MS = 1000;
const LONGEST_SYNC_MS = 2000;

interface Conversation {
  hasGap(): boolean;
  /** The list shows, and nothing else is being loaded for it. */
  canWait(): boolean;
  /** Loads the list anew, through `track`. */
  reload(): Promise<void>;
  resyncSubscribers(): void;
}

/**
 * The socket replays nothing, so after each reconnection the list is outdated until a page has been loaded that was
 * asked for afterwards. This sees to it that one is: a refresh may be put off or fail, but is never forgotten.
 */
export class Freshness {
  /** The last attempt to bring the list up to date failed, for this reason. */
  failed = false;
  reason: unknown;
  /** The socket has brought whatever happened since the messages were loaded, with or without a view. */
  isFollowed = false;
  readonly #clock: Clock;
  readonly #conversation: Conversation;
  #outdated = true;
  #connections = 0;
  #lastRefreshAt = Number.NEGATIVE_INFINITY;
  #cancelLater?: Cancel;
  #tries = MAX_OWN_TRIES;
  #cancelTry?: Cancel;
  #gapPauseMs = FIRST_GAP_PAUSE_MS;
  #cancelGapCheck?: Cancel;
  #awaitsSync = false;

  constructor(clock: Clock, conversation: Conversation) {
    this.#clock = clock;
    this.#conversation = conversation;
  }

  /** After a reconnection some messages may be missing until the next page, which may be put off or fail. */
  get isComplete(): boolean {
    return this.isFollowed || !this.#outdated;
  }

  /** Loads the list unless it is up to date, which the caller may know better. */
  renew(isOutdated = true): void {
    this.#outdated ||= isOutdated;
    this.#tries = 0;
    this.#reload();
  }

  stop(): void {
    this.#cancelLater?.();
    this.#awaitsSync = false;
    this.#cancelTry?.();
    this.#tries = MAX_OWN_TRIES;
    this.#cancelGapCheck?.();
    this.#cancelGapCheck = undefined;
    this.#gapPauseMs = FIRST_GAP_PAUSE_MS;
    this.failed = false;
  }

  /** For every load that replaces the list. It answers whether its page was applied. */
  async track(load: Promise<boolean>): Promise<void> {
    const connections = this.#connections;
    this.failed = false;
    this.#cancelTry?.();
    try {
      if (!(await load) || connections !== this.#connections) return;
      this.#outdated = false;
      this.#tries = 0;
      this.isFollowed = true;
    } catch (failure) {
      this.failed = this.#outdated;
      this.reason = failure;
      // A proxy may have failed alone, and then nothing tells that the service is back.
      if (this.failed && refusalOf(failure) === undefined && this.#tries < MAX_OWN_TRIES)
        this.#cancelTry = this.#clock.after(1000 * 2 ** this.#tries++, () => this.retryFailed());
      throw failure;
    }
  }

  /** Some messages haven't come. */
  onMissed(): void {
    this.#noteMissed();
    this.#refreshSoon();
  }

  /** The sync of the chats comes first, if it is quick: it knows what of all that was missed has been read elsewhere. */
  onReconnected(): void {
    this.#noteMissed();
    if (this.#awaitsSync) return;
    this.#cancelLater?.();
    this.#awaitsSync = this.#conversation.canWait();
    if (this.#awaitsSync) this.#cancelLater = this.#clock.after(LONGEST_SYNC_MS, () => this.#refreshSoon());
    else this.#refreshSoon();
  }

  onSynced(): void {
    if (this.#awaitsSync) this.#refreshSoon();
  }

  /**
   * The server has sent nothing of what was written while the user was no member. Each time it takes longer to ask for the
   * page, since a chat may leave numbers out.
   */
  onGap(): void {
    this.#cancelGapCheck ??= this.#clock.after(this.#gapPauseMs, () => {
      this.#cancelGapCheck = undefined;
      if (!this.#conversation.hasGap()) return;
      this.#gapPauseMs *= 4;
      this.onMissed();
    });
  }

  retryFailed(): void {
    if (this.failed) this.#reload();
  }

  /** Evidently the service is back. */
  onMessage(): void {
    if (this.failed) this.#refreshSoon();
  }

  #noteMissed(): void {
    this.#connections++;
    this.#outdated = true;
    this.isFollowed = false;
  }

  #refreshSoon(): void {
    this.#cancelLater?.();
    this.#awaitsSync = false;
    const now = this.#clock.now();
    const refreshed = handleImReconnectRefresh(ConnectStatus.connected, {
      now: () => now,
      debounceMs: REFRESH_EVERY_MS,
      getLastRefreshAt: () => this.#lastRefreshAt,
      setLastRefreshAt: (time) => {
        this.#lastRefreshAt = time;
      },
      refreshMessages: () => this.#reload(),
      resyncSubscribers: this.#conversation.resyncSubscribers,
    });
    if (refreshed) return;
    this.#cancelLater = this.#clock.after(this.#lastRefreshAt + REFRESH_EVERY_MS - now, () => this.#refreshSoon());
  }

  #reload(): void {
    if (!this.#outdated) return;
    this.#conversation.reload().catch((failure) => console.error('[ConversationVM] loading messages failed:', failure));
  }
}
