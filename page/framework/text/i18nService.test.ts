/*
 * Runs `I18nService` through text lookup, the first choice of a locale, switching, fetched
 * dictionaries and formatting. Most services here start in English, so that a switch to Chinese is
 * a real change. Downloads are settled by hand, which lets a test look at the state between a
 * choice and the arrival of its texts. What listeners saw, and what local storage holds, then
 * shows the order of events.
 */
import { describe, expect, it, vi } from 'vitest';
import { I18nService } from './i18nService';
import type { TextTree } from './textTree';

const inEnglish = () => new I18nService().init({ locale: 'en-US' });

/** A dictionary whose download the test ends by hand. */
function slowDictionary(tree: TextTree) {
  // Does nothing until the loader has been called, and each call puts a new pair here. So `arrive`
  // and `fail` must come after the fetch began, and they settle the latest one.
  let settle = { arrive: () => {}, fail: () => {} };
  const loader = vi.fn(
    () =>
      new Promise<{ default: TextTree }>((resolve, reject) => {
        settle = { arrive: () => resolve({ default: tree }), fail: () => reject(new Error('offline')) };
      }),
  );
  // The wrappers look `settle` up when called; handing out its members directly would fix the
  // empty functions from the start.
  return { loader, arrive: () => settle.arrive(), fail: () => settle.fail() };
}

describe('looking up a text', () => {
  const i18n = inEnglish();
  // `zh` and `en_GB` are filed under zh-CN and en-US, while `fr-FR` matches no locale and is
  // skipped.
  i18n.registerNamespace('app', {
    zh: { both: '中', onlyChinese: '仅中文', empty: '非空' },
    en_GB: { both: 'old', empty: '', 'app.prefixed': 'once', nested: { list: ['first'], number: 7 } },
    'fr-FR': { both: 'non' },
  });
  // Merges into the texts above: `both` turns from "old" to "new", and `nested` stays.
  i18n.registerNamespace('app', {
    'en-US': {
      both: 'new',
      count: '{{count}}|{{ a.b }}|{{toString}}|{count}',
      replies: '{{count}} new {{count|reply|replies}}',
    },
  });

  // English falls back to Chinese, but not the reverse once Chinese is complete: `app.prefixed`
  // then gives its own key. An empty text counts as found, so neither the fallback nor the default
  // replaces it. Without `values` placeholders stay as written, while an empty `values` blanks
  // them. Filled-in values are not expanded again, as `$& {{count}}` shows.
  it.each([
    ['app.both', {}, 'new'],
    ['app.both', { locale: 'zh-CN' }, '中'],
    ['app.onlyChinese', {}, '仅中文'],
    ['app.empty', { defaultValue: 'default' }, ''],
    ['app.prefixed', {}, 'once'],
    ['app.nested.list.0', {}, 'first'],
    ['app.nested.number', {}, 'app.nested.number'],
    ['app.prefixed', { locale: 'zh-CN' }, 'app.prefixed'],
    ['constructor', { defaultValue: 'default' }, 'default'],
    ['app.count', {}, '{{count}}|{{ a.b }}|{{toString}}|{count}'],
    ['app.count', { values: {} }, '|||{count}'],
    ['app.count', { values: { count: 0, 'a.b': '$& {{count}}' } }, '0|$& {{count}}||{count}'],
    ['app.count', { values: { count: new Date(0), 'a.b': null } }, '1970-01-01T00:00:00.000Z|||{count}'],
    ['app.replies', { values: { count: 1 } }, '1 new reply'],
    ['app.replies', { values: { count: '0' } }, '0 new replies'],
  ] as const)('%s with %j gives %j', (key, options, text) => {
    expect(i18n.t(key, options)).toBe(text);
  });
});

