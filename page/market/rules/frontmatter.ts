/** The block at the head of a SKILL.md: its lines, then a fence that stands alone, and the blank lines after it. */
const FRONTMATTER_RE = /^\uFEFF?---\r?\n([\s\S]*?)\r?\n---\s*(?:\r?\n|$)/;

const FIRST_KEYS = ['name', 'description', 'version', 'tags'];

export type FrontmatterRow = readonly [key: string, value: string];

export function stripFrontmatter(text: string): string {
  return text.replace(FRONTMATTER_RE, '');
}

/**
 * Reads the simple part of YAML that skills use: a value for a key, or a list of lines. Nested lines count like any
 * others. The keys come from strangers, so they never become members of an object.
 */
export function parseFrontmatter(text: string): { rows: FrontmatterRow[]; body: string } {
  const [block, lines = ''] = FRONTMATTER_RE.exec(text) ?? [];
  if (block === undefined) return { rows: [], body: text };

  const values = new Map<string, string>();
  const lists = new Map<string, string[]>();
  let openList: string[] | undefined;
  for (const line of lines.split(/\r?\n/)) {
    const trimmed = line.trim();
    if (!trimmed || trimmed.startsWith('#')) continue;
    if (openList && trimmed.startsWith('- ')) {
      openList.push(stripYamlQuotes(trimmed.slice(2)));
      continue;
    }
    openList = undefined;
    const [, key = '', value = ''] = /^([^:]+):(.*)/.exec(line) ?? [];
    if (!key.trim()) continue;
    if (value.trim()) values.set(key.trim(), stripYamlQuotes(value));
    else {
      openList = [];
      lists.set(key.trim(), openList);
    }
  }
  for (const [key, items] of lists) if (items.length > 0) values.set(key, items.join(', '));

  const placeOf = (key: string) => (FIRST_KEYS.includes(key) ? FIRST_KEYS.indexOf(key) : FIRST_KEYS.length);
  const rows = [...values].sort(([a], [b]) => placeOf(a) - placeOf(b));
  return { rows, body: text.slice(block.length) };
}

function stripYamlQuotes(text: string): string {
  const value = text.trim();
  const [, quote, inner = ''] = /^(["'])(.*)\1$/.exec(value) ?? [];
  if (!quote) return value;
  return quote === '"' ? inner.replace(/\\(["\\])/g, '$1') : inner.replaceAll("''", "'");
}
