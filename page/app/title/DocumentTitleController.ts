import { buildDocumentTitle } from '@/framework/title/documentTitle';
import type { TitleContextStore } from '@/framework/title/titleContextStore';

type Subscribe = (onChange: () => void) => () => void;

export interface DocumentTitleOptions {
  target: { title: string };
  contexts: TitleContextStore;
  getActiveMenu(): { id: string; title: string } | undefined;
  getUnreadConversationCount(): number;
  getIsLoggedIn?(): boolean;
  subscribeActiveMenu: Subscribe;
  subscribeUnreadChanges: Subscribe;
  subscribeLocaleChanges?: Subscribe;
  subscribeAuthChanges?: Subscribe;
  /** Runs once after the start, to load what the count needs. */
  restoreUnreadState?(): unknown;
}

/** Keeps the window title up to date. Changes come by the hundred during a sync, so it draws once for each turn. */
export class DocumentTitleController {
  readonly #options: DocumentTitleOptions;
  /** Present while started. Work that outlives its run finds another one here, or none. */
  #run: { removals: (() => void)[]; renderScheduled: boolean } | undefined;

  constructor(options: DocumentTitleOptions) {
    this.#options = options;
  }

  start(): void {
    if (this.#run) return;
    const { contexts, subscribeActiveMenu, subscribeUnreadChanges, subscribeLocaleChanges, subscribeAuthChanges } =
      this.#options;
    const removals = [
      contexts.subscribe(this.#invalidate),
      subscribeActiveMenu(this.#invalidate),
      subscribeUnreadChanges(this.#invalidate),
      subscribeLocaleChanges?.(this.#invalidate),
      subscribeAuthChanges?.(this.#invalidate),
    ];
    this.#run = { removals: removals.filter((remove) => remove !== undefined), renderScheduled: false };
    this.#render();
    void this.#restore();
  }

  stop(): void {
    const run = this.#run;
    this.#run = undefined;
    for (const remove of run?.removals ?? []) remove();
  }

  async #restore(): Promise<void> {
    const run = this.#run;
    try {
      await this.#options.restoreUnreadState?.();
      if (run === this.#run) this.#invalidate();
    } catch {
      // The count catches up with the next sync.
    }
  }

  readonly #invalidate = (): void => {
    const run = this.#run;
    if (!run || run.renderScheduled) return;
    run.renderScheduled = true;
    queueMicrotask(() => {
      run.renderScheduled = false;
      if (run === this.#run) this.#render();
    });
  };

  #render(): void {
    const { target } = this.#options;
    const title = this.#title();
    if (target.title !== title) target.title = title;
  }

  #title(): string {
    const { contexts, getIsLoggedIn, getActiveMenu, getUnreadConversationCount } = this.#options;
    if (getIsLoggedIn?.() === false) return buildDocumentTitle({ unreadConversationCount: 0 });
    const menu = getActiveMenu();
    return buildDocumentTitle({
      unreadConversationCount: getUnreadConversationCount(),
      context: menu && contexts.get(menu.id),
      fallbackTitle: menu?.title,
    });
  }
}
