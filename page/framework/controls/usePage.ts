import { type DOMAttributes, type RefObject, useLayoutEffect, useState } from 'react';
import { RouteManager } from '../navigation/routeManager';
import { ListenerList } from '../registry/listenerList';

/** A part of the window that the user enters and leaves as a whole: a dialog, a side panel, the page of a menu. */
export interface Page {
  readonly element: Element;
  /** Where the user was before. */
  opener: Page | undefined;
}

const ACTS = ['pointerdown', 'click', 'keydown'];

const standing = new Set<Page>();
const leaveListeners = new ListenerList<[page: Page]>();
let acts = 0;
let current: Page | undefined;

const countAct = () => {
  acts++;
};
RouteManager.shared.addHistoryListener(countAct);

export const onPageLeft = (listener: (page: Page) => void) => leaveListeners.add(listener);

/** The page in which the user acted last, or which has opened since. */
export const currentPage = (): Page | undefined => current;

/** Grows with everything that the user does, wherever that is. */
export const countActs = (): number => acts;

/** The page itself, or the one that it was opened from when it has been left. */
export function standingPage(page: Page | undefined): Page | undefined {
  let found = page;
  while (found && !standing.has(found)) found = found.opener;
  return found;
}

/**
 * Makes the element a page. Its attributes are for the same element: React tells them of what is done in the page's
 * menus too, which stand elsewhere in the document.
 * @param shown Names what the element shows, since another content is another page. False while that is covered.
 */
export function usePage(element: RefObject<Element | null>, shown: string | object | boolean): DOMAttributes<Element> {
  const [place] = useState(() => new PageElement());
  useLayoutEffect(() => {
    if (shown !== false && element.current) return place.open(element.current);
  }, [place, element, shown]);
  return place.attributes;
}

class PageElement {
  #page: Page | undefined;

  /** A page that was covered together with the one around it is entered anew. */
  readonly #act = (): void => {
    if (this.#page) current = this.#page = standing.has(this.#page) ? this.#page : enter(this.#page.element);
  };

  readonly attributes: DOMAttributes<Element> = {
    onPointerDownCapture: this.#act,
    onClickCapture: this.#act,
    onKeyDownCapture: this.#act,
    onDropCapture: this.#act,
  };

  /** Answers how to leave. */
  open(element: Element): () => void {
    this.#page = enter(element);
    return () => {
      this.#page = undefined;
      leave(element);
    };
  }
}

function enter(element: Element): Page {
  // Does nothing from the second time on.
  for (const act of ACTS) window.addEventListener(act, countAct, true);
  current = { element, opener: current };
  standing.add(current);
  return current;
}

/** With all pages inside it. */
function leave(element: Element): void {
  const left = [...standing].filter((page) => element.contains(page.element));
  for (const page of left) standing.delete(page);
  // Without this a day's pages would hold each other.
  for (const page of left) page.opener = standingPage(page.opener);
  current = standingPage(current);
  for (const page of left) leaveListeners.call(page);
}
