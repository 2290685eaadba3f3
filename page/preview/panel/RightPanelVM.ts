import { clampWidth, persistStoredWidth, restorePanelWidth } from '@/framework/layout/layoutWidths';
import { ProviderListener } from '@/framework/viewModel/providerListener';

export interface ResizablePanelSize {
  minWidth: number;
  defaultWidth: number;
  maxWidth: number;
  storageKey: string;
  /** The largest share of its container that the panel takes; half when not given. */
  maxContainerRatio?: number;
}

/** The width of a resizable panel. Only what the user chooses is stored, never what a narrow container forces. */
export class RightPanelVM extends ProviderListener {
  width: number;
  /** The container is too narrow for two columns. */
  compact = false;

  readonly #size: ResizablePanelSize;
  #containerWidth = 0;
  #dragStartWidth: number | undefined;

  constructor(size: ResizablePanelSize) {
    super();
    this.#size = size;
    this.width = restorePanelWidth(size.storageKey, size.defaultWidth);
  }

  get maxWidth(): number {
    return this.#clamp(Number.POSITIVE_INFINITY);
  }

  get isDragging(): boolean {
    return this.#dragStartWidth !== undefined;
  }

  measure(containerWidth: number): void {
    this.#containerWidth = containerWidth;
    this.compact = containerWidth < 2 * this.#size.minWidth;
    if (!this.compact) this.width = this.#clamp(this.width);
    this.notifyListener();
  }

  startDrag(): void {
    this.#dragStartWidth = this.width;
    this.notifyListener();
  }

  /** Notifies nobody: the view writes the width itself, and draws once at the end. The handle is on the left edge. */
  dragBy(deltaX: number): void {
    this.width = this.#clamp((this.#dragStartWidth ?? this.width) - deltaX);
  }

  endDrag(): void {
    this.#dragStartWidth = undefined;
    this.settleAt(this.width);
  }

  settleAt(width: number): void {
    this.width = this.#clamp(Math.round(width));
    persistStoredWidth(this.#size.storageKey, this.width);
    this.notifyListener();
  }

  #clamp(width: number): number {
    const { minWidth, maxWidth, maxContainerRatio = 0.5 } = this.#size;
    return clampWidth(width, this.#containerWidth, minWidth, maxWidth, maxContainerRatio);
  }
}
