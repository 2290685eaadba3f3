import { autoUpdate, flip, offset, type Placement, shift, useDismiss, useFloating } from '@floating-ui/react';
import {
  type AriaRole,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useState,
} from 'react';
import { createPortal } from 'react-dom';
import { leaveAfterimage } from './afterimage';
import { classNames } from './classNames';
import { floatingHost, returnFocus } from './dialogStack';
import { focusAfterKey } from './focusAfterKey';
import { belongsToInputMethod } from './inputMethod';
import './NavFlyout.css';

const GAP = 8;

interface NavFlyoutProps {
  open: boolean;
  triggerRef: RefObject<HTMLElement | null>;
  /** In the window. It stands there, and not beside the trigger. */
  point?: { x: number; y: number };
  onOpenChange: (open: boolean) => void;
  size?: 'sm' | 'md' | 'lg';
  placement?: Placement;
  /** A press beside the panel only closes it. Without a cover over the page, it also does what it always does there. */
  coversPage?: boolean;
  role?: AriaRole;
  ariaLabel?: string;
  ariaLabelledby?: string;
  className?: string;
  children?: ReactNode;
}

/** A floating panel beside a button. It takes the focus while it is open and hands it back to the button. */
export function NavFlyout({ open, ...props }: NavFlyoutProps) {
  return open ? <OpenFlyout {...props} /> : null;
}

function OpenFlyout({
  triggerRef,
  point,
  onOpenChange,
  size = 'md',
  placement = 'right-end',
  coversPage = true,
  role,
  ariaLabel,
  ariaLabelledby,
  className,
  children,
}: Omit<NavFlyoutProps, 'open'>) {
  const [host] = useState(floatingHost);
  const { refs, floatingStyles, context } = useFloating({
    open: true,
    onOpenChange,
    placement,
    strategy: 'fixed',
    // Placed by top and left: a transform would trap whatever is fixed inside the panel.
    transform: false,
    // With too little room on either side it lies over its trigger, and not beyond the window's edge.
    middleware: [offset(GAP), flip({ crossAxis: false }), shift({ padding: GAP, crossAxis: true })],
    whileElementsMounted: autoUpdate,
  });
  useDismiss(context, { enabled: !coversPage, escapeKey: false });

  useLayoutEffect(() => {
    refs.setReference(point ? { getBoundingClientRect: () => new DOMRect(point.x, point.y) } : triggerRef.current);
  }, [refs, triggerRef, point]);

  useEffect(() => {
    const panel = refs.floating.current;
    if (!panel?.contains(document.activeElement)) panel?.focus({ preventScroll: true });
  }, [refs]);

  // At once, so that a dialog opened by one of the items finds the trigger focused and returns there in its turn.
  useLayoutEffect(() => () => returnFocus(refs.floating.current, triggerRef.current), [refs, triggerRef]);

  const closeOnEscape = useEffectEvent((event: globalThis.KeyboardEvent) => {
    if (event.key !== 'Escape' || belongsToInputMethod(event) || floatingHost() !== host) return;
    event.stopPropagation();
    onOpenChange(false);
  });
  useEffect(() => {
    document.addEventListener('keydown', closeOnEscape, true);
    return () => document.removeEventListener('keydown', closeOnEscape, true);
  }, []);

  function moveFocus(event: KeyboardEvent<HTMLElement>) {
    const next = focusAfterKey(event.currentTarget, event);
    if (!next) return;
    event.preventDefault();
    next.focus();
  }

  return createPortal(
    // biome-ignore lint/a11y: it only keeps clicks from the views that contain the flyout
    <div ref={leaveAfterimage} onClick={(event) => event.stopPropagation()}>
      <div
        className="vz-navrail__flyout-mask"
        aria-hidden
        hidden={!coversPage}
        onClick={() => onOpenChange(false)}
        onContextMenu={(event) => {
          event.preventDefault();
          onOpenChange(false);
        }}
      />
      {/* biome-ignore lint/a11y: the role is the caller's */}
      <div
        ref={refs.setFloating}
        className={classNames('vz-navrail__flyout', `vz-navrail__flyout--${size}`, className)}
        style={floatingStyles}
        role={role}
        aria-label={ariaLabel}
        aria-labelledby={ariaLabelledby}
        tabIndex={-1}
        onKeyDown={moveFocus}
      >
        {children}
      </div>
    </div>,
    host,
  );
}
