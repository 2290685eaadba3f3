import { DEFAULT_LOCALE, type Locale, normalizeLocale } from './locale';
import { applyLocaleToDocument, detectLocale, rememberLocale } from './localeChoice';
import { createLocaleFormatter, type LocaleFormatter } from './localeFormatter';
import { type TextLoader, TextTable } from './textTable';
import { fillPlaceholders, type TextTree, type TextValues } from './textTree';

/** A namespace's texts by locale: at hand, or fetched when that locale is first needed. */
export type NamespaceTexts = Readonly<Record<string, TextTree | TextLoader | undefined>>;

interface TextOptions {
  /** Reads another locale than the current one. While that one is not loaded, the current one stands in. */
  locale?: Locale;
  defaultValue?: string;
  values?: TextValues;
}

export interface Translate<Key extends string> {
  (key: Key, options?: TextOptions): string;
  /** A key that is put together from outside data cannot be checked, so it needs a default. */
  (key: string, options: TextOptions & { defaultValue: string }): string;
}

/** Holds the texts of all features and the user's locale. Its operations can be passed around unbound. */
export class I18nService<Key extends string = string> {
  readonly #tables: Record<Locale, TextTable> = { 'zh-CN': new TextTable(), 'en-US': new TextTable() };
  readonly #listeners = new Set<(locale: Locale) => void>();
  #locale = detectLocale();
  /** Counts the choices of a locale, so that one whose texts arrive late cannot undo a newer one. */
  #choice = 0;
  #switching: Promise<void> = Promise.resolve();

  /** Decides the locale anew. Remembers nothing and tells nobody. */
  init(options: { resources?: Readonly<Record<string, NamespaceTexts>>; locale?: string } = {}): this {
    for (const [namespace, texts] of Object.entries(options.resources ?? {})) this.registerNamespace(namespace, texts);
    this.#choice++;
    this.#apply(normalizeLocale(options.locale) ?? detectLocale());
    void this.load(this.#locale);
    return this;
  }

  /**
   * A loader of the current locale starts at once; wait for `loaded()` before showing its texts. A second dictionary
   * of one namespace is named like "base.signIn".
   */
  registerNamespace(namespace: string, texts: NamespaceTexts): void {
    for (const [tag, source] of Object.entries(texts)) {
      const locale = normalizeLocale(tag);
      if (!locale || !source) continue;
      if (typeof source === 'function') this.#tables[locale].addLoader(namespace, source);
      else this.#tables[locale].merge(namespace, source);
    }
    void this.load(this.#locale);
  }

  /** Fetches a locale's dictionaries without switching to it. False when one of them failed. */
  load(locale: Locale): Promise<boolean> {
    return this.#tables[locale].load();
  }

  /** Settles when a switch that is under way has ended and the current locale's texts are there. Never rejects. */
  async loaded(): Promise<void> {
    await this.#switching;
    await this.load(this.#locale);
  }

  /** Like `loaded`, but it rejects when a dictionary is missing. */
  async require(): Promise<void> {
    await this.#switching;
    if (!(await this.load(this.#locale))) throw new Error('The texts could not be loaded');
  }

  readonly getLocale = (): Locale => this.#locale;

  get format(): LocaleFormatter {
    return createLocaleFormatter(this.#locale);
  }

  /** Remembers the choice at once. The page goes on in the old locale until the new one's texts are there. */
  readonly setLocale = (value: string, { persist = true, notify = true } = {}): void => {
    const locale = normalizeLocale(value);
    if (!locale) return;
    if (persist) rememberLocale(locale);

    const choice = ++this.#choice;
    const switchOver = () => {
      const changed = locale !== this.#locale;
      this.#apply(locale);
      if (changed && notify) this.notify();
    };
    if (this.#tables[locale].complete) {
      switchOver();
      return;
    }
    const switchIfStillChosen = () => {
      if (choice === this.#choice) switchOver();
    };
    this.#switching = this.load(locale).then((arrived) => {
      if (arrived) switchIfStillChosen();
      else void this.#tables[locale].whenLoaded().then(switchIfStillChosen);
    });
  };

  readonly subscribe = (listener: (locale: Locale) => void): (() => void) => {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  };

  notify(): void {
    for (const listener of [...this.#listeners]) {
      try {
        listener(this.#locale);
      } catch (error) {
        console.error('[i18n] listener threw', error);
      }
    }
  }

  readonly t: Translate<Key> = (key: string, { locale = this.#locale, defaultValue, values }: TextOptions = {}) => {
    const text = this.#find(key, locale) ?? defaultValue ?? key;
    return values ? fillPlaceholders(text, values) : text;
  };

  #find(key: string, locale: Locale): string | undefined {
    const table = this.#tables[locale];
    const text = table.get(key) ?? this.#tables[DEFAULT_LOCALE].get(key);
    return text ?? (table.complete ? undefined : this.#tables[this.#locale].get(key));
  }

  #apply(locale: Locale): void {
    this.#locale = locale;
    applyLocaleToDocument(locale);
  }
}
