/*
 * Keeps listeners by event name and calls them synchronously, in the order they were added.
 * `passes` builds on such synchronous calls: it hands out a cancellable event and reads the
 * verdict as soon as the raising returns, so a later `cancel` has no effect.
 */
import type { Cancellable, Emits, EventMap, Unsubscribe } from '../types';

export class Emitter<Events extends EventMap> implements Emits<Events> {
  /**
   * Without a prototype, an event named `constructor` finds no inherited value.
   */
  #listeners: { [Name in keyof Events]?: Set<(...values: Events[Name]) => void> } = Object.create(null);

  on<Name extends keyof Events>(name: Name, listener: (...values: Events[Name]) => void): Unsubscribe {
    const listeners = this.#listeners[name] ?? new Set();
    this.#listeners[name] = listeners.add(listener);
    return () => void listeners.delete(listener);
  }

  once<Name extends keyof Events>(name: Name, listener: (...values: Events[Name]) => void): Unsubscribe {
    const stop = this.on(name, (...values) => {
      // Unsubscribing first keeps a listener that raises the same event again from being called
      // twice.
      stop();
      listener(...values);
    });
    return stop;
  }

  emit<Name extends keyof Events>(name: Name, ...values: Events[Name]): void {
    // Goes over a copy, so listeners added or removed meanwhile don't change this round. A
    // listener that throws ends it.
    for (const listener of [...(this.#listeners[name] ?? [])]) listener(...values);
  }
}

/** Raises a cancellable event and tells whether everybody let it pass. */
export function passes(raise: (event: Cancellable) => void): boolean {
  let cancelled = false;
  raise({
    cancel() {
      cancelled = true;
    },
  });
  return !cancelled;
}
