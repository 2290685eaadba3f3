import { bus, subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { onFloatingHostChange } from '@/framework/controls/dialogStack';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { debounce } from '@/framework/timing/debounce';
import type { ConversationVM } from '@/im/conversation/ConversationVM';
import { isAtEnd } from '@/im/conversation/paging/pageRules';
import { shouldShowScrollToBottom, TOP_HISTORY_TRIGGER_OFFSET } from '@/im/conversation/scrollMath';
import { selectDoneReminderIDs } from '@/im/message/doneReminders';
import { isConversationMenu } from '@/im/services/readAttention';
import { isConversationViewportVisible } from '@/im/services/visibility';
import type { Reminder } from '@/imClient/records';
import type { VirtualGeometry } from './VirtualGeometry';

declare module '@/framework/app/bus' {
  interface BusEvents {
    /** The user may now see a message whose alert is still waiting. */
    'vz:message-attention-state-changed': undefined;
  }
}

const NEWER_PAGE_TRIGGER_OFFSET = 500;
const RECEIPTS_AFTER_PAUSE_MS = 500;

/** By id, the mentions that went by with the list while nobody looked. They end only once they were in view, in any view. */
const passedReminders = new Set<number>();

/** Tells the model what the position of the list means: more to load, and more that was read. */
export class Reading {
  readonly #vm: ConversationVM;
  readonly #geometry: VirtualGeometry;
  readonly #scroller: HTMLElement;
  /** Asked for once after each sync: a refusal marks the reminder open again, and that would ask anew without end. */
  readonly #finishedReminders = new Set<number>();
  readonly #sendReceiptsAfterPause = debounce(() => this.#sendReceipts(), RECEIPTS_AFTER_PAUSE_MS);
  /** After a failed page only the user's own scrolling asks again, or another load, as after a reconnection. */
  #pagingFailed = false;
  /** Since the last look that counted. */
  #wasUnattended = false;
  /** What came in such a time, from the one sequence to the other. */
  readonly #passed = { after: Number.POSITIVE_INFINITY, upTo: 0 };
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
    const stops = [
      () => document.removeEventListener('focusin', this.refresh),
      subscribeBus('vz:app-foreground', this.refresh),
      subscribeBus('vz:active-menu-changed', this.refresh),
      subscribeBus('conversation-list-refreshed', this.#onListRefresh),
      onFloatingHostChange(this.refresh),
      this.#sendReceiptsAfterPause.cancel,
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
    // A hidden window has no frames, and after an outage the page may be there before the next one.
    this.#wasUnattended ||= !this.#isAttended;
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

  #follow(): void {
    const [vm, geometry] = [this.#vm, this.#geometry];
    if (!isConversationViewportVisible(this.#scroller)) {
      this.#wasUnattended = true;
      return;
    }
    vm.showScrollToBottomBtn =
      vm.pullupHasMore || shouldShowScrollToBottom(geometry.distanceToEnd(), geometry.lastRowHeight());
    if (this.#isAttended) this.#markAsRead();
    if (vm.loading) {
      this.#pagingFailed = false;
      return;
    }
    if (this.#pagingFailed) return;
    this.#page()?.catch(() => {
      this.#pagingFailed = true;
    });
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
    this.#notePassed();
    void this.#vm.markVisibleAsRead();
    this.#finishReminders();
    this.#sendReceiptsAfterPause();
    bus.emit('vz:message-attention-state-changed');
  }

  /** Only at its end the list goes on by itself. */
  #notePassed(): void {
    const vm = this.#vm;
    if (this.#wasUnattended && isAtEnd(this.#geometry, vm.pullupHasMore)) {
      this.#passed.after = Math.min(this.#passed.after, vm.browseToMessageSeq);
      this.#passed.upTo = vm.conversationLastMessageSeq();
    }
    this.#wasUnattended = false;
  }

  #finishReminders(): void {
    const vm = this.#vm;
    const lastSeq = vm.conversationLastMessageSeq();
    const visible = new Set(this.#geometry.visibleMessages().map(({ messageSeq }) => messageSeq));
    const isVisible = ({ messageSeq }: Reminder) => visible.has(messageSeq);
    const reminders = vm.currentConversation?.reminders ?? [];
    const { after, upTo } = this.#passed;
    for (const { reminderID, messageSeq } of reminders)
      if (messageSeq > after && messageSeq <= upTo) passedReminders.add(reminderID);
    const seen = selectDoneReminderIDs(
      reminders.filter((reminder) => !passedReminders.has(reminder.reminderID) || isVisible(reminder)),
      { scrolledToBottom: lastSeq > 0 && vm.browseToMessageSeq >= lastSeq, isVisible },
    ).filter((id) => !this.#finishedReminders.has(id));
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
