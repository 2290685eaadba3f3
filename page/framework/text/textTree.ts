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

const PLACEHOLDER = /\{\{\s*([\w.-]+)\s*\}\}/g;

/** Every text of a tree with its dotted key. Members that are neither texts nor trees are left out. */
export function flattenTexts(tree: object, prefix = '', found: [key: string, text: string][] = []) {
  // A start reads thousands of them, so they go into one list.
  for (const [name, member] of Object.entries(tree)) {
    if (typeof member === 'string') found.push([prefix + name, member]);
    else if (typeof member === 'object' && member !== null) flattenTexts(member, `${prefix}${name}.`, found);
  }
  return found;
}

/** Fills each `{{name}}`; a name without a value leaves nothing behind. */
export function fillPlaceholders(text: string, values: TextValues): string {
  return text.replace(PLACEHOLDER, (_placeholder, name: string) => {
    const value = Object.hasOwn(values, name) ? values[name] : undefined;
    if (value instanceof Date && !Number.isNaN(value.getTime())) return value.toISOString();
    return String(value ?? '');
  });
}
