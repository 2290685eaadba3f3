import { type ReactNode, useLayoutEffect } from 'react';
import { ZERuv } from '../app/ZERuv';

/** Counted over all menus: by its number React tells a page from the one of another menu in whose place it stands. */
let pagesPut = 0;

/** The pages that one main menu puts into the right pane. */
export class MenuPane {
  /** The number of the page that was put there last. */
  #opened = 0;
  /** The number of the page that stands there now. */
  #standing: number | undefined;

  /** Nobody has opened a page yet, as in a window that has just loaded. */
  get isUnused(): boolean {
    return this.#opened === 0;
  }

  get isFilled(): boolean {
    return this.#standing !== undefined;
  }

  /** The page stands alone and starts afresh, even in the place of one of its kind. */
  put(page: ReactNode): void {
    const number = ++pagesPut;
    this.#opened = number;
    ZERuv.routeRight.replaceToRoot(
      <StandingPage key={number} onChange={(isThere) => this.#mark(number, isThere)}>
        {page}
      </StandingPage>,
    );
  }

  #mark(number: number, isThere: boolean): void {
    if (isThere) this.#standing = number;
    else if (this.#standing === number) this.#standing = undefined;
  }

  /**
   * The browser's back and forward buttons change the menu, but not the right pane. So this fills it when they lead to
   * the pages' own menu, and empties it when they lead away. Other menus do the same at the same moment, in any order.
   */
  keepInStep(isOwnMenu: boolean, fill: () => void): void {
    const openedBefore = this.#opened;
    if (isOwnMenu) queueMicrotask(() => this.isFilled || this.#opened > openedBefore || fill());
    // By then a page that another menu has put there has taken this one's place.
    else setTimeout(() => this.isFilled && ZERuv.routeRight.popToRoot());
  }
}

function StandingPage({ onChange, children }: { onChange(isThere: boolean): void; children: ReactNode }) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: each page has its own element, and says so once
  useLayoutEffect(() => {
    onChange(true);
    return () => onChange(false);
  }, []);
  return children;
}
