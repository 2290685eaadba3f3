import type { ReactNode } from 'react';
import type { Place } from '../leaving/places';
import { ListenerList } from '../registry/listenerList';

/** The transition that the top view is in. */
export const VZViewQueueStatus = { Normal: 0, Push: 1, Pop: 2 } as const;
export type VZViewQueueStatus = (typeof VZViewQueueStatus)[keyof typeof VZViewQueueStatus];

interface Layer {
  /** Stays with the place when its view is replaced; a view that must start afresh there brings its own key. */
  key: number;
  view: ReactNode;
}

interface ViewStackSnapshot {
  /** Bottom first, with the view that is still sliding out. */
  queues: readonly Layer[];
  status: VZViewQueueStatus;
}

const { Normal, Push, Pop } = VZViewQueueStatus;

/** The views pushed above the base view of a `VZViewQueue`, and the operations that its owner gets. */
export class ViewStack {
  #snapshot: ViewStackSnapshot = { queues: [], status: Normal };
  #lastKey = 0;
  readonly #listeners = new ListenerList();
  animateFirstRoute: boolean;
  /** That of the view in front. */
  place?: Place;

  constructor({ animateFirstRoute = false } = {}) {
    this.animateFirstRoute = animateFirstRoute;
  }

  /** Answers how to take this very view away. That does nothing once it has gone, or while another covers it. */
  push(view: ReactNode): () => void {
    const layer = this.#layer(view);
    this.#set([...this.#settled(), layer], Push);
    return () => this.#settled().at(-1)?.key === layer.key && this.pop();
  }

  pop(): void {
    const layers = this.#settled();
    if (layers.length > 0) this.#set(layers, Pop);
  }

  replace(view: ReactNode): void {
    const layers = this.#settled();
    this.#set([...layers.slice(0, -1), this.#layer(view, layers.at(-1))], Normal);
  }

  replaceToRoot(view: ReactNode): void {
    const [bottom] = this.#settled();
    this.#set([this.#layer(view, bottom)], this.animateFirstRoute && !bottom ? Push : Normal);
  }

  popToRoot(): void {
    this.#set([], Normal);
  }

  /** A pop counts as done from its start. */
  viewCount(): number {
    return this.#settled().length;
  }

  /** The top view has come to rest, or has left. */
  animationEnd(): void {
    if (this.#snapshot.status !== Normal) this.#set(this.#settled(), Normal);
  }

  addRouteListener(listener: () => void): void {
    this.#listeners.add(listener);
  }

  removeRouteListener(listener: () => void): void {
    this.#listeners.remove(listener);
  }

  readonly subscribe = (listener: () => void) => this.#listeners.add(listener);

  readonly getSnapshot = (): ViewStackSnapshot => this.#snapshot;

  /** The layers once a running pop is over. Every operation starts from here, so none can catch the wrong view. */
  #settled(): readonly Layer[] {
    const { queues, status } = this.#snapshot;
    return status === Pop ? queues.slice(0, -1) : queues;
  }

  #layer(view: ReactNode, replaced?: Layer): Layer {
    return { key: replaced?.key ?? ++this.#lastKey, view };
  }

  #set(queues: readonly Layer[], status: VZViewQueueStatus): void {
    this.#snapshot = { queues, status };
    this.#listeners.call();
  }
}
