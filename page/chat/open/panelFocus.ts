import { afterDialogs } from '@/framework/controls/afterDialogs';
import { COMPOSER, currentOpener } from '@/framework/focus/writing';
import type { ChatRightPanelState } from '../layout/panelState';

export const THREAD_ENTRY = 'chat-thread-panel-entry';
export const SETTING_ENTRY = 'chat-channel-setting-entry';
const SEARCH_ENTRY = 'channel-search-entry';

/** Gives the focus back when a panel closes: to the panel's entry in the header, or to whatever opened it. */
export class PanelFocus {
  readonly #page: HTMLElement;
  #opener: Element | null = null;

  constructor(page: HTMLElement) {
    this.#page = page;
  }

  /** Call it at each change, before the drawing. It answers what is to do after the drawing. */
  follow(previous: ChatRightPanelState, next: ChatRightPanelState): (() => void) | undefined {
    if (hasNoEntry(next)) {
      // The next file may be opened from another card, or from within the panel.
      const opener = document.activeElement;
      const isOpenedAnew = next.previewFile !== previous.previewFile && !opener?.closest('.vz-chat-panel');
      // Whoever has left a message for the first file still goes back there, or to what has the focus in its place, unless
      // the keyboard has opened the next one.
      const leadsToMessage =
        previous.previewFile &&
        this.#opener?.matches(`${COMPOSER}, [role=group]`) &&
        !opener?.matches(':focus-visible');
      if (!hasNoEntry(previous) || (isOpenedAnew && !leadsToMessage)) this.#opener = currentOpener();
      return undefined;
    }
    // A panel that gives way to another leaves the focus alone.
    if (entryOf(next) && entryOf(next) !== entryOf(previous)) return undefined;
    const opener = hasNoEntry(previous) && this.#opener;
    const entry = entryOf(next) ? undefined : entryOf(previous);
    return () =>
      afterDialogs(() => {
        // Whoever writes beside the panel goes on, and a key that has closed it may be part of words for it.
        if (opener && document.activeElement?.matches(':focus-visible')) return;
        const target = opener || (entry && this.#page.querySelector(`[data-testid="${entry}"]`));
        if (target instanceof HTMLElement && this.#isFocusFree()) target.focus({ preventScroll: true });
      });
  }

  /** A panel that closes because of something done elsewhere must not take the focus from there. */
  #isFocusFree(): boolean {
    return document.activeElement === document.body || this.#page.contains(document.activeElement);
  }
}

function hasNoEntry(state: ChatRightPanelState): boolean {
  return Boolean(
    state.previewFile || state.channelSearchPreviewFile || state.showSummaryPanel || state.webhookIssuePreviewTarget,
  );
}

function entryOf(state: ChatRightPanelState): string | undefined {
  if (state.showChannelSetting) return SETTING_ENTRY;
  if (state.showChannelSearch) return SEARCH_ENTRY;
  return state.showThreadPanel ? THREAD_ENTRY : undefined;
}
