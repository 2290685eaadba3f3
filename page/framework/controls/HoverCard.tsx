import {
  arrow,
  autoUpdate,
  FloatingArrow,
  flip,
  offset,
  shift,
  size,
  useDismiss,
  useFloating,
} from '@floating-ui/react';
import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { leaveAfterimage } from './afterimage';
import { floatingHost } from './dialogStack';
import { focusAfterKey } from './focusAfterKey';
import './HoverCard.css';

const OPEN_DELAY_MS = 400;
const CLOSE_DELAY_MS = 200;
const EDGE = 8;

interface HoverCardProps {
  /** The name of the pinned card. */
  label: string;
  isPinned: boolean;
  onPinnedChange(isPinned: boolean): void;
  /** What a resting pointer shows. Without it only a click opens the card. */
  preview?: ReactNode;
  onPreview?(): void;
  /** What a click shows, until another click, Escape or a click elsewhere. */
  children: ReactNode;
  /** Draws the button; spread the argument on it. */
  trigger(attributes: {
    ref: RefObject<HTMLButtonElement | null>;
    'aria-expanded': boolean;
    onClick(): void;
    onPointerEnter(): void;
    onPointerLeave(): void;
  }): ReactNode;
}

/** A card with an arrow over a mark in a text: a glance while the pointer rests there, the whole after a click. */
export function HoverCard(props: HoverCardProps) {
  const { label, isPinned, onPinnedChange, preview, onPreview, children, trigger } = props;
  const button = useRef<HTMLButtonElement>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const [isPreviewed, setPreviewed] = useState(false);
  useEffect(() => () => clearTimeout(timer.current), []);

  const hover = {
    onPointerEnter() {
      clearTimeout(timer.current);
      if (isPinned || isPreviewed || !preview) return;
      timer.current = setTimeout(() => {
        setPreviewed(true);
        onPreview?.();
      }, OPEN_DELAY_MS);
    },
    onPointerLeave() {
      clearTimeout(timer.current);
      if (isPreviewed) timer.current = setTimeout(() => setPreviewed(false), CLOSE_DELAY_MS);
    },
  };

  function pin(pinned: boolean) {
    clearTimeout(timer.current);
    setPreviewed(false);
    onPinnedChange(pinned);
  }

  const isOpen = isPinned || isPreviewed;
  return (
    <>
      {trigger({ ref: button, 'aria-expanded': isOpen, onClick: () => pin(!isPinned), ...hover })}
      {isOpen && (
        <Card anchor={button} label={label} isPinned={isPinned} onDismiss={() => pin(false)} {...hover}>
          {isPinned ? children : preview}
        </Card>
      )}
    </>
  );
}

interface CardProps extends Pick<HoverCardProps, 'label' | 'isPinned' | 'children'> {
  anchor: RefObject<HTMLElement | null>;
  onDismiss(): void;
  onPointerEnter(): void;
  onPointerLeave(): void;
}

function Card({ anchor, label, isPinned, onDismiss, children, ...hover }: CardProps) {
  const [host] = useState(floatingHost);
  const tip = useRef<SVGSVGElement>(null);
  const { refs, floatingStyles, context } = useFloating({
    open: true,
    onOpenChange: onDismiss,
    placement: 'top',
    strategy: 'fixed',
    transform: false,
    middleware: [
      offset(EDGE),
      flip({ padding: EDGE }),
      shift({ padding: EDGE }),
      // In a low window neither side may have room for a whole card, which scrolls then.
      size({
        padding: EDGE,
        apply: ({ availableHeight, elements }) =>
          elements.floating.style.setProperty('--room', `${Math.floor(availableHeight)}px`),
      }),
      arrow({ element: tip, padding: 12 }),
    ],
    whileElementsMounted: autoUpdate,
  });
  useDismiss(context);
  useLayoutEffect(() => refs.setReference(anchor.current), [refs, anchor]);

  // The pinned card has links, which the keyboard must reach; and when it goes, the focus must not fall out of the text.
  useLayoutEffect(() => {
    const card = refs.floating.current;
    if (!isPinned || !card) return;
    card.focus({ preventScroll: true });
    return () => {
      if (card.contains(document.activeElement)) anchor.current?.focus({ preventScroll: true });
    };
  }, [isPinned, refs, anchor]);

  return createPortal(
    // biome-ignore lint/a11y: it only keeps clicks from the views around the trigger
    <div ref={leaveAfterimage} onClick={(event) => event.stopPropagation()}>
      {/* biome-ignore lint/a11y: a tooltip until it is pinned */}
      <div
        ref={refs.setFloating}
        className="vz-hover-card"
        style={floatingStyles}
        role={isPinned ? 'dialog' : 'tooltip'}
        aria-label={isPinned ? label : undefined}
        tabIndex={-1}
        onKeyDown={(event) => {
          const next = focusAfterKey(event.currentTarget, event);
          if (!next) return;
          event.preventDefault();
          next.focus();
        }}
        {...hover}
      >
        <FloatingArrow
          ref={tip}
          context={context}
          className="vz-hover-card__arrow"
          width={14}
          height={7}
          strokeWidth={1}
        />
        <div className="vz-hover-card__content">{children}</div>
      </div>
    </div>,
    host,
  );
}
