// What a chat reads differently from a document. People paste commands, queries, paths and patterns between their
// sentences, so the marks of Markdown count only where their writer must have meant them. All others show as typed.
import type {
  Code,
  Heading,
  InlineCode,
  Link,
  LinkReference,
  List,
  Nodes,
  Paragraph,
  PhrasingContent,
  Root,
  Table,
} from 'mdast';
import { leavesPage } from '@/framework/format/security';
import { linkedNodes } from '@/framework/markdown/autolinks';
import { writtenBreak } from '@/framework/markdown/lineBreaks';
import { withPlainScheme } from '@/framework/markdown/linkify';
import { type Run, rangeOf, replaceNodes } from '@/framework/markdown/steps';
import { HOLDS_BLOCKS } from '../textIn';
import { isCode } from './codeMarks';
import { isCodeLine, isCommand, type Range, takeEffect } from './marks';
import { asSigns, ESCAPE } from './typedSigns';

interface Text {
  source: string;
  decisions: Decisions;
  /** The definitions of links and footnotes that can be cited, by their labels. */
  defined: ReadonlyMap<string, Nodes>;
  /** How far a list or quotation moves its lines in. */
  indent: number;
  scripts: readonly Range[];
}

/** Whether a node is what its writer meant, or else what to show in its place. */
type Decision<Node> = (node: Node, text: Text, parent: Nodes) => boolean | Nodes[];

/** What has no line is always meant. */
type Decisions = { [Type in Nodes['type']]?: Decision<Extract<Nodes, { type: Type }>> };

const DECISIONS: Decisions = {
  emphasis: formats,
  strong: formats,
  delete: formats,
  inlineCode: decideCodeText,
  html: (node, _, parent) => (parent.type === 'tableCell' && writtenBreak(node)) || false,
  link: decideLink,
  image: ({ url }) => url !== '',
  linkReference: (node, { defined }) => defined.has(node.identifier) && withPlainWords(node),
  imageReference: ({ identifier }, { defined }) => defined.has(identifier),
  break: decideBreak,
  paragraph: decideParagraph,
  heading: decideHeading,
  blockquote: decideQuotation,
  list: decideList,
  code: decideCode,
  table: decideTable,
  // "-----  ---" stands under the heads of columns.
  thematicBreak: (node, { source }) =>
    !/([-*_])\1[ \t]+\1/.test(source.slice(...rangeIn(node))) && !followsOldLine(node, source),
};

export const chatReadingPlugin = () => (tree: Root, run: Run) => {
  const source = String(run.value);
  const defined = definedIn(tree);
  read(tree, { source, decisions: DECISIONS, defined, indent: 0, scripts: scriptsIn(tree, source) });
  if (!source.includes(']:')) return;
  // Only now it is known which references are left. Without any, "[^0-9]: no digit" would be shown nowhere.
  const cited = citedIn(tree, defined);
  const isCited = (node: Nodes) => cited.has(node);
  const decisions = { definition: isCited, footnoteDefinition: isCited };
  read(tree, { source, decisions, defined, indent: 0, scripts: [] });
};

