import { bus, subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { onFloatingHostChange } from '@/framework/controls/dialogStack';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { debounce } from '@/framework/timing/debounce';
import type { ConversationVM } from '@/im/conversation/ConversationVM';
import { isFoldedAway } from '@/im/conversation/list/foldSession';
import { shouldShowScrollToBottom, TOP_HISTORY_TRIGGER_OFFSET } from '@/im/conversation/scrollMath';
import { isConversationMenu } from '@/im/services/readAttention';
import { isConversationViewportVisible } from '@/im/services/visibility';
import type { VirtualGeometry } from './VirtualGeometry';

declare module '@/framework/app/bus' {
  interface BusEvents {
    /** The user may now see a message whose alert is still waiting. */
    'vz:message-attention-state-changed': undefined;
  }
}

const NEWER_PAGE_TRIGGER_OFFSET = 500;
const RECEIPTS_AFTER_PAUSE_MS = 500;
/** A release may have replaced the code, which then never comes. */
const LONGEST_GROWTH_MS = 3000;

/** Tells the model what the position of the list means: more to load, and more that was read. */
export class Reading {
  readonly #vm: ConversationVM;
  readonly #geometry: VirtualGeometry;
  readonly #scroller: HTMLElement;
  /** Asked for once after each sync: a refusal marks the reminder open again, and that would ask anew without end. */
  readonly #finishedReminders = new Set<number>();
  /** By sequence. A reminder comes after its message, which may have left the view by then. */
  readonly #seen = new Set<number>();
  readonly #sendReceiptsAfterPause = debounce(() => this.#sendReceipts(), RECEIPTS_AFTER_PAUSE_MS);
  /** After a failed page only the user's own scrolling asks again, or another load, as after a reconnection. */
  #pagingFailed = false;
  /** Nobody could see the list since it was looked at last. */
  #wasOutOfSight = false;
  /** For the code of a card, of which nobody knows whether it comes. */
  #patience?: ReturnType<typeof setTimeout>;
  #isPatient = true;
  #frame?: number;

  constructor(vm: ConversationVM, geometry: VirtualGeometry, scroller: HTMLElement) {
    this.#vm = vm;
    this.#geometry = geometry;
    this.#scroller = scroller;
  }

  /** Answers how to stop. */
  start(): () => void {
    // What has covered the whole page goes without a word, but gives the focus back.
    document.addEventListener('focusin', this.refresh);
    document.addEventListener('visibilitychange', this.#noteHidden);
    const stops = [
      () => document.removeEventListener('focusin', this.refresh),
      () => document.removeEventListener('visibilitychange', this.#noteHidden),
      subscribeBus('vz:app-foreground', this.refresh),
      subscribeBus('vz:active-menu-changed', this.refresh),
      subscribeBus('conversation-list-refreshed', this.#onListRefresh),
      onFloatingHostChange(this.refresh),
      this.#sendReceiptsAfterPause.cancel,
      () => clearTimeout(this.#patience),
    ];
    return () => {
      for (const stop of stops) stop();
      if (this.#frame !== undefined) cancelAnimationFrame(this.#frame);
      this.#frame = undefined;
    };
  }

  onUserScroll(): void {
    this.#pagingFailed = false;
    this.refresh();
  }

  /** Looks again in the next frame, however often it is asked until then. */
  readonly refresh = (): void => {
    this.#frame ??= requestAnimationFrame(() => {
      this.#frame = undefined;
      this.#follow();
    });
  };

  /** What couldn't be told during an outage is told after it. */
  readonly #onListRefresh = (): void => {
    this.#finishedReminders.clear();
    this.refresh();
  };

  /** A hidden page draws no frames in which anything could be looked at. */
  readonly #noteHidden = (): void => {
    this.#wasOutOfSight ||= document.hidden;
  };

  #follow(): void {
    const [vm, geometry] = [this.#vm, this.#geometry];
    if (document.hidden || !isConversationViewportVisible(this.#scroller)) {
      this.#wasOutOfSight = true;
      return;
    }
    if (geometry.measureAgain()) return;
    vm.showScrollToBottomBtn =
      vm.pullupHasMore || shouldShowScrollToBottom(geometry.distanceToEnd(), geometry.lastRowHeight());
    if (vm.loading) this.#pagingFailed = false;
    if (!this.#isGrowing) {
      const wasOutOfSight = this.#wasOutOfSight;
      this.#wasOutOfSight = false;
      if (vm.lookAtList(wasOutOfSight)) return;
      if (this.#isAttended) this.#markAsRead();
    }
    if (vm.loading || this.#pagingFailed) return;
    this.#page()?.catch(() => {
      this.#pagingFailed = true;
    });
  }

  /** A card takes one line until its code has come, so that more rows show than the view will hold. */
  get #isGrowing(): boolean {
    if (!this.#isPatient || !this.#scroller.querySelector('[data-awaits-code]')) return false;
    this.#patience ??= setTimeout(() => {
      this.#isPatient = false;
      this.refresh();
    }, LONGEST_GROWTH_MS);
    return true;
  }

  get #isAttended(): boolean {
    const isHiddenByHost = document.documentElement.dataset.hostVisibility === 'hidden';
    const isWatched = !isHiddenByHost && !document.hidden && document.hasFocus();
    return isWatched && isConversationMenu(ZERuv.currentMenuId) && this.#vm.mayRecordReading;
  }

  #page(): Promise<void> | undefined {
    const [vm, geometry] = [this.#vm, this.#geometry];
    if (geometry.distanceToStart() <= TOP_HISTORY_TRIGGER_OFFSET && !vm.pulldownFinished) return vm.pulldownMessages();
    if (geometry.distanceToEnd() <= NEWER_PAGE_TRIGGER_OFFSET && vm.pullupHasMore) return vm.pullupMessages();
  }

  #markAsRead(): void {
    void this.#vm.markVisibleAsRead();
    this.#finishReminders();
    this.#sendReceiptsAfterPause();
    bus.emit('vz:message-attention-state-changed');
  }

  /** A reminder ends once its message is in view. Whatever went by unseen keeps its button. */
  #finishReminders(): void {
    const vm = this.#vm;
    for (const { messageSeq } of this.#geometry.visibleMessages()) {
      if (!isFoldedAway(vm.findFoldSessionByMessageSeq(messageSeq), messageSeq)) this.#seen.add(messageSeq);
    }
    const seen = (vm.currentConversation?.reminders ?? [])
      .filter(({ done, messageSeq }) => !done && this.#seen.has(messageSeq))
      .flatMap(({ reminderID }) => (this.#finishedReminders.has(reminderID) ? [] : reminderID));
    for (const id of seen) this.#finishedReminders.add(id);
    currentImRuntime()
      .reminderManager.done(seen)
      .catch((error) => console.warn('[Conversation] finishing reminders failed', error));
  }

  #sendReceipts(): void {
    if (!this.#isAttended || !isConversationViewportVisible(this.#scroller)) return;
    const asking = this.#geometry.readableMessages().filter(({ send, setting }) => !send && setting.receiptEnabled);
    currentImRuntime().receiptManager.addReceiptMessages(
      this.#vm.channel,
      asking.map(({ message }) => message),
    );
  }
}
