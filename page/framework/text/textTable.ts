import { flattenTexts, type TextTree } from './textTree';

/** Fetches a namespace's whole dictionary: `() => import('./zh-CN')`. */
export type TextLoader = () => Promise<{ default: TextTree }>;

interface LazyDictionary {
  loader: TextLoader;
  loading?: Promise<void>;
  arrived?: boolean;
}

/** The texts of one locale by full key, and the dictionaries that are still to be fetched. */
export class TextTable {
  readonly #texts = new Map<string, string>();
  readonly #dictionaries = new Map<string, LazyDictionary>();

  get(key: string): string | undefined {
    return this.#texts.get(key);
  }

  get complete(): boolean {
    return [...this.#dictionaries.values()].every((dictionary) => dictionary.arrived);
  }

  merge(namespace: string, tree: TextTree): void {
    const prefix = namespace && `${namespace}.`;
    for (const [key, text] of flattenTexts(tree)) this.#texts.set(key.startsWith(prefix) ? key : prefix + key, text);
  }

  /** A namespace has one dictionary, so a module that registers again fetches nothing again. */
  addLoader(namespace: string, loader: TextLoader): void {
    if (!this.#dictionaries.has(namespace)) this.#dictionaries.set(namespace, { loader });
  }

  /** Fetches what is missing, also what is added meanwhile. False when a dictionary failed; the next call tries again. */
  async load(): Promise<boolean> {
    try {
      while (!this.complete) {
        await Promise.all([...this.#dictionaries].map(([namespace, dictionary]) => this.#fetch(namespace, dictionary)));
      }
      return true;
    } catch (error) {
      console.error('[i18n] could not load texts', error);
      return false;
    }
  }

  #fetch(namespace: string, dictionary: LazyDictionary): Promise<void> {
    dictionary.loading ??= dictionary.loader().then(
      ({ default: tree }) => {
        this.merge(namespace, tree);
        dictionary.arrived = true;
      },
      (error: unknown) => {
        dictionary.loading = undefined;
        throw error;
      },
    );
    return dictionary.loading;
  }
}
