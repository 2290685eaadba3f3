const BLOCK = /^\uFEFF?---\r?\n([\s\S]*?)\r?\n---\s*?(?:\n|$)/;
const PAIR = /^([\w-]+):\s*(.*)$/;
const ITEM = /^\s*-\s+(.*)$/;
/** The mark before a text of several indented lines: "|" keeps its line breaks, ">" folds them. */
const TEXT_MARK = /^([|>])[-+]?$/;

const unquote = (text: string) => text.trim().replace(/^(["'])(.*)\1$/, '$2');

/** The part of YAML that authors of a SKILL.md use: texts, lists, and texts over several lines. */
export function readFrontMatter(markdown: string): Map<string, string | string[]> {
  const fields = new Map<string, string | string[]>();
  let key = '';
  let joiner: string | undefined;
  for (const line of (BLOCK.exec(markdown)?.[1] ?? '').split(/\r?\n/)) {
    const [, name, value = ''] = PAIR.exec(line) ?? [];
    const current = fields.get(key);
    if (name) {
      const mark = TEXT_MARK.exec(value)?.[1];
      joiner = mark && (mark === '|' ? '\n' : ' ');
      key = name;
      fields.set(key, mark ? '' : readValue(value));
    } else if (joiner !== undefined && typeof current === 'string') {
      fields.set(key, (current && current + joiner) + line.trim());
    } else {
      const item = ITEM.exec(line)?.[1];
      if (item && (current === '' || Array.isArray(current))) fields.set(key, [...(current || []), unquote(item)]);
    }
  }
  return fields;
}

function readValue(text: string): string | string[] {
  const list = /^\[(.*)\]$/.exec(text.trim())?.[1];
  return list === undefined ? unquote(text) : list.split(',').map(unquote).filter(Boolean);
}
