import { i18n } from '@/framework/text/i18n';
import { LOCALES } from '@/framework/text/locale';
import type { TextTree } from '@/framework/text/textTree';

/**
 * Every dictionary of the page. Its namespace is the name of its folder (`text/base/`, `market/texts/mcp/`), or of
 * the feature where it lies directly in `texts/` (`login/texts/`).
 */
export const dictionaries = Object.entries(import.meta.glob<{ default: TextTree }>('../page/**/{zh-CN,en-US}.ts')).map(
  ([path, load]) => {
    const [locale = '', namespace = ''] = path.replace('/texts/', '/').replace(/\.ts$/, '').split('/').reverse();
    return { namespace, locale, load };
  },
);

// With both locales at hand, a unit test reads any text and switches the locale without waiting.
for (const { namespace, locale, load } of dictionaries) i18n.registerNamespace(namespace, { [locale]: load });
await Promise.all(LOCALES.map((locale) => i18n.load(locale)));
i18n.setLocale('en-US', { persist: false });

export function resetLocale(): void {
  i18n.setLocale('en-US', { persist: false });
  // biome-ignore lint/suspicious/noDocumentCookie: forgets the locale that a test chose.
  if (typeof document !== 'undefined') document.cookie = 'i18n_lang=; Path=/; Max-Age=0';
}
