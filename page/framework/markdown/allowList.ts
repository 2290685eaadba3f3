import { defaultSchema, type Options } from 'rehype-sanitize';

export type AllowList = Options;

/** What Markdown itself produces. Nothing in it runs, embeds, submits or styles. */
export const BASE_ALLOW_LIST = allowAttributes(defaultSchema, { a: ['dataZunoAutolink'] });

export function allowAttributes(list: AllowList, added: NonNullable<AllowList['attributes']>): AllowList {
  const extended = Object.entries(added).map(([tag, more]) => [tag, [...(list.attributes?.[tag] ?? []), ...more]]);
  return { ...list, attributes: { ...list.attributes, ...Object.fromEntries(extended) } };
}