describe('deciding the locale', () => {
  // The address comes before the cookie, then the stored choice, then the browser's languages. An
  // unsupported value passes the decision on, as `lang=fr` does to `locale=zh`. Among the
  // browser's languages the first that isn't empty decides: `de-DE` gives English although `zh-CN`
  // follows.
  it.each([
    [{ search: '?lang=en_GB', cookie: 'i18n_lang=zh-CN' }, 'en-US'],
    [{ search: '?lang=fr&locale=zh', cookie: 'i18n_lang=en-US' }, 'zh-CN'],
    [{ cookie: 'x_i18n_lang=zh-CN; i18n_lang=en%2DUS', stored: 'zh-CN' }, 'en-US'],
    [{ cookie: 'i18n_lang=en-%E0', stored: 'zh-CN' }, 'en-US'],
    [{ cookie: 'i18n_lang=fr', stored: 'zh-CN', languages: ['en'] }, 'zh-CN'],
    [{ languages: ['', 'de-DE', 'zh-CN'] }, 'en-US'],
    [{ languages: ['zh-TW'] }, 'zh-CN'],
    [{}, 'zh-CN'],
  ])('%j gives %s', (given: { search?: string; cookie?: string; stored?: string; languages?: string[] }, locale) => {
    vi.spyOn(window.location, 'search', 'get').mockReturnValue(given.search ?? '');
    vi.spyOn(document, 'cookie', 'get').mockReturnValue(given.cookie ?? '');
    // Both members are replaced, so that the language of the machine running the test cannot
    // decide the last row.
    vi.stubGlobal('navigator', { languages: given.languages ?? [], language: '' });
    if (given.stored) localStorage.setItem('zuno:locale', given.stored);

    expect(new I18nService().init().getLocale()).toBe(locale);
    expect(document.documentElement.lang).toBe(locale);
    // Detecting a locale must not store it, or a guess would later pass for the user's choice.
    expect(localStorage.getItem('zuno:locale')).toBe(given.stored ?? null);
  });

  it.each(['get', 'set'] as const)('goes on where it may not %s cookies', (access) => {
    vi.spyOn(document, 'cookie', access as 'get').mockImplementation(() => {
      throw new DOMException('blocked', 'SecurityError');
    });
    // The choice has to reach the next service through local storage, as the cookie fails on
    // reading or on writing.
    inEnglish().setLocale('zh');
    expect(new I18nService().getLocale()).toBe('zh-CN');
  });
});

describe('setLocale', () => {
  it('remembers every choice, and tells all listeners of a change even if one fails', () => {
    const error = vi.spyOn(console, 'error').mockImplementation(() => {});
    const i18n = inEnglish();
    const listener = vi.fn();
    // Subscribed first, so that the second listener is reached only if the loop survives the
    // error.
    i18n.subscribe(() => {
      throw new Error('broken');
    });
    const unsubscribe = i18n.subscribe(listener);

    // English is already current, so it is stored without a call to the listeners. `fr` is ignored
    // and leaves the stored `en-US` alone.
    i18n.setLocale('en');
    i18n.setLocale('fr');
    expect(localStorage.getItem('zuno:locale')).toBe('en-US');
    expect(listener).not.toHaveBeenCalled();

    i18n.setLocale('zh_Hant_HK');
    expect(listener.mock.calls).toEqual([['zh-CN']]);
    expect(document.cookie).toContain('i18n_lang=zh-CN');
    expect(error).toHaveBeenCalledWith('[i18n] listener threw', expect.any(Error));

    i18n.setLocale('en-US', { persist: false, notify: false });
    expect([i18n.getLocale(), localStorage.getItem('zuno:locale')]).toEqual(['en-US', 'zh-CN']);
    unsubscribe();
    // A real change from English to Chinese, so a count that stays at one proves that
    // unsubscribing worked.
    i18n.setLocale('zh-CN');
    expect(listener).toHaveBeenCalledOnce();
  });
});

