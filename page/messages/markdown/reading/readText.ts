import type { Nodes, Root } from 'mdast';
import remarkGfm from 'remark-gfm';
import remarkParse from 'remark-parse';
import { unified } from 'unified';
import { chineseBoldPlugin } from '@/framework/markdown/chineseBold';
import { rangeOf } from '@/framework/markdown/steps';
import { t } from '@/framework/text/i18n';
import { isTooCostlyToParse } from '../parseCost';
import { holdsWords, isPlainLine, trimText } from '../plainLine';
import { chatSteps } from './chatSteps';
import { asMeant } from './chatText';

const processor = unified()
  .use(remarkParse)
  .use(remarkGfm, { singleTilde: false })
  .use(chineseBoldPlugin)
  .use(chatSteps())
  .freeze();

/** For the whole page, least recently used first: a row of the conversation list asks at every drawing. */
const known = new Map<string, string>();
const MAX_KNOWN = 500;

/** What a message's text says, for a place that has no room for its formats. */
export function readText(text: string): string {
  if (isPlainLine(text) || !holdsWords(text)) return text;
  const read = known.get(text) ?? parse(text);
  known.delete(text);
  known.set(text, read);
  const [oldest = text] = known.keys();
  if (known.size > MAX_KNOWN) known.delete(oldest);
  return read;
}

function parse(text: string): string {
  if (isTooCostlyToParse(text)) return text;
  const meant = asMeant(trimText(text));
  return linesOf(processor.runSync(processor.parse(meant), meant) as Root, meant).trim();
}

function linesOf(node: Nodes, source: string): string {
  const inner = (separator: string) =>
    'children' in node ? node.children.map((child) => linesOf(child, source)).join(separator) : '';
  switch (node.type) {
    case 'break':
      return '\n';
    case 'image':
    case 'imageReference':
      return node.alt?.trim() || t('base.message.digest.image');
    // "We are ~~not~~ shipping" would say the opposite without them.
    case 'delete':
      return `~~${inner('')}~~`;
    case 'footnoteReference':
      return `[${node.label}]`;
    case 'listItem':
      return (/^\S+(?:$|\s(?:\[[ x]\]\s)?)/i.exec(source.slice(...(rangeOf(node) ?? [0, 0])))?.[0] ?? '') + inner('\n');
    case 'tableRow':
      return inner(' | ');
    case 'root':
    case 'blockquote':
    case 'list':
    case 'table':
      return inner('\n');
    default:
      return 'value' in node ? node.value : inner('');
  }
}
