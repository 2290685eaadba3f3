/*
 * Keeps the open windows of an application and reports when the last one has gone. A window enters
 * through `create` and leaves after its `closed` event. Between its destruction and that event it
 * still counts for `isEmpty`, while `all`, `focused` and `of` already pass over it.
 */
import type { Contents, PlatformWindow, WindowOptions, Windows } from '../types';

export class WindowList<Window extends PlatformWindow> implements Windows {
  readonly #open = new Set<Window>();
  readonly #make: (options: WindowOptions) => Window;
  readonly #onEmpty: () => void;

  constructor(make: (options: WindowOptions) => Window, onEmpty: () => void) {
    this.#make = make;
    this.#onEmpty = onEmpty;
  }

  create(options: WindowOptions): Window {
    const window = this.#make(options);
    this.#open.add(window);
    // Deferred, so that the window's own listeners hear of its end first.
    window.once('closed', () => queueMicrotask(() => this.#forget(window)));
    return window;
  }

  all(): Window[] {
    // Returns a new array, so callers can close windows while they go through it.
    return [...this.#open].filter((window) => !window.isDestroyed());
  }

  /** False while a destroyed window has not yet reported `closed`. */
  isEmpty(): boolean {
    return this.#open.size === 0;
  }

  focused(): Window | undefined {
    return this.all().find((window) => window.isFocused());
  }

  of(contents: Contents): Window | undefined {
    return this.all().find((window) => window.contents === contents);
  }

  #forget(window: Window): void {
    this.#open.delete(window);
    // Runs each time the list becomes empty, so it can happen again after a new window was opened
    // and closed.
    if (this.isEmpty()) this.#onEmpty();
  }
}
