import type { ApplicationEvents, PlatformWindow, WindowOptions } from '../types';
import { Emitter } from './Emitter';
import { WindowList } from './WindowList';

/** An application's windows and its orderly quit, which depend on each other. */
export abstract class Lifecycle<Window extends PlatformWindow> extends Emitter<ApplicationEvents> {
  readonly windows: WindowList<Window>;
  #quitting = false;

  constructor(makeWindow: (options: WindowOptions) => Window) {
    super();
    this.windows = new WindowList(makeWindow, () => {
      if (this.#quitting) this.finishQuit();
      else this.emit('allWindowsClosed');
    });
  }

  /** The last window of an orderly quit has closed. */
  protected abstract finishQuit(): void;

  quit(): void {
    if (this.#quitting) return;
    this.#quitting = true;
    this.emit('beforeQuit');
    for (const window of this.windows.all()) {
      window.close();
      if (!window.isDestroyed()) {
        this.#quitting = false;
        return;
      }
    }
    if (this.windows.isEmpty()) this.finishQuit();
  }
}
