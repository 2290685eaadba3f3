import { type LateCode, lateCode } from '../late/lateCode';
import { findText, type TextTree } from './textTree';

/** Fetches a namespace's whole dictionary: `() => import('./zh-CN')`. */
export type TextLoader = () => Promise<{ default: TextTree }>;

/** The texts of one locale by full key, and the dictionaries that are still to be fetched. */
export class TextTable {
  /** The newest first, each with what its keys begin with. */
  readonly #trees: { prefix: string; tree: TextTree }[] = [];
  /** What was asked for. A start would take long to list all the texts there are. */
  readonly #found = new Map<string, string>();
  readonly #dictionaries = new Map<string, LateCode<true>>();

  get(key: string): string | undefined {
    const known = this.#found.get(key);
    if (known !== undefined) return known;
    for (const { prefix, tree } of this.#trees) {
      const text = key.startsWith(prefix)
        ? (findText(tree, key.slice(prefix.length)) ?? findText(tree, key))
        : undefined;
      if (text === undefined) continue;
      this.#found.set(key, text);
      return text;
    }
    return undefined;
  }

  get complete(): boolean {
    return [...this.#dictionaries.values()].every((dictionary) => dictionary.current);
  }

  merge(namespace: string, tree: TextTree): void {
    this.#trees.unshift({ prefix: namespace && `${namespace}.`, tree });
    this.#found.clear();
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
