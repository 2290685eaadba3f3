import {
  type ReactElement,
  type ReactNode,
  type SyntheticEvent,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { createPortal } from 'react-dom';
import { VZButton } from './VZButton';
import './Tooltip.css';

const HOVER_DELAY_MS = 400;

type Placement = 'top' | 'right' | 'bottom' | 'left';

interface TooltipProps {
  /** Without content there is no tooltip. */
  content: ReactNode;
  placement?: Placement;
  /** Milliseconds that the pointer has to rest. The keyboard focus shows the tooltip at once. */
  delay?: number;
  children: ReactElement<{ onClick?: unknown }>;
}

/** A hint for its one child. The browser places it (popover and anchor positioning), so it needs no library. */
export function Tooltip({ content, placement = 'top', delay = HOVER_DELAY_MS, children }: TooltipProps) {
  const [request, setRequest] = useState<{ anchor: HTMLElement; delay: number }>();
  const hide = () => setRequest(undefined);

  function show({ currentTarget }: SyntheticEvent, after: number) {
    const anchor = currentTarget.firstElementChild;
    if (anchor instanceof HTMLElement) setRequest({ anchor, delay: after });
  }

  const showAtOnce = (event: SyntheticEvent) => show(event, 0);
  // A button that does nothing else, such as a question mark, answers each click. The page holds back the second of two.
  const isSign = children.type === VZButton && !children.props.onClick;
  const pressed = isSign ? { onClick: showAtOnce, onDoubleClick: showAtOnce } : { onPointerDown: hide };

  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it draws no box and only overhears its child's events */}
      <span
        className="vz-tooltip-trigger"
        onPointerEnter={(event) => show(event, delay)}
        onPointerLeave={hide}
        {...pressed}
        onFocus={(event) => event.target.matches(':focus-visible') && showAtOnce(event)}
        onBlur={hide}
        onKeyDown={hide}
      >
        {children}
      </span>
      {request && content ? (
        <TooltipBubble {...request} placement={placement}>
          {content}
        </TooltipBubble>
      ) : null}
    </>
  );
}

/** For an owner that has one tooltip for many elements, such as the cells of a table. */
export function TooltipBubble({
  anchor,
  delay = HOVER_DELAY_MS,
  placement = 'top',
  children,
}: {
  anchor: HTMLElement;
  delay?: number;
  placement?: Placement;
  children: ReactNode;
}) {
  const id = useId();
  const bubble = useRef<HTMLDivElement>(null);
  const [due, setDue] = useState(delay === 0);

  useEffect(() => {
    const timer = setTimeout(() => setDue(true), delay);
    return () => clearTimeout(timer);
  }, [delay]);

  useLayoutEffect(() => {
    if (!due) return;
    // A browser that doesn't ask what it belongs to, or can't place it there, would draw it anywhere.
    let isPlaced = false;
    bubble.current?.showPopover?.({
      get source() {
        isPlaced = CSS.supports('position-area', 'top');
        return anchor;
      },
    });
    if (!isPlaced) bubble.current?.hidePopover?.();
    const name = anchor.ariaLabel ?? anchor.textContent;
    const onlyRepeatsTheName = name.startsWith(bubble.current?.textContent ?? '');
    if (onlyRepeatsTheName || anchor.hasAttribute('aria-describedby')) return;
    anchor.setAttribute('aria-describedby', id);
    return () => anchor.removeAttribute('aria-describedby');
  }, [due, anchor, id]);

  if (!due) return null;
  return createPortal(
    <div ref={bubble} id={id} role="tooltip" popover="manual" className={`vz-tooltip vz-tooltip--${placement}`}>
      <div className="vz-tooltip__bubble">{children}</div>
    </div>,
    anchor.closest('dialog') ?? document.body,
  );
}
