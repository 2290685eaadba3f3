/** The head of a SKILL.md, with the fence that closes it and the blank lines after that. */
const HEAD = /^\uFEFF?---\r?\n([\s\S]*?)\r?\n---\s*(?:\r?\n|$)/;
/** An address also has a colon. */
const PAIR = /^\s*([^\s:#-][^:]*):(?!\/\/)(.*)$/s;
const REMARK = /(?:^|\s)#.*/gm;
/** What begins a text that may hold anything, also what looks like a remark. */
const TEXT_MARK = /^[|>"']/;
const BLOCK_MARK = /^([|>])[-+\d]*(?:\s+#.*)?$/;
const QUOTED = /^\s*(?:"((?:[^"\\]|\\.)*)"|'((?:[^']|'')*)')\s*(?:#.*)?$/s;
const ESCAPED = /\\(?:x([\da-fA-F]{2})|u([\da-fA-F]{4})|U(00(?:0[\da-fA-F]|10)[\da-fA-F]{4})|(.))/g;
const FLAT_LIST = /^\[[^[\]]*\]$/;
const FLAT_ITEM = /"(?:[^"\\]|\\.)*"|'(?:[^']|'')*'|[^\s,[\]][^,\]]*/g;

export interface FrontMatterField {
  key: string;
  value: string | string[];
  /** It tells of the field above it, not of the skill. */
  isNested: boolean;
}

/**
 * What a SKILL.md says of its skill before the text begins. That is YAML, or what authors take for it: many write a
 * colon into an unquoted text, at which a strict parser gives up. So every line is read for what it can only mean.
 */
export function readFrontMatter(markdown: string): { fields: FrontMatterField[]; body: string } {
  const [head = '', inner = ''] = HEAD.exec(markdown) ?? [];
  const entries: { key: string; depth: number; first: string; more: string[] }[] = [];
  for (const line of inner.split(/\r?\n/)) {
    const depth = line.search(/\S/);
    const open = entries.at(-1);
    const isWithin = open !== undefined && (depth < 0 || depth > open.depth);
    if (/^\s*(?:#|$)/.test(line) && !(isWithin && TEXT_MARK.test(open.first))) continue;
    // What stands deeper than a key that has its value already goes on with that, whatever it looks like.
    const pair = isWithin && (open.first || open.more.length > 0) ? undefined : PAIR.exec(line);
    if (pair) {
      const [, key = '', value = ''] = pair;
      entries.push({ key: readText(key), depth, first: /^\s*#/.test(value) ? '' : value.trim(), more: [] });
    } else if (isWithin || /^\s*(?:-\s|\])/.test(line)) {
      open?.more.push(line);
    }
  }
  const fields = entries.map(({ key, depth, first, more }) => ({
    key,
    value: readValue(first, more.join('\n')),
    isNested: depth > 0,
  }));
  return { fields: fields.filter(({ value }) => value.length > 0), body: markdown.slice(head.length) };
}

function readValue(first: string, more: string): string | string[] {
  const mark = BLOCK_MARK.exec(first)?.[1];
  if (mark === '|') {
    const [margin] = /^[ \t]*(?=\S)/m.exec(more) ?? [''];
    return `\n${more}`.replaceAll(`\n${margin}`, '\n').trim();
  }
  if (mark) return fold(more);
  if (!first && /^\s*-\s/.test(more)) return readTexts(more.split(/^[ \t]*-[ \t]/m));
  const text = readText(`${first}\n${more}`);
  return first.startsWith('[') && FLAT_LIST.test(text) ? readTexts(text.match(FLAT_ITEM) ?? []) : text;
}

const readTexts = (items: readonly string[]) => items.map(readText).filter(Boolean);

function readText(written: string): string {
  const [, double, single] = QUOTED.exec(written) ?? [];
  if (single !== undefined) return fold(single).replaceAll("''", "'");
  if (double === undefined) return fold(written.replace(REMARK, ''));
  return fold(double).replace(ESCAPED, (_, x, u, long, sign) =>
    sign ? ({ n: '\n', t: '\t' }[sign as string] ?? sign) : String.fromCodePoint(Number.parseInt(x ?? u ?? long, 16)),
  );
}

/** A line break within a text is a space, or nothing after a backslash. A blank line is a line break. */
function fold(text: string): string {
  const lines = text.split('\n').map((line) => line.trim());
  return lines
    .join('\n')
    .trim()
    .replace(/(\\?)\n(\n*)/g, (_, backslash, breaks) => breaks || (backslash ? '' : ' '));
}
