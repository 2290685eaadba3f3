import {
  clampNavRailWidth,
  clampWidth,
  getNavRailDragWidth,
  NAV_RAIL_COLLAPSED_WIDTH,
  persistNavRailWidth,
  persistWidth,
  restoreNavRailWidth,
  restoreWidth,
  SPLITTER_DEFAULT_WIDTH,
} from '@/framework/layout/layoutWidths';
import { ProviderListener } from '@/framework/viewModel/providerListener';

const NARROW_WINDOW_WIDTH = 640;

/** The handle right of the rail, or the one right of the left column. */
export type Handle = 'nav' | 'content';

export interface Measurement {
  window: number;
  layout: number;
  /** The layout without the rail. */
  container: number;
}

/** The widths of the main window's columns: what the user chose, what a page imposes and what fits. */
export class SplitLayoutVM extends ProviderListener {
  #wanted: Record<Handle, number> = { nav: restoreNavRailWidth(), content: restoreWidth() };
  /** While a page imposes the left width, a drag is for the moment only. */
  #imposed = false;
  /** As the layout will measure, so that it isn't drawn twice. */
  #measured: Measurement = {
    window: window.innerWidth,
    layout: window.innerWidth,
    container: window.innerWidth - this.#wanted.nav,
  };
  #drag: { handle: Handle; startWidth: number } | undefined;

  get isNarrow(): boolean {
    return this.#measured.window <= NARROW_WINDOW_WIDTH;
  }

  get navRailWidth(): number {
    return this.isNarrow ? NAV_RAIL_COLLAPSED_WIDTH : clampNavRailWidth(this.#wanted.nav, this.#measured.layout);
  }

  get leftWidth(): number {
    return clampWidth(this.#wanted.content, this.#measured.container);
  }

  get draggingTarget(): Handle | undefined {
    return this.#drag?.handle;
  }

  /** Whether content that needs this width fits beside the left column. Content without a need has no mode. */
  modeFor(contentMinWidth: number | undefined): 'single' | 'split' | undefined {
    if (!contentMinWidth) return undefined;
    return this.#measured.container < this.leftWidth + contentMinWidth ? 'single' : 'split';
  }

  /** An element that measures 0 is hidden, not narrow, and keeps its last width. */
  measure({ window, layout, container }: Measurement): void {
    const last = this.#measured;
    const next = { window, layout: layout || last.layout, container: container || last.container };
    this.#measured = next;
    if (next.window !== last.window || next.layout !== last.layout || next.container !== last.container) {
      this.notifyListener();
    }
  }

  impose(width: number | null | undefined): void {
    const imposed = typeof width === 'number' && Number.isFinite(width);
    this.#imposed = imposed;
    this.#wanted.content = imposed ? width : restoreWidth();
    this.notifyListener();
  }

  startDrag(handle: Handle): void {
    this.#drag = { handle, startWidth: handle === 'nav' ? this.navRailWidth : this.leftWidth };
    this.notifyListener();
  }

  /** Notifies nobody: the view writes the new width straight into its elements. */
  dragBy(deltaX: number): void {
    if (!this.#drag) return;
    const { handle, startWidth } = this.#drag;
    this.#wanted[handle] =
      handle === 'nav'
        ? getNavRailDragWidth(startWidth, deltaX)
        : clampWidth(Math.round(startWidth + deltaX), this.#measured.container);
  }

  endDrag(): void {
    const handle = this.#drag?.handle;
    this.#drag = undefined;
    if (handle === 'nav') persistNavRailWidth(this.#wanted.nav);
    if (handle === 'content' && !this.#imposed) persistWidth(this.#wanted.content);
    this.notifyListener();
  }

  /** A whole drag in one step, for the keyboard. */
  nudge(handle: Handle, deltaX: number): void {
    this.startDrag(handle);
    this.dragBy(deltaX);
    this.endDrag();
  }

  reset(handle: Handle): void {
    this.#wanted[handle] = handle === 'nav' ? NAV_RAIL_COLLAPSED_WIDTH : SPLITTER_DEFAULT_WIDTH;
    if (handle === 'nav') persistNavRailWidth(this.#wanted.nav);
    else persistWidth(this.#wanted.content);
    this.notifyListener();
  }
}
