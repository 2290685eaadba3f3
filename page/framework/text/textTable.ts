import { type LateCode, lateCode } from '../late/lateCode';
import { flattenTexts, type TextTree } from './textTree';

/** Fetches a namespace's whole dictionary: `() => import('./zh-CN')`. */
export type TextLoader = () => Promise<{ default: TextTree }>;

/** The texts of one locale by full key, and the dictionaries that are still to be fetched. */
export class TextTable {
  readonly #texts = new Map<string, string>();
  readonly #dictionaries = new Map<string, LateCode<true>>();

  get(key: string): string | undefined {
    return this.#texts.get(key);
  }

  get complete(): boolean {
    return [...this.#dictionaries.values()].every((dictionary) => dictionary.current);
  }

  merge(namespace: string, tree: TextTree): void {
    const prefix = namespace && `${namespace}.`;
    for (const [key, text] of flattenTexts(tree)) this.#texts.set(key.startsWith(prefix) ? key : prefix + key, text);
  }

  /** A name has one dictionary, so a module that registers again fetches nothing again. */
  addLoader(name: string, loader: TextLoader): void {
    if (this.#dictionaries.has(name)) return;
    const [namespace = ''] = name.split('.');
    const dictionary = lateCode(async () => {
      this.merge(namespace, (await loader()).default);
      return true as const;
    });
    this.#dictionaries.set(name, dictionary);
  }

  /** Fetches what is missing, also what is added meanwhile. False when a dictionary failed; the next call tries again. */
  load(): Promise<boolean> {
    return this.#fetchAll((dictionary) => dictionary.load()).then(
      () => true,
      () => false,
    );
  }

  /** Waits through failures until all is there. */
  whenLoaded(): Promise<void> {
    return this.#fetchAll((dictionary) => dictionary.whenLoaded());
  }

  async #fetchAll(fetch: (dictionary: LateCode<true>) => Promise<unknown>): Promise<void> {
    while (!this.complete) await Promise.all([...this.#dictionaries.values()].map(fetch));
  }
}
