import { ListenerList } from '../registry/listenerList';
import type { TitleContext } from './documentTitle';

/** Any token of the page that sets a context; only its identity counts. */
type Owner = object | symbol;

/** The title contexts of the pages, each under the id of its main menu. */
export class TitleContextStore {
  readonly #entries = new Map<string, { context: TitleContext; owner: Owner }>();
  readonly #listeners = new ListenerList();

  get(key: string): TitleContext | undefined {
    return this.#entries.get(key)?.context;
  }

  set(key: string, context: TitleContext, owner: Owner): void {
    const entry = this.#entries.get(key);
    if (entry?.owner === owner && isSameContext(entry.context, context)) return;
    this.#entries.set(key, { context, owner });
    this.#listeners.call();
  }

  /** With an owner it leaves the entry alone when another page has taken the key since. */
  clear(key: string, owner?: Owner): void {
    const entry = this.#entries.get(key);
    if (!entry || (owner && entry.owner !== owner)) return;
    this.#entries.delete(key);
    this.#listeners.call();
  }

  subscribe(listener: () => void): () => void {
    return this.#listeners.add(listener);
  }
}

function isSameContext(a: TitleContext, b: TitleContext): boolean {
  return a.primaryTitle === b.primaryTitle && a.parentTitle === b.parentTitle && a.moduleTitle === b.moduleTitle;
}

export const titleContextStore = new TitleContextStore();
