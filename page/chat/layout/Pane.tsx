import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { afterDialogs } from '@/framework/controls/afterDialogs';
import { classNames } from '@/framework/controls/classNames';
import { ErrorBoundary } from '@/framework/controls/ErrorBoundary';
import { usePage } from '@/framework/controls/usePage';
import { beginWriting } from '@/framework/focus/writing';
import './Pane.css';

interface PaneProps {
  /** Another pane lies on top. This one keeps its state and its scroll position, and is out of reach. */
  covered?: boolean;
  /** Something is to be written in it once it has loaded. Its opener would take the first blank for another press. */
  awaitsWords?: boolean;
  /** Names the content when it fails to draw. */
  moduleName?: string;
  className?: string;
  children: ReactNode;
}

/** One page of a side panel. When it comes to the front it takes up a focus that would otherwise be lost. */
export function Pane({ covered = false, awaitsWords = false, moduleName, className, children }: PaneProps) {
  const pane = useRef<HTMLDivElement>(null);
  const page = usePage(pane, !covered);
  const focusedWhenCovered = useRef<Element | null>(null);

  useLayoutEffect(() => {
    if (covered) {
      // What a mouse has pressed would take the next blank for another press.
      focusedWhenCovered.current = pane.current?.querySelector(':focus-visible') ?? null;
      return;
    }
    afterDialogs(() => {
      if (!isFocusLost()) return;
      const former = focusedWhenCovered.current;
      (former instanceof HTMLElement && former.isConnected ? former : pane.current)?.focus({ preventScroll: true });
    });
  }, [covered]);
  useLayoutEffect(() => {
    if (awaitsWords) beginWriting(pane.current);
  }, [awaitsWords]);

  return (
    <div
      ref={pane}
      className={classNames('vz-chat-pane', className)}
      inert={covered}
      aria-hidden={covered || undefined}
      tabIndex={-1}
      {...page}
    >
      <ErrorBoundary moduleName={moduleName}>{children}</ErrorBoundary>
    </div>
  );
}

function isFocusLost(): boolean {
  const focused = document.activeElement;
  return !focused || focused === document.body || focused.closest('[inert]') !== null;
}
