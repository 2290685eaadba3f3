import type { WindowEvents } from '../types';
import { Emitter, passes } from './Emitter';

/** The end of a window's life, which runs the same way on every platform. */
export abstract class ClosableWindow extends Emitter<WindowEvents> {
  #destroyed = false;

  /** Takes the window off the screen and ends its contents. */
  protected abstract dispose(): Promise<void>;

  isDestroyed(): boolean {
    return this.#destroyed;
  }

  close(): void {
    if (!this.#destroyed && passes((event) => this.emit('closeRequested', event))) this.destroy();
  }

  destroy(): void {
    if (this.#destroyed) return;
    this.#destroyed = true;
    void this.dispose().then(() => this.emit('closed'));
  }
}
