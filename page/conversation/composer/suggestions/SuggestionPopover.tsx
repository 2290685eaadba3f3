import { autoUpdate, flip, offset, shift, useFloating } from '@floating-ui/react';
import { type ComponentProps, type ReactNode, useLayoutEffect } from 'react';
import { createPortal } from 'react-dom';
import { classNames } from '@/framework/controls/classNames';
import { floatingHost } from '@/framework/controls/dialogStack';
import type { SuggestionList } from './suggestionList';
import './suggestions.css';

const GAP = 8;
const HEADER_HEIGHT = 56;

interface SuggestionPopoverProps {
  anchor(): DOMRect | null;
  className: string;
  children: ReactNode;
}

/** Floats at the caret, above it where there is room: the composer stands at the foot of the window. */
export function SuggestionPopover({ anchor, className, children }: SuggestionPopoverProps) {
  const { refs, floatingStyles } = useFloating({
    placement: 'top-start',
    strategy: 'fixed',
    transform: false,
    middleware: [
      offset({ mainAxis: GAP, crossAxis: -GAP }),
      flip({ crossAxis: false, padding: { top: HEADER_HEIGHT } }),
      shift({ padding: GAP }),
    ],
    // The caret is no element that could be observed, and it moves whenever the composer grows.
    whileElementsMounted: (caret, popover, update) => autoUpdate(caret, popover, update, { animationFrame: true }),
  });
  useLayoutEffect(
    () => refs.setPositionReference({ getBoundingClientRect: () => anchor() ?? new DOMRect() }),
    [refs, anchor],
  );

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps the focus in the editor
    <div
      ref={refs.setFloating}
      className={classNames('vz-suggestions', className)}
      style={floatingStyles}
      onMouseDown={(event) => event.preventDefault()}
    >
      {children}
    </div>,
    floatingHost(),
  );
}

interface SuggestionOptionProps<Item> extends ComponentProps<'div'> {
  list: SuggestionList<Item>;
  index: number;
}

export function SuggestionOption<Item>({ list, index, ...attributes }: SuggestionOptionProps<Item>) {
  return (
    // biome-ignore lint/a11y: the editor keeps the focus and takes the keys
    <div
      id={list.optionId(index)}
      role="option"
      aria-selected={index === list.activeIndex}
      className="vz-suggestions__option"
      onPointerMove={(event) => list.point(index, event)}
      onClick={() => list.choose(index)}
      {...attributes}
    />
  );
}

/** For a list that draws all its options. */
export function useActiveOptionInView<Item>({ activeOptionId, isLedByKeys }: SuggestionList<Item>): void {
  useLayoutEffect(() => {
    if (activeOptionId && isLedByKeys) document.getElementById(activeOptionId)?.scrollIntoView({ block: 'nearest' });
  }, [activeOptionId, isLedByKeys]);
}
