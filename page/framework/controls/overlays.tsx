import { Fragment, type ReactNode } from 'react';
import { createRoot, type Root } from 'react-dom/client';

export interface Overlay {
  /** Draws the view, in place of the one shown before. Does nothing once closed. */
  show(view: ReactNode): void;
  close(): void;
}

const views = new Map<number, ReactNode>();
let root: Root | undefined;
let lastId = 0;

/**
 * A place for a view that is opened by a call instead of standing in the tree: a toast, a question, a progress
 * dialog. They share one root of their own, which is never attached: each view puts itself on the page by a portal.
 */
export function createOverlay(): Overlay {
  const id = ++lastId;
  views.set(id, null);
  return {
    show(view) {
      if (!views.has(id)) return;
      views.set(id, view);
      draw();
    },
    close() {
      if (views.delete(id)) draw();
    },
  };
}

export function closeAllOverlays(): void {
  views.clear();
  root?.unmount();
  root = undefined;
}

function draw(): void {
  root ??= createRoot(document.createElement('div'));
  root.render([...views].map(([id, view]) => <Fragment key={id}>{view}</Fragment>));
}
