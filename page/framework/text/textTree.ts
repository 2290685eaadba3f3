/** Texts by name, flat (`'nav.chat': …`) or nested to any depth. */
export interface TextTree {
  readonly [name: string]: unknown;
}

/** The dotted keys of a tree's texts. */
export type TextPaths<Tree> = {
  [Name in keyof Tree & string]: Tree[Name] extends string ? Name : `${Name}.${TextPaths<Tree[Name]>}`;
}[keyof Tree & string];

/** A tree with exactly the keys of `Tree`: `export default { … } satisfies Translation<typeof zhCN>`. */
export type Translation<Tree> = {
  [Name in keyof Tree]: Tree[Name] extends string ? string : Translation<Tree[Name]>;
};

export type TextValues = Readonly<Record<string, unknown>>;

const PLACEHOLDER = /\{\{\s*([\w.-]+)\s*(?:\|([^|{}]+)\|([^|{}]+))?\}\}/g;

/** The text of a dotted key. Members that are neither texts nor trees don't count. */
export function findText(tree: object, key: string): string | undefined {
  const own = memberOf(tree, key);
  if (typeof own === 'string') return own;
  for (let dot = key.indexOf('.'); dot >= 0; dot = key.indexOf('.', dot + 1)) {
    const branch = memberOf(tree, key.slice(0, dot));
    const text = typeof branch === 'object' && branch ? findText(branch, key.slice(dot + 1)) : undefined;
    if (text !== undefined) return text;
  }
  return undefined;
}

function memberOf(tree: object, name: string): unknown {
  return Object.hasOwn(tree, name) ? Reflect.get(tree, name) : undefined;
}

/**
 * Fills each `{{name}}`; a name without a value leaves nothing behind. `{{count|reply|replies}}` gives the word that
 * goes with the number, which stands before it as `{{count}}`.
 */
export function fillPlaceholders(text: string, values: TextValues): string {
  return text.replace(PLACEHOLDER, (_placeholder, name: string, one?: string, many = '') => {
    const value = Object.hasOwn(values, name) ? values[name] : undefined;
    if (one) return Number(value) === 1 ? one : many;
    if (value instanceof Date && !Number.isNaN(value.getTime())) return value.toISOString();
    return String(value ?? '');
  });
}
