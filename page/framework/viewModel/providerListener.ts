type RenderCallback = (afterRender?: () => void) => void;

/** The base of every view model: it holds state and tells its views when that has changed. */
export class ProviderListener {
  #callback: RenderCallback | undefined;
  readonly #listeners = new Set<() => void>();
  #notifications = 0;

  /** Counts the notifications. A view model changes in place, so this is what a view compares. */
  get notifyRevision(): number {
    return this.#notifications;
  }

  /** `afterRender` runs once the view that owns this view model has drawn the change; without such a view, never. */
  notifyListener(afterRender?: () => void): void {
    this.#notifications++;
    this.#callback?.(afterRender);
    for (const listener of [...this.#listeners]) {
      try {
        listener();
      } catch (error) {
        console.warn('[ProviderListener] subscriber threw', error);
      }
    }
  }

  /** Sets the owning view's render callback. The removal leaves a later owner's callback alone. */
  listen(callback: RenderCallback): () => void {
    this.#callback = callback;
    return () => {
      if (this.#callback === callback) this.#callback = undefined;
    };
  }

  addListener(listener: () => void): () => void {
    this.#listeners.add(listener);
    return () => this.removeListener(listener);
  }

  removeListener(listener: () => void): void {
    this.#listeners.delete(listener);
  }

  clearListeners(): void {
    this.#callback = undefined;
    this.#listeners.clear();
  }

  /** The owning view has mounted. In development React mounts twice, so this may follow `didUnMount`. */
  didMount(): void {}

  didUnMount(): void {}

  /**
   * Loads again what the view shows of the service, where something has changed elsewhere. What is in view stays until
   * the answer is there, and what the user has typed in any case. Called while the owning view is mounted.
   */
  renew?(): void;
}
