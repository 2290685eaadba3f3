import type { Link, Nodes, Root, Text } from 'mdast';
import { type LinkifyPart, linkifySafeUrls, startsAsAddress, startsWithWww } from './linkify';
import { type Run, rangeOf, replaceNodes } from './steps';

/**
 * The parser takes all up to the next blank for a bare address. This ends it where plain text would, and marks it. It
 * also finds those that the parser has passed over, as behind a Chinese letter.
 */
export const autolinkPunctuationPlugin = () => (tree: Root, run: Run) =>
  replaceNodes<Nodes>(tree, (node) => {
    if (node.type === 'link') return splitAutolink(node, String(run.value)) ?? [node];
    if (node.type === 'text' && /:\/\/|www\./i.test(node.value)) return splitText(node);
    return node.type === 'linkReference' ? [node] : undefined;
  });

/** A text with its addresses, but for those that belong to a word, to code or to a longer address. */
export const bareAddressesIn = (text: string) =>
  linkifySafeUrls(text).map((part, place, { [place - 1]: before }): LinkifyPart => {
    if (part.type === 'text' || before?.type !== 'text') return part;
    const isPart = startsWithWww(part.text) ? /[\w"'=/.@-]$/ : /[a-z"'=<]$/i;
    return isPart.test(before.content) ? { type: 'text', content: part.text } : part;
  });

function splitText(text: Text): Nodes[] {
  return linkedNodes(bareAddressesIn(text.value)).map((part) => {
    // A text may be drawn in an element of its own.
    const isDrawn = text.data && part.type === 'text';
    return isDrawn ? { ...part, data: { ...text.data, hChildren: [{ ...part }] } } : part;
  });
}

function splitAutolink(link: Link, source: string): Nodes[] | undefined {
  const [child, ...others] = link.children;
  if (child?.type !== 'text' || others.length > 0) return undefined;
  // A written link always has offsets. One that the parser found later, behind a Chinese mark for instance, has none.
  const range = rangeOf(link);
  const raw = range ? source.slice(...range) : child.value;
  if (!startsAsAddress(raw) || raw !== child.value || (link.url !== raw && link.url !== `http://${raw}`)) {
    return undefined;
  }
  return linkedNodes(linkifySafeUrls(raw));
}

/** A text with its addresses as links. */
function linkedNodes(parts: LinkifyPart[]): Nodes[] {
  return parts.map((part) => {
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
