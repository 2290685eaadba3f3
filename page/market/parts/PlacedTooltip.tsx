import { type ReactNode, useId, useLayoutEffect, useRef } from 'react';
import { createPortal } from 'react-dom';
import { getDescriptionTooltipStyle, getTagTooltipStyle, type TooltipPlace } from './placement';
import './PlacedTooltip.css';

interface PlacedTooltipProps {
  anchor: HTMLElement;
  place(anchor: HTMLElement, tooltip: HTMLElement): TooltipPlace;
  children: ReactNode;
}

/** A tooltip with a place of its own making, for long texts. It describes its anchor while it shows. */
export function PlacedTooltip({ anchor, place, children }: PlacedTooltipProps) {
  const id = useId();
  const bubble = useRef<HTMLDivElement>(null);

  // It has to be in the page to be measured, and stands in its place before the first paint.
  useLayoutEffect(() => {
    const tooltip = bubble.current;
    if (!tooltip) return;
    tooltip.showPopover?.();
    const { left, top, maxWidth, maxHeight } = place(anchor, tooltip);
    Object.assign(tooltip.style, { left: `${left}px`, top: `${top}px`, maxWidth: `${maxWidth}px` });
    if (maxHeight !== undefined) tooltip.style.maxHeight = `${maxHeight}px`;
  });

  useLayoutEffect(() => {
    anchor.setAttribute('aria-describedby', id);
    return () => anchor.removeAttribute('aria-describedby');
  }, [anchor, id]);

  return createPortal(
    <div ref={bubble} id={id} role="tooltip" popover="manual" className="vz-placed-tooltip">
      {children}
    </div>,
    anchor.closest('dialog') ?? document.body,
  );
}

/** For a description in a page that scrolls below its header. */
export function placeDescription(anchor: HTMLElement, tooltip: HTMLElement): TooltipPlace {
  return getDescriptionTooltipStyle(anchor.getBoundingClientRect(), tooltip.getBoundingClientRect(), {
    pageLeft: anchor.closest('.vz-market-page')?.getBoundingClientRect().left,
    contentTop: anchor.closest('.vz-market-page__body')?.getBoundingClientRect().top,
    ...viewport(),
  });
}

export function placeTag(anchor: HTMLElement): TooltipPlace {
  return getTagTooltipStyle(anchor.getBoundingClientRect(), viewport());
}

const viewport = () => ({ viewportWidth: window.innerWidth, viewportHeight: window.innerHeight });
