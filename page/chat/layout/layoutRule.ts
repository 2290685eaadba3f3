import { CHAT_CONTENT_MIN_WIDTH } from '@/framework/layout/layoutWidths';

const SEARCH_CONTENT_MIN_WIDTH = 320;
const CHAT_PANEL_SPLIT_MIN_WIDTH = 2 * CHAT_CONTENT_MIN_WIDTH;
const SEARCH_PANEL_SPLIT_MIN_WIDTH = CHAT_CONTENT_MIN_WIDTH + SEARCH_CONTENT_MIN_WIDTH;

/** What stands beside the conversation. "threadPreview" is a file preview that returns to the thread panel. */
export type LayoutPanelKind = 'none' | 'search' | 'thread' | 'summary' | 'threadPreview' | 'preview';

export type PanelLayout = 'split' | 'overlay';

export interface ChatContentLayout {
  /** The conversation list is hidden to make room. */
  navigationCollapsed: boolean;
  panelLayout: PanelLayout;
}

/** `width` is that of list and conversation together. */
export function resolveChatLayout(width: number, navigationWidth: number, kind: LayoutPanelKind): ChatContentLayout {
  const isNarrow = kind === 'search' || kind === 'thread' || kind === 'summary';
  // Only a file opened from the conversation is worth the list: the two are read side by side.
  const wanted = kind === 'preview' ? CHAT_PANEL_SPLIT_MIN_WIDTH : CHAT_CONTENT_MIN_WIDTH;
  const navigationCollapsed = width < navigationWidth + wanted;
  const room = navigationCollapsed ? width : width - navigationWidth;
  const fits = room >= (isNarrow ? SEARCH_PANEL_SPLIT_MIN_WIDTH : CHAT_PANEL_SPLIT_MIN_WIDTH);
  return { navigationCollapsed, panelLayout: fits ? 'split' : 'overlay' };
}