describe('dictionaries that are fetched', () => {
  async function started() {
    const i18n = inEnglish();
    const chinese = slowDictionary({ hello: '你好' });
    const english = slowDictionary({ hello: 'Hello', term: '已满' });
    i18n.registerNamespace('app', { 'zh-CN': chinese.loader, 'en-US': english.loader });
    // Registering has already called the English loader, as English is current. Any earlier, this
    // would settle nothing and `loaded` would wait forever.
    english.arrive();
    await i18n.loaded();
    const shown: string[] = [];
    // Reads the text while being notified, which shows whether it was there by then.
    i18n.subscribe(() => shown.push(i18n.t('app.hello')));
    return { i18n, chinese, english, shown };
  }

  it('fetches only the current locale, once, and lets it stand in for the other', async () => {
    const { i18n, chinese, english } = await started();
    i18n.registerNamespace('app', { 'zh-CN': chinese.loader, 'en-US': english.loader });
    expect(i18n.t('app.hello')).toBe('Hello');
    // Chinese isn't loaded yet, so the current English table answers for it.
    expect(i18n.t('app.term', { locale: 'zh-CN' })).toBe('已满');
    expect(english.loader).toHaveBeenCalledOnce();
    expect(chinese.loader).not.toHaveBeenCalled();
  });

  it('remembers a choice at once and switches when all its texts are there', async () => {
    const { i18n, chinese, shown } = await started();
    i18n.setLocale('zh-CN');
    expect([localStorage.getItem('zuno:locale'), i18n.t('app.hello')]).toEqual(['zh-CN', 'Hello']);

    // Joins the switch under way. If that waited for `chinese` alone, the second listener would
    // see the key `late.word` in place of the text.
    i18n.registerNamespace('late', { 'zh-CN': async () => ({ default: { word: '晚' } }) });
    i18n.subscribe(() => shown.push(i18n.t('late.word')));
    chinese.arrive();
    await i18n.loaded();
    expect(shown).toEqual(['你好', '晚']);
  });

  it('drops a switch that the user took back', async () => {
    const { i18n, chinese, shown } = await started();
    i18n.setLocale('zh-CN');
    // English is complete, so this takes effect at once and raises the choice count. The Chinese
    // texts then arrive for an outdated choice and are not switched to.
    i18n.setLocale('en-US');
    chinese.arrive();
    await i18n.loaded();
    expect([i18n.getLocale(), shown]).toEqual(['en-US', []]);
  });

  it('stays in the old locale when the texts fail, and tries again at the next choice', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {});
    const { i18n, chinese, shown } = await started();
    i18n.setLocale('zh-CN');
    chinese.fail();
    await i18n.loaded();
    expect(i18n.getLocale()).toBe('en-US');

    // Calls the loader again, so `arrive` settles a new promise. The single entry in `shown` means
    // that the first, failed choice doesn't switch as well.
    i18n.setLocale('zh-CN');
    chinese.arrive();
    await i18n.loaded();
    expect(shown).toEqual(['你好']);
  });
});

describe('format', () => {
  const { format } = inEnglish();
  const moment = Date.UTC(2026, 0, 5, 14, 5);

  it('lays options over the default styles unless they name parts of a date', () => {
    expect(format.date(moment, { timeZone: 'UTC' })).toBe('Jan 5, 2026');
    // Naming month and day drops the default style altogether, so year and time are gone; a time
    // zone alone keeps it.
    expect(format.dateTime(moment, { timeZone: 'UTC', month: '2-digit', day: '2-digit' })).toBe('01/05');
    // Shanghai is eight hours ahead of UTC, so 14:05 becomes 22:05.
    expect(format.time(moment, { timeZone: 'Asia/Shanghai', hour12: false })).toBe('22:05');
    expect(format.currency(1234.5, 'USD', { maximumFractionDigits: 0 })).toBe('$1,235');
  });

  it('shows a text that is no date as it is', () => {
    expect(format.date('soon')).toBe('soon');
  });
});
