/*
 * Plays a window as a few flags and the memory contents that it owns. The shell's calls and the
 * user's acts change the same flags, while `ClosableWindow` supplies the closing. Focus is shared
 * between windows: taking it clears it on all those that the surroundings list.
 */
import { ClosableWindow } from '../common/ClosableWindow';
import type { MessageRouter } from '../common/MessageRouter';
import type { MenuItem, PlatformWindow, WindowOptions } from '../types';
import { MemoryContents } from './MemoryContents';

interface Surroundings {
  messages: MessageRouter;
  /**
   * Called afresh for each focus change, since windows come and go.
   */
  windows(): MemoryWindow[];
}

/** `close` also plays the user's click on the close button. */
export class MemoryWindow extends ClosableWindow implements PlatformWindow {
  readonly options: WindowOptions;
  readonly contents: MemoryContents;
  title = '';
  centered = false;
  menuBar: MenuItem[] | undefined;
  readonly #surroundings: Surroundings;
  #visible = false;
  #focused = false;
  #minimized = false;
  #fullScreen = false;

  constructor(options: WindowOptions, surroundings: Surroundings) {
    super();
    this.options = options;
    this.#surroundings = surroundings;
    this.contents = new MemoryContents(surroundings.messages, options.bridge?.arguments ?? []);
    // Only the first finished load counts, so `firstPaint` comes once. A load that ends in an
    // error doesn't use it up.
    this.contents.once('loadFinished', () => queueMicrotask(() => this.emit('firstPaint')));
  }

  center(): void {
    this.centered = true;
  }

  show(): void {
    // An offscreen window stays invisible, and so `focus` does nothing on it either.
    this.#visible = !this.options.offscreen;
  }

  hide(): void {
    this.#visible = false;
    this.blur();
  }

  focus(): void {
    if (!this.#visible || this.#minimized) return;
    // The list may include this window, so its own flag must be set after the loop.
    for (const window of this.#surroundings.windows()) window.blur();
    this.#focused = true;
  }

  restore(): void {
    this.#minimized = false;
  }

  isFocused(): boolean {
    return this.#focused;
  }

  isVisible(): boolean {
    return this.#visible;
  }

  isMinimized(): boolean {
    return this.#minimized;
  }

  isFullScreen(): boolean {
    return this.#fullScreen;
  }

  setFullScreen(fullScreen: boolean): void {
    // Compares with the old value before it is overwritten: leaving twice raises one event, and
    // entering raises none.
    if (this.#fullScreen && !fullScreen) queueMicrotask(() => this.emit('leftFullScreen'));
    this.#fullScreen = fullScreen;
  }

  setTitle(title: string): void {
    this.title = title;
  }

  setMenuBar(menu: MenuItem[]): void {
    this.menuBar = menu;
  }

  /** The user turns to another program. */
  blur(): void {
    this.#focused = false;
  }

  /** The user minimises the window. */
  minimize(): void {
    // `isVisible` stays as it was, but `focus` is refused until `restore`, which doesn't itself
    // bring focus back.
    this.#minimized = true;
    this.blur();
  }

  protected async dispose(): Promise<void> {
    this.hide();
    // Raises `destroyed`, which also ends a load that was waiting for a network that never
    // answers.
    this.contents.destroy();
  }
}
