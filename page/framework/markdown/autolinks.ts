import type { Link, Nodes, Root } from 'mdast';
import { linkifySafeUrls, startsAsAddress, startsWithWww } from './linkify';
import { type Run, rangeOf, replaceNodes } from './steps';

/** The parser takes all up to the next blank for a bare address. This ends it where plain text would, and marks it. */
export const autolinkPunctuationPlugin = () => (tree: Root, run: Run) =>
  replaceNodes<Nodes>(tree, (node) => {
    if (node.type === 'link') return splitAutolink(node, String(run.value)) ?? [node];
    return node.type === 'linkReference' ? [node] : undefined;
  });

function splitAutolink(link: Link, source: string): Nodes[] | undefined {
  const [child, ...others] = link.children;
  if (child?.type !== 'text' || others.length > 0) return undefined;
  // A written link always has offsets. One that the parser found later, behind a Chinese mark for instance, has none.
  const range = rangeOf(link);
  const raw = range ? source.slice(...range) : child.value;
  if (!startsAsAddress(raw) || raw !== child.value || (link.url !== raw && link.url !== `http://${raw}`)) {
    return undefined;
  }
  return linkedNodes(raw);
}

/** A text with its addresses as links. */
function linkedNodes(text: string): Nodes[] {
  return linkifySafeUrls(text).map((part) => {
    if (part.type === 'text') return { type: 'text', value: part.content };
    return {
      type: 'link',
      url: startsWithWww(part.text) ? `http://${part.text}` : part.href,
      children: [{ type: 'text', value: part.text }],
      // The composer's paste turns these back into text: the sender never wrote a link.
      data: { hProperties: { dataZunoAutolink: 'true' } },
    };
  });
}
