import {
  CHAT_CONTENT_MIN_WIDTH,
  getMaxThreadWidth,
  persistSummaryWidth,
  persistThreadWidth,
  restoreSummaryWidth,
  restoreThreadWidth,
  SPLITTER_DEFAULT_WIDTH,
  SUMMARY_DEFAULT_WIDTH,
  SUMMARY_MAX_WIDTH,
  SUMMARY_MIN_WIDTH,
  THREAD_DEFAULT_WIDTH,
  THREAD_MIN_WIDTH,
} from '@/framework/layout/layoutWidths';
import { ProviderListener } from '@/framework/viewModel/providerListener';

/** The limits of a column that the user can resize, and where its width is kept. */
interface ColumnWidth {
  min: number;
  initial: number;
  /** Of what the column and the conversation have together. */
  max(available: number): number;
  restore(): number;
  persist(width: number): void;
}

export const PREVIEW_WIDTH: ColumnWidth = {
  min: THREAD_MIN_WIDTH,
  initial: THREAD_DEFAULT_WIDTH,
  max: (available) => getMaxThreadWidth(available, 0),
  restore: restoreThreadWidth,
  persist: persistThreadWidth,
};

export const SUMMARY_WIDTH: ColumnWidth = {
  min: SUMMARY_MIN_WIDTH,
  initial: SUMMARY_DEFAULT_WIDTH,
  max: (available) => Math.max(SUMMARY_MIN_WIDTH, Math.min(SUMMARY_MAX_WIDTH, available - CHAT_CONTENT_MIN_WIDTH)),
  restore: restoreSummaryWidth,
  persist: persistSummaryWidth,
};

/** The width that the user gives a side panel's column. It yields to a narrow page, and grows back. */
export class PanelWidthVM extends ProviderListener {
  readonly #column: ColumnWidth;
  #chosen: number;
  /** Of the conversation and the column together; 0 until it is measured. */
  #containerWidth = 0;
  #dragStartWidth: number | undefined;

  constructor(windowWidth: number, listWidth = SPLITTER_DEFAULT_WIDTH, column = PREVIEW_WIDTH) {
    super();
    this.#column = column;
    this.#chosen = this.#clamp(column.restore(), windowWidth - listWidth);
  }

  get width(): number {
    if (this.#containerWidth <= 0) return this.#chosen;
    return Math.max(this.#column.min, Math.min(this.#chosen, this.#containerWidth - CHAT_CONTENT_MIN_WIDTH));
  }

  get maxWidth(): number {
    return this.#column.max(this.#containerWidth);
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
    this.#chosen = this.#clamp((this.#dragStartWidth ?? this.width) - deltaX, this.#containerWidth);
  }

  endDrag(): void {
    this.#dragStartWidth = undefined;
    this.#column.persist(Math.round(this.#chosen));
    this.notifyListener();
  }

  nudge(deltaX: number): void {
    this.dragBy(deltaX);
    this.endDrag();
  }

  reset(): void {
    this.#chosen = this.#column.initial;
    this.endDrag();
  }

  #clamp(width: number, available: number): number {
    return Math.max(this.#column.min, Math.min(this.#column.max(available), width));
  }
}
