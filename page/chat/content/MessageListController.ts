import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import type { ConversationVM } from '@/im/conversation/ConversationVM';
import { shouldShowScrollToBottom, TOP_HISTORY_TRIGGER_OFFSET } from '@/im/conversation/scrollMath';
import { isConversationViewportVisible } from '@/im/services/visibility';
import { ReminderType } from '@/imClient/records';
import { ScrollerGeometry } from './ScrollerGeometry';

const NEWER_PAGE_TRIGGER_OFFSET = 500;

/** Tells the model what the position of the list means: more to load, and more that was read. */
export class MessageListController {
  readonly geometry: ScrollerGeometry;
  readonly #scroller: HTMLElement;
  readonly #vm: ConversationVM;
  /** Asked for once: a refusal marks the reminder open again, and that would ask anew without end. */
  readonly #finishedReminders = new Set<number>();
  /** After a failed page only the user's own scrolling asks again. */
  #pagingFailed = false;

  constructor(scroller: HTMLElement, vm: ConversationVM) {
    this.geometry = new ScrollerGeometry(scroller, vm);
    this.#scroller = scroller;
    this.#vm = vm;
  }

  /** Answers how to stop. */
  start(): () => void {
    const detach = this.#vm.attachGeometry(this.geometry);
    const resizes = new ResizeObserver(() => {
      this.geometry.restorePlace();
      this.follow();
    });
    resizes.observe(this.#scroller);
    ZERuv.mittBus.on('vz:app-foreground', this.follow);
    return () => {
      ZERuv.mittBus.off('vz:app-foreground', this.follow);
      resizes.disconnect();
      detach();
    };
  }

  onScroll(): void {
    this.#pagingFailed = false;
    this.geometry.noteScroll();
    this.follow();
  }

  readonly follow = (): void => {
    const vm = this.#vm;
    if (!isConversationViewportVisible(this.#scroller)) return;
    const lastRowHeight = this.#scroller.lastElementChild?.clientHeight;
    vm.showScrollToBottomBtn = shouldShowScrollToBottom(this.geometry.distanceToEnd(), lastRowHeight);
    // Until a page is in its place, what shows is not what the user will look at.
    if (vm.loading) return;
    if (ZERuv.currentMenuId === 'chat' && !document.hidden && document.hasFocus()) this.#markAsRead();
    if (this.#pagingFailed) return;
    this.#page()?.catch(() => {
      this.#pagingFailed = true;
    });
  };

  #page(): Promise<void> | undefined {
    const vm = this.#vm;
    if (this.#scroller.scrollTop <= TOP_HISTORY_TRIGGER_OFFSET && !vm.pulldownFinished) return vm.pulldownMessages();
    if (this.geometry.distanceToEnd() <= NEWER_PAGE_TRIGGER_OFFSET && vm.pullupHasMore) return vm.pullupMessages();
  }

  #markAsRead(): void {
    const vm = this.#vm;
    void vm.markVisibleAsRead();
    const seen = (vm.currentConversation?.reminders ?? [])
      .filter(({ reminderType, done }) => reminderType === ReminderType.mentionMe && !done)
      .filter(
        ({ reminderID, messageSeq }) => messageSeq <= vm.browseToMessageSeq && !this.#finishedReminders.has(reminderID),
      )
      .map(({ reminderID }) => reminderID);
    for (const id of seen) this.#finishedReminders.add(id);
    currentImRuntime()
      .reminderManager.done(seen)
      .catch((error) => console.warn('[Conversation] finishing reminders failed', error));
  }
}
