// @vitest-environment node
import { describe, expect, it } from 'vitest';
import { readPageFiles } from '../../../scripts/lib/floors.js';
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

const namespaces = [...new Set(dictionaries.map((entry) => entry.namespace))];

const code = Object.entries(readPageFiles()).flatMap(([path, text]) => (/(zh-CN|en-US)\.ts$/.test(path) ? [] : text));
/** The keys that the page's code names, and how those begin that it puts together. */
const WRITTEN = {
  whole: new Set(code.flatMap((text) => text.match(/(?<=['"`])[\w.]+(?=['"`])/g) ?? [])),
  begun: code.flatMap((text) => text.match(/(?<=`)\w+\.[\w.]*(?=\$\{)/g) ?? []),
};

describe.each(namespaces)('the "%s" namespace', (namespace) => {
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

  it('has no text that nothing reads', async () => {
    const keys = (await textsOf(namespace, 'zh-CN')).map(([key]) => `${namespace.split('.')[0]}.${key}`);
    // The settings leave out what their keys begin with, and some views put a key together.
    const isRead = (key: string) => {
      const ends = key.split('.').flatMap((_, at, names) => (at < names.length - 1 ? names.slice(at).join('.') : []));
      return ends.some((end) => WRITTEN.whole.has(end)) || WRITTEN.begun.some((start) => key.startsWith(start));
    };
    expect(keys.filter((key) => !isRead(key))).toEqual([]);
  });
});

it('gives the word after a number in both forms', async () => {
  const english = await Promise.all(namespaces.map((namespace) => textsOf(namespace, 'en-US')));
  // A limit is never one, and other values are no numbers.
  const hasOneForm = /\{\{(?!max|limit|extension)\w+\}\} (?!characters|does)[a-z]+[^\Ws]s\b|\w\(s\)/i;
  const wrong = english.flat().filter(([, text]) => hasOneForm.test(text));
  expect(wrong).toEqual([]);
});
