import { readFrontMatter } from '@shared/frontMatter';

const FIRST_KEYS = ['name', 'description', 'version', 'tags'];

export type FrontmatterRow = readonly [key: string, value: string];

export const stripFrontmatter = (text: string): string => readFrontMatter(text).body;

/** What a SKILL.md says of its skill, as a table. The keys come from strangers, so they never become an object's. */
export function parseFrontmatter(text: string): { rows: FrontmatterRow[]; body: string } {
  const { fields, body } = readFrontMatter(text);
  const values = new Map<string, string>();
  for (const { key, value, isNested } of fields) {
    if (!isNested || !values.has(key)) values.set(key, [value].flat().join(', '));
  }
  const placeOf = (key: string) => (FIRST_KEYS.includes(key) ? FIRST_KEYS.indexOf(key) : FIRST_KEYS.length);
  return { rows: [...values].sort(([a], [b]) => placeOf(a) - placeOf(b)), body };
}
