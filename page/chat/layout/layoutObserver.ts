import { SPLITTER_DEFAULT_WIDTH } from '@/framework/layout/layoutWidths';
import { type ChatContentLayout, type LayoutPanelKind, resolveChatLayout } from './layoutRule';

export interface ChatLayoutObserver {
  /** Decides again at once. */
  update(kind: LayoutPanelKind): void;
  dispose(): void;
}

/** Applies the layout rule now and in every frame in which a width has changed, and reports each new decision. */
export function observeChatLayout(
  root: HTMLElement,
  onChange: (layout: ChatContentLayout) => void,
): ChatLayoutObserver {
  const container = root.closest<HTMLElement>('.vz-layout-content');
  const list = container?.querySelector(':scope > .vz-layout-content-left');
  let kind: LayoutPanelKind = 'none';
  let reported: ChatContentLayout | undefined;
  let frame = 0;
  let disposed = false;

  function navigationWidth(): number {
    if (!container || !list || getComputedStyle(list).display === 'none') return 0;
    const width = getComputedStyle(container).getPropertyValue('--vz-width-layout-content-left');
    return Number.parseFloat(width) || SPLITTER_DEFAULT_WIDTH;
  }

  function evaluate(): void {
    const { width } = (container ?? root).getBoundingClientRect();
    if (disposed || width <= 0) return;
    const layout = resolveChatLayout(width, navigationWidth(), kind);
    if (container) container.dataset.chatNavigation = layout.navigationCollapsed ? 'collapsed' : 'visible';
    if (layout.panelLayout === reported?.panelLayout && layout.navigationCollapsed === reported.navigationCollapsed) {
      return;
    }
    reported = layout;
    onChange(layout);
  }

  function evaluateSoon(): void {
    frame ||= requestAnimationFrame(() => {
      frame = 0;
      evaluate();
    });
  }

  const sizes = new ResizeObserver(evaluateSoon);
  for (const element of [root, container, list]) if (element) sizes.observe(element);
  // The main layout writes the list's width there, also while the list is collapsed and has no size to observe.
  const styles = new MutationObserver(evaluateSoon);
  if (container) styles.observe(container, { attributeFilter: ['style'] });
  evaluate();

  return {
    update(next) {
      kind = next;
      evaluate();
    },
    dispose() {
      disposed = true;
      cancelAnimationFrame(frame);
      sizes.disconnect();
      styles.disconnect();
      container?.removeAttribute('data-chat-navigation');
    },
  };
}
