import {
  CHAT_CONTENT_MIN_WIDTH,
  clampThreadWidth,
  getMaxThreadWidth,
  persistThreadWidth,
  restoreThreadWidth,
  THREAD_DEFAULT_WIDTH,
  THREAD_MIN_WIDTH,
} from '@/framework/layout/layoutWidths';
import { ProviderListener } from '@/framework/viewModel/providerListener';

/** The width that the user gives the column of the file preview. It yields to a narrow page, and grows back. */
export class PanelWidthVM extends ProviderListener {
  #chosen: number;
  /** Of the conversation and the column together; 0 until it is measured. */
  #containerWidth = 0;
  #dragStartWidth: number | undefined;

  constructor(windowWidth: number, listWidth?: number) {
    super();
    this.#chosen = clampThreadWidth(restoreThreadWidth(), windowWidth, listWidth);
  }

  get width(): number {
    if (this.#containerWidth <= 0) return this.#chosen;
    return Math.max(THREAD_MIN_WIDTH, Math.min(this.#chosen, this.#containerWidth - CHAT_CONTENT_MIN_WIDTH));
  }

  get maxWidth(): number {
    return getMaxThreadWidth(this.#containerWidth, 0);
  }

  get isDragging(): boolean {
    return this.#dragStartWidth !== undefined;
  }

  measure(containerWidth: number): void {
    if (containerWidth <= 0 || containerWidth === this.#containerWidth) return;
    this.#containerWidth = containerWidth;
    this.notifyListener();
  }

  startDrag(): void {
    this.#dragStartWidth = this.width;
    this.notifyListener();
  }

  /** Notifies nobody: the view writes the width itself, and draws once at the end. The handle is on the left edge. */
  dragBy(deltaX: number): void {
    this.#chosen = clampThreadWidth((this.#dragStartWidth ?? this.width) - deltaX, this.#containerWidth, 0);
  }

  endDrag(): void {
    this.#dragStartWidth = undefined;
    persistThreadWidth(Math.round(this.#chosen));
    this.notifyListener();
  }

  nudge(deltaX: number): void {
    this.dragBy(deltaX);
    this.endDrag();
  }

  reset(): void {
    this.#chosen = THREAD_DEFAULT_WIDTH;
    this.endDrag();
  }
}