/** A script with its first line, and what "cat <<EOF" reads down to that word. Nothing in them is a mark. */
function scriptsIn(tree: Root, source: string): Range[] {
  const first = tree.children.find((node) => node.type === 'paragraph' && source.startsWith('#!/', rangeIn(node)[0]));
  const scripts: Range[] = first ? [[rangeIn(first)[0], source.length]] : [];
  let [at, start, word] = [0, 0, ''];
  for (const line of source.includes('<<') ? source.split('\n') : []) {
    if (word && line.trim() === word) {
      scripts.push([start, at]);
      word = '';
    } else if (!word) {
      word = /<<[-~]?\s*["']?([A-Z]+)\b[^`<]*$/.exec(line)?.[1] ?? '';
      start = at + line.length;
    }
    at += line.length + 1;
  }
  return scripts;
}

/** From the inside out, so that what is shown as typed keeps the formats inside it. */
function read(parent: Nodes, text: Text): void {
  if (!('children' in parent)) return;
  const isMovedIn = parent.type !== 'root' && HOLDS_BLOCKS.includes(parent.type);
  for (const child of parent.children) {
    read(child, isMovedIn ? { ...text, indent: (child.position?.start.column ?? 1) - 1 } : text);
  }
  const children = (parent.children as Nodes[]).flatMap((child) => {
    const decide = isInScript(child, text) ? () => false : (text.decisions[child.type] as Decision<Nodes> | undefined);
    const decision = decide?.(child, text, parent) ?? true;
    if (typeof decision !== 'boolean') return decision;
    return decision ? child : asTyped(child, text, parent);
  });
  parent.children = joined(children) as typeof parent.children;
}

function isInScript(node: Nodes, { scripts }: Text): boolean {
  const [at] = rangeIn(node);
  return !/^(?:text|paragraph)$/.test(node.type) && scripts.some(([start, end]) => at >= start && at < end);
}

const labelOf = (node: Nodes) =>
  'identifier' in node ? `${node.type.startsWith('footnote') ? '^' : ''}${node.identifier}` : '';

function definedIn(tree: Root): ReadonlyMap<string, Nodes> {
  const defined = new Map<string, Nodes>();
  const visit = (node: Nodes) => {
    const isDefinition = node.type === 'footnoteDefinition' || (node.type === 'definition' && leavesPage(node.url));
    // Of two with one label the first counts.
    if (isDefinition && !defined.has(labelOf(node))) defined.set(labelOf(node), node);
    if ('children' in node) node.children.forEach(visit);
  };
  visit(tree);
  return defined;
}

/** What a footnote cites counts only once somebody cites the note. */
function citedIn(tree: Root, defined: ReadonlyMap<string, Nodes>): ReadonlySet<Nodes> {
  const cited = new Set<Nodes>();
  const visitChildren = (node: Nodes) => 'children' in node && node.children.forEach(visit);
  const visit = (node: Nodes) => {
    const definition = node.type.endsWith('Reference') ? defined.get(labelOf(node)) : undefined;
    if (definition && !cited.has(definition)) {
      cited.add(definition);
      visitChildren(definition);
    }
    if (node.type !== 'footnoteDefinition') visitChildren(node);
  };
  visit(tree);
  return cited;
}

// --- In a line

function formats(node: Nodes, { source }: Text): boolean {
  const range = rangeOf(node);
  return !range || takeEffect(source, range);
}

/** Code in the middle of a sentence may have several lines. */
function decideCodeText(node: InlineCode, { source }: Text): boolean {
  if (node.value.includes('\n')) node.data = { hChildren: [textNode(asSigns(node.value))] };
  const range = rangeOf(node);
  return !range || isCode(source, range);
}

/** Not "[setup](docs/setup.md)", "steps[i](event)", "[](https://a.io)" or "vector<std::string>". */
function decideLink(link: Link, { source }: Text): boolean | Nodes[] {
  const range = rangeOf(link);
  if (!range) return true;
  if (!leavesPage(link.url) || link.url === 'mailto:' || !link.children.some(isVisible)) return false;
  const mark = source.charAt(range[0]);
  if (!'[<'.includes(mark)) return true;
  link.url = withPlainScheme(link.url);
  if (mark === '[') return withPlainWords(link);
  // "Li <li@a.io>" and "Link: <https://a.io>; rel=next" are no sentences.
  const after = lineFrom(source, range[1]);
  const isOwn = link.url.startsWith('mailto:') ? !(lineUntil(source, range[0]) + after).trim() : !/^[;>]/.test(after);
  return isOwn || [textNode('<'), link, textNode('>')];
}

/** Whoever writes a link knows Markdown, or had the composer write it, as for "Q&A: [x]": all escapes are meant. */
function withPlainWords(link: Link | LinkReference): true {
  replaceNodes<Nodes>(link, (node) => {
    if (node.type === 'text') {
      node.value = node.value.replaceAll(ESCAPE, '').replaceAll('&#58;', ':').replaceAll('&amp;', '&');
    }
    return undefined;
  });
  return true;
}

function isVisible(node: PhrasingContent): boolean {
  if ('children' in node) return node.children.some(isVisible);
  return 'value' in node ? node.value.trim() !== '' : node.type.startsWith('image');
}

/** A command that goes on in the next line ends in "\", and so does "C:\Users\". */
function decideBreak(node: Nodes, { source }: Text): Nodes[] {
  const [start] = rangeIn(node);
  const line = lineUntil(source, start);
  const isSign = source[start] === '\\' && (/[\s|]$|\\\w/.test(line) || isCommand(line));
  return [textNode(isSign ? '\\\n' : '\n')];
}

// --- Blocks

/** The first of several lines may be moved in like the others. */
function decideParagraph(paragraph: Paragraph, { source }: Text, parent: Nodes): boolean | Nodes[] {
  const { position, children } = paragraph;
  const before = lineUntil(source, rangeIn(paragraph)[0]);
  if (!before || parent.type !== 'root' || position?.end.line === position?.start.line) return true;
  return [{ ...paragraph, children: joined([textNode(before), ...children]) as PhrasingContent[] }];
}

const SETTING =
  /^(?:#!|FROM \S+(?: AS |$)|RUN )|^\s*(?:[\w.-]+\s*=|\[[\w.-]+\]$|(?=\S*(?:\/|\*\.))[\w.!*/-]+$|(?:import|sudo)\s|from\s\S+\simport\s)/;

/** "on: push" and "jobs:", below which "# Build" says what comes next. */
const KEY = /^\s*[a-z][\w.-]*:(?:\s+\S+)?$/;

/** "# of users", "# users | # items" and, for an administrator, "# apt update". */
const NO_TITLE = /^# +(?:of\s|.*\s#\s)/;

/** Not "Regards⏎--", nor the comments of a script or a configuration. */
function decideHeading(heading: Heading, { source }: Text): boolean {
  const [start, end] = rangeIn(heading);
  const written = source.slice(start, end);
  const underline = /\n[ \t>]*([-=]+)[ \t]*$/.exec(written)?.[1];
  // Nor the lines between two rules, or the halves of a conflict.
  if (underline) return underline.length > 2 && written.split('\n').length < 4 && !/^[=<]{3}/.test(written);
  const isComment = linesAround(heading, source).some((line, place) =>
    heading.depth === 1
      ? isCodeLine(line) || SETTING.test(line) || /^# /.test(line) || (place === 0 && KEY.test(line))
      : /^[\w.-]+=/.test(line),
  );
  return heading.children.length > 0 && !isComment && !NO_TITLE.test(written) && !isCommand(written.replace(/^# /, ''));
}

/** Not ">_<", ">= 5", "> 90%", "> hm <", ">>> import os" or "> app@1.0.0 test". */
const QUOTATION = /^>(?!>>|\s\S+@\d+\.\d|\s*[\d.,]+\s?\S{0,3}\s*$|.*<\s*$|\s*$)(?:\s|#+\s|>?[*_`["'“‘「(#!]*\p{L})/u;

/** Nor "> 5 people", unless somebody answers it. */
function decideQuotation(node: Nodes, { source }: Text): boolean {
  const [start, end] = rangeIn(node);
  const written = source.slice(start, end);
  const isAmount = /^>\s*[-+]?[$€£¥]?\d(?!\d*[.)]\s).*$/.test(written) && !source.slice(end).trim();
  return QUOTATION.test(written) && !isAmount && !followsOldLine(node, source);
}

/** "< old⏎---⏎> new" */
const followsOldLine = (node: Nodes, source: string) =>
  /(?:^|\n)< .*\n(?:---\n)?$/.test(source.slice(0, rangeIn(node)[0]).slice(-200));

/** "2024. 5. 1.", "* * * * * run" and "* Welcome *". */
const SERIES = /^(?:[-+*]|\d+[.)])[ \t]+(?:[-+*]|\d+[.)])(?:\s|$)|^\*.*\s\*$/;

/** Below zero, as "- 1.5%". */
const FIGURE = /^-\s+[$€£¥]?[\d.,]+\s?\S{0,3}\s*$/;

/** "* = optional" explains a star, and so does what stands below "Free* shipping". */
const EXPLAINS_STAR = /^\*\s+=/;
const HAS_NOTE = /^[^*\n]*[^\s*]\*(?:[\s.,;:)][^*\n]*)?$/m;

/** Not "01. Intro", "2024. 5. 1.", "* * * * * run" or "2024.", nor an amount, a note or the lines of a difference. */
function decideList(list: List, { source }: Text): boolean | Nodes[] {
  const [start, end] = rangeIn(list);
  const written = source.slice(start, end);
  const mark = written.charAt(0);
  const [above = '', below = ''] = linesAround(list, source);
  const isChanged = (line: string) => /^\s*[-+]\s/.test(line) && line.trim()[0] !== mark;
  const isSign =
    mark === '+' ||
    FIGURE.test(written) ||
    EXPLAINS_STAR.test(written) ||
    (mark === '*' && HAS_NOTE.test(source.slice(Math.max(0, start - 500), start)));
  if (
    (list.children.length === 1 && isSign) ||
    (/[-+]/.test(mark) && (isChanged(above) || isChanged(below))) ||
    // A comment of code
    /^\s*\/\*/.test(above) ||
    list.children.some((item) => SERIES.test(source.slice(...rangeIn(item)))) ||
    list.children.every(({ children }) => children.length === 0) ||
    /^0\d/.test(written)
  )
    return false;
  if (list.ordered) keepNumbers(list, source);
  return true;
}

/** Whoever answers questions 1 and 3 has not answered the second. Numbers that are all the same mean "count for me". */
function keepNumbers(list: List, source: string): void {
  const numbers = list.children.map((item) => Number.parseInt(source.slice(...rangeIn(item)), 10));
  if (new Set(numbers).size < 2) return;
  for (const [place, item] of list.children.entries()) item.data = { hProperties: { value: String(numbers[place]) } };
}

const FENCE = /^(`{3,}|~{3,})[ \t]*(.*)/;
/** As "c++", "代码", "ts title=x", "js {1,3}", "ts:src/a.ts" and "ts // a.ts". */
const LANGUAGE = /^(?:plain text|[\p{L}\w+#./:-]*(?:\s+(?:\{|\/\/|\(|[\w-]+=).*)?)$/iu;

/** "```SELECT id⏎FROM users```" has code in its first line. */
function decideCode(code: Code, { source }: Text, parent: Nodes): boolean {
  const [start, end] = rangeIn(code);
  const [, fence, info = ''] = FENCE.exec(source.slice(start, end)) ?? [];
  // Without a fence, a function goes on behind its blank line.
  if (!fence)
    return parent.type !== 'root' || !/^[ \t]/.test(lineUntil(source, source.slice(0, start).trimEnd().length));
  // "~~~ bye ~~~"
  if (fence.startsWith('~') && (code.value === '' || info.includes('~'))) return false;
  if (LANGUAGE.test(info.trim())) {
    // Shown whole, above the code. Only blanks that HTML doesn't know keep it one class.
    if (code.meta) code.data = { hProperties: { className: [`language-${info.trim().replace(/\s/g, '\u00a0')}`] } };
    return true;
  }
  code.value = `${info}\n${code.value}`;
  code.lang = code.meta = null;
  return true;
}

/** The head would decide how many cells of a row are drawn. In a table, "\|" is always an escape. */
function decideTable(table: Table): boolean {
  replaceNodes<Nodes>(table, (node) => {
    if (node.type === 'text') node.value = node.value.replaceAll(`${ESCAPE}|`, '|');
    return undefined;
  });
  const width = Math.max(...table.children.map(({ children }) => children.length));
  table.align = Array.from({ length: width }, (_, column) => table.align?.[column] ?? null);
  return true;
}

// --- As typed

/** The node's source. The words of a line keep their formats. */
function asTyped(node: Nodes, text: Text, parent: Nodes): Nodes[] {
  const [start, end] = rangeIn(node);
  const isBlock = HOLDS_BLOCKS.includes(parent.type);
  const children = wordsOf(node);
  const [first, last] = [children[0], children.at(-1)].map((child) => child && rangeOf(child));
  const content =
    first && last
      ? [...typed(text, start, first[0]), ...children, ...typed(text, last[1], end)]
      : typed(text, start, end);
  return isBlock ? [{ type: 'paragraph', children: content as PhrasingContent[], position: node.position }] : content;
}

/** As in "> 90% *of* all" and "+ 5 **points**". Of several lines, each has its own mark. */
function wordsOf(node: Nodes): Nodes[] {
  if (!('children' in node) || /^(?:table|footnoteDefinition)$/.test(node.type)) return [];
  if (!/^(?:blockquote|list|listItem)$/.test(node.type)) return node.children;
  const [block, ...others] = node.children;
  const isLine = node.position?.start.line === node.position?.end.line;
  return block && isLine && others.length === 0 ? wordsOf(block) : [];
}

function typed({ source, indent }: Text, start: number, end: number): Nodes[] {
  const written = source.slice(start, end);
  return linkedNodes(indent > 0 ? written.replace(new RegExp(`\\n[ \\t>]{0,${indent}}`, 'g'), '\n') : written);
}

/** Texts beside each other become one, and so do paragraphs without a blank line between them. */
function joined(nodes: Nodes[]): Nodes[] {
  const result: Nodes[] = [];
  for (const node of nodes) {
    const last = result.at(-1);
    if (last?.type === 'text' && node.type === 'text') {
      result[result.length - 1] = { type: 'text', value: last.value + node.value, position: around(last, node) };
    } else if (last?.type === 'paragraph' && node.type === 'paragraph' && follows(last, node)) {
      const children = joined([...last.children, textNode('\n'), ...node.children]) as PhrasingContent[];
      result[result.length - 1] = { type: 'paragraph', children, position: around(last, node) };
    } else result.push(node);
  }
  return result;
}

/** What stands nowhere must not move the ends of what does, unless it is but a line break or an indentation. */
function around(a: Nodes, b: Nodes): Nodes['position'] {
  if (a.position && b.position) return { start: a.position.start, end: b.position.end };
  const [known, other] = a.position ? [a, b] : [b, a];
  return 'value' in other && !other.value.trim() ? known.position : undefined;
}

const follows = (a: Nodes, b: Nodes) => a.position !== undefined && a.position.end.line + 1 === b.position?.start.line;

const textNode = (value: string) => ({ type: 'text', value }) as const;

const rangeIn = (node: Nodes) => rangeOf(node) ?? ([0, 0] as const);

const lineStartAt = (source: string, at: number) => source.lastIndexOf('\n', at - 1) + 1;

/** The part of a line before, or from, a place in it. */
const lineUntil = (source: string, at: number) => (at < 0 ? '' : source.slice(lineStartAt(source, at), at));
const linesAround = (node: Nodes, source: string) => {
  const [start, end] = rangeIn(node);
  return [lineUntil(source, lineStartAt(source, start) - 1), lineFrom(source, end + 1)];
};
const lineFrom = (source: string, at: number) => /^.*/.exec(source.slice(at, at + 100))?.[0] ?? '';
