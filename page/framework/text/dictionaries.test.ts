// @vitest-environment node
import { describe, expect, it } from 'vitest';
import { dictionaries } from '../../../test/texts';

/** Every text of a tree with its dotted key. */
function flattenTexts(tree: object, prefix = ''): [key: string, text: string][] {
  return Object.entries(tree).flatMap(([name, member]) =>
    typeof member === 'string' ? [[prefix + name, member]] : flattenTexts(member, `${prefix}${name}.`),
  );
}

const placeholdersOf = (text: string) => [...new Set(text.match(/(?<=\{\{\s*)[\w.-]+/g))].sort();

async function textsOf(namespace: string, locale: string): Promise<[string, string][]> {
  const dictionary = dictionaries.find((entry) => entry.namespace === namespace && entry.locale === locale);
  if (!dictionary) throw new Error(`"${namespace}" has no ${locale} dictionary`);
  return flattenTexts((await dictionary.load()).default);
}

describe.each([...new Set(dictionaries.map((entry) => entry.namespace))])('the "%s" namespace', (namespace) => {
  it('has the same keys and placeholders in both locales', async () => {
    const shapeOf = async (locale: string) =>
      Object.fromEntries((await textsOf(namespace, locale)).map(([key, text]) => [key, placeholdersOf(text)]));
    expect(await shapeOf('en-US')).toEqual(await shapeOf('zh-CN'));
  });

  // A connector's configuration has Chinese placeholders in every locale.
  it('has Chinese in its English texts only as a name or quotation, and in every term of the service', async () => {
    const chinese = new Map(await textsOf(namespace, 'zh-CN'));
    const wrong = (await textsOf(namespace, 'en-US')).filter(([key, text]) =>
      key.includes('serverTerms.')
        ? text !== chinese.get(key)
        : /\p{Script=Han}/u.test(text.replace(/(简体)?中文|<把这里换成你的 …>/, '')),
    );
    expect(wrong).toEqual([]);
  });
});
