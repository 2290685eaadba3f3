// Where the tooltips lie that show a cut text whole. All values are pixels in the window.

const MARGIN = 12;
const GAP = 8;

export interface TooltipPlace {
  left: number;
  top: number;
  maxWidth: number;
  maxHeight?: number;
}

interface Bounds {
  /** The left edge of the page, and the upper one of the area that scrolls. */
  pageLeft?: number;
  contentTop?: number;
  viewportWidth: number;
  viewportHeight: number;
}

/** Above the text if there is room, else on the side with more of it, and never beyond the page. */
export function getDescriptionTooltipStyle(
  anchor: Pick<DOMRect, 'left' | 'top' | 'bottom'>,
  tooltip: Pick<DOMRect, 'width' | 'height'>,
  { pageLeft = MARGIN, contentTop = MARGIN, viewportWidth, viewportHeight }: Bounds,
): Required<TooltipPlace> {
  const [left, top] = [Math.max(pageLeft, MARGIN), Math.max(contentTop, MARGIN)];
  const [right, bottom] = [viewportWidth - MARGIN, viewportHeight - MARGIN];
  const above = Math.max(0, anchor.top - top - GAP);
  const below = Math.max(0, bottom - anchor.bottom - GAP);
  const isAbove = tooltip.height <= above || (tooltip.height > below && above > below);

  const maxHeight = Math.max(96, isAbove ? above : below);
  const height = Math.min(tooltip.height, maxHeight);
  const wantedTop = isAbove ? anchor.top - height - GAP : anchor.bottom + GAP;
  return {
    left: Math.max(left + MARGIN, Math.min(anchor.left, right - tooltip.width)),
    top: Math.max(top, Math.min(wantedTop, bottom - height)),
    maxWidth: clamp(right - left - MARGIN, 180, 420),
    maxHeight,
  };
}

/** Under the tag, and as far to the left as the window demands. */
export function getTagTooltipStyle(
  anchor: Pick<DOMRect, 'left' | 'bottom'>,
  { viewportWidth, viewportHeight }: Pick<Bounds, 'viewportWidth' | 'viewportHeight'>,
): TooltipPlace {
  const maxWidth = clamp(viewportWidth - 2 * MARGIN, 180, 360);
  return {
    left: Math.max(MARGIN, Math.min(anchor.left, viewportWidth - maxWidth - MARGIN)),
    top: Math.min(anchor.bottom + 6, viewportHeight - MARGIN),
    maxWidth,
  };
}

const clamp = (value: number, min: number, max: number): number => Math.min(max, Math.max(min, value));
