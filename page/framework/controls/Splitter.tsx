/*
 * Turns mouse drags and arrow keys on a column's edge into callbacks; the width itself stays with
 * the caller. A press starts `followMouse`, whose returned function is kept in a ref, so that a
 * new press or an unmount can end the drag.
 */
import { type KeyboardEvent, type MouseEvent as ReactMouseEvent, useEffect, useRef } from 'react';
import { classNames } from './classNames';
import './Splitter.css';

const KEY_STEPS: Record<string, number> = { ArrowLeft: -16, ArrowRight: 16 };

interface SplitterProps {
  className: string;
  label: string;
  width: number;
  min: number;
  max: number;
  active: boolean;
  onDragStart(): void;
  /**
   * Counts from where the drag began, not from the last move: pressed at 300, the mouse at 340
   * gives 40 and then at 350 gives 50.
   */
  onDrag(deltaX: number): void;
  onDragEnd(): void;
  /**
   * A step from the present width, 16 or -16 for each key press.
   */
  onNudge(deltaX: number): void;
  onReset(): void;
}

/** The handle on a column's edge. It follows the mouse and the arrow keys, and a double click resets the column. */
export function Splitter({ className, label, width, min, max, active, ...on }: SplitterProps) {
  const endDrag = useRef<() => void>(undefined);
  useEffect(() => () => endDrag.current?.(), []);

  function startDrag(event: ReactMouseEvent) {
    if (event.button !== 0) return;
    event.preventDefault();
    // Ends a drag that is still running before the next one starts. After a finished drag this
    // does nothing, since a controller aborts only once.
    endDrag.current?.();
    on.onDragStart();
    endDrag.current = followMouse(event.clientX, on.onDrag, on.onDragEnd);
  }

  function nudge(event: KeyboardEvent) {
    const step = KEY_STEPS[event.key];
    if (!step) return;
    event.preventDefault();
    on.onNudge(step);
  }

  return (
    <>
      <hr
        className={classNames('vz-splitter', active && 'vz-splitter--active', className)}
        aria-label={label}
        aria-orientation="vertical"
        aria-valuemin={min}
        aria-valuemax={max}
        aria-valuenow={width}
        tabIndex={0}
        onMouseDown={startDrag}
        onDoubleClick={on.onReset}
        onKeyDown={nudge}
      />
      {active && <div className="vz-splitter__overlay" />}
    </>
  );
}

/** Reports the mouse until its button goes up, it leaves the window or the window loses the focus. Answers the end. */
function followMouse(startX: number, onMove: (deltaX: number) => void, onEnd: () => void): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  const end = () => listening.abort();

  // Every way to end goes through the abort, so `onEnd` runs once and the listeners below go with
  // it.
  signal.addEventListener('abort', onEnd);
  document.addEventListener('mousemove', (event) => onMove(event.clientX - startX), { signal });
  // `relatedTarget` is null when the mouse leaves the window, not when it passes between elements.
  document.addEventListener('mouseout', (event) => event.relatedTarget || end(), { signal });
  window.addEventListener('mouseup', end, { signal });
  window.addEventListener('blur', end, { signal });
  return end;
}
