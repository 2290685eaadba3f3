// The steps that messages add to the Markdown renderer.
import type { Element, ElementContent, Nodes as HtmlNodes, Root as HtmlRoot } from 'hast';
import type { Nodes, Root } from 'mdast';
import { htmlNodeText } from '@/framework/markdown/htmlNodeText';
import { writtenBreak } from '@/framework/markdown/lineBreaks';
import { isUrlLike } from '@/framework/markdown/linkify';
import { classesOf, type Run, rangeOf, replaceNodes } from '@/framework/markdown/steps';
import { type EmojiTable, type MentionItem, type Segment, Segmenter } from './segments';
import { textIn } from './textIn';

declare module 'hast' {
  interface ElementData {
    segment?: Segment;
  }
}

/** Stands for a mention or an emoji. The sanitiser lets no text bring this element along. */
export const SEGMENT_TAG = 'data';

/** Markup that somebody types is shown as typed. */
export const rawHtmlAsTextPlugin = () => (tree: Root) =>
  replaceNodes<Nodes>(tree, (node, parent) => {
    if (node.type !== 'html') return undefined;
    return (parent.type === 'tableCell' && writtenBreak(node)) || [textIn(parent, node.value)];
  });

/** A line of dashes is a rule, and never makes a heading of the line above it. */
export const dashesAsRulePlugin = () => (tree: Root, run: Run) =>
  replaceNodes<Nodes>(tree, (node) => {
    const { position } = node;
    if (node.type !== 'heading' || node.depth !== 2 || !position) return undefined;
    const dashes = /\n[ \t>]*(-{3,}[ \t]*)$/.exec(String(run.value).slice(...(rangeOf(node) ?? [0, 0])))?.[1];
    if (!dashes) return undefined;
    const { children } = node;
    const { line, column, offset = 0 } = position.end;
    const start = { line, column: column - dashes.length, offset: offset - dashes.length };
    return [
      { type: 'paragraph', children, position: { ...position, end: children.at(-1)?.position?.end ?? start } },
      { type: 'thematicBreak', position: { start, end: position.end } },
    ];
  });

interface Marks {
  mentions: readonly MentionItem[];
  emojis?: EmojiTable;
}

/** Places mentions and emoji, never in a code block or a formula. A text without any may be a forwarded document. */
export const marksPlugin =
  ({ mentions, emojis }: Marks) =>
  (tree: HtmlRoot) => {
    const segmenter = new Segmenter(mentions, emojis);

    function place(root: HtmlNodes, segment: (text: string) => Segment[]) {
      replaceNodes<HtmlNodes>(root, (node) => {
        if (node.type === 'text') return segment(node.value).map(toHtmlNode);
        if (node.type !== 'element' || node.tagName === 'pre' || classesOf(node).includes('math')) return [node];
        if (node.tagName !== 'a') return undefined;
        // A link has its own click.
        place(node, (text) => segmenter.segmentEmojis(text));
        return [node];
      });
    }

    place(tree, (text) => segmenter.segmentText(text));
    if (mentions.length === 0 && !segmenter.placedAny) markForwardedDocuments(tree);
  };

function toHtmlNode(segment: Segment): ElementContent {
  if (segment.type === 'text') return { type: 'text', value: segment.content };
  return { type: 'element', tagName: SEGMENT_TAG, properties: {}, children: [], data: { segment } };
}

/** A bold title over a link that repeats it or shows its address: that is how a document is forwarded as text. */
function markForwardedDocuments(tree: HtmlRoot): void {
  replaceNodes<HtmlNodes>(tree, (node) => {
    if (!isElement(node, 'p')) return undefined;
    const [title, lineBreak, link, more] = node.children.filter((child) => child.type !== 'text' || child.value.trim());
    if (more || !isElement(title, 'strong') || !isElement(lineBreak, 'br') || !isElement(link, 'a')) return [node];
    const [titleText, linkText] = [htmlNodeText(title).trim(), htmlNodeText(link).trim()];
    if (titleText && (linkText === titleText || isUrlLike(linkText))) {
      node.properties.className = ['vz-markdown__forward-card'];
      title.properties.title = titleText;
    }
    return [node];
  });
}

function isElement(node: HtmlNodes | undefined, tagName: string): node is Element {
  return node?.type === 'element' && node.tagName === tagName;
}

const HOLDS_LINES = /^(?:p|h[1-6]|ul|ol|li|blockquote)$/;

/** Puts the cursor behind the last word, or under the last block where that is no running text. */
export const streamCursorPlugin = () => (tree: HtmlRoot) => {
  const lastOf = (parent: HtmlRoot | Element) => parent.children.findLast((child) => htmlNodeText(child).trim());
  let holder: HtmlRoot | Element = tree;
  for (let last = lastOf(tree); last?.type === 'element' && HOLDS_LINES.test(last.tagName); last = lastOf(last)) {
    holder = last;
  }
  holder.children.push({
    type: 'element',
    tagName: 'span',
    properties: { className: ['vz-stream-cursor'] },
    children: [],
  });
};
