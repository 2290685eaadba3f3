import { toHtml } from 'hast-util-to-html';
import rehypeSanitize from 'rehype-sanitize';
import remarkParse from 'remark-parse';
import remarkRehype from 'remark-rehype';
import { unified } from 'unified';
import { lineBreaksPlugin } from '@/framework/markdown/lineBreaks';
import { linkRulePlugin } from '@/framework/markdown/links';
import { textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';
import { isTooCostlyToParse } from '@/messages/markdown/parseCost';
import { recordsIn } from './recordsIn';

const CARD_MARKDOWN_TAGS = ['p', 'strong', 'em', 'ul', 'ol', 'li', 'a', 'br'];
/** Whatever could mean something in Markdown. Most texts of a card are labels and values without any. */
const MARKUP = /[\r\n*_[<&\\`]|^\s*(?:[-+>#~]|\d+[.)](?:\s|$))/;
/** A value that is nothing but a mark, such as the "-" for one that is missing. */
const LONE_MARK = /^\s*(?:[-+*>]|#{1,6}|[-*_]{3,}|\d+[.)])\s*$/;
/**
 * What alerts are full of, and Markdown reads as a quotation, a link's address and emphasis: "> 90%", "[FIRING]: disk",
 * "3*2*4". Code and "<…>" come first, since a backslash would show in them.
 */
const NO_MARKUP =
  /`[^`]+`|<[^<>\s]+>|>(?<=^[ \t]*(?:(?:[-+*]|\d+[.)])[ \t]+)?>)(?=[ \t]*[=\d])|\[(?<=^[ \t]*\[)(?=[^[\]\n]+\]:)|\*(?<=\d\*)(?=\d)/gm;

/** The renderer wants a string, so this can't be the page's Markdown view. Other elements leave their children. */
const processor = unified()
  .use(remarkParse)
  .use(lineBreaksPlugin)
  .use(remarkRehype)
  .use(rehypeSanitize, {
    tagNames: CARD_MARKDOWN_TAGS,
    attributes: { a: ['href', 'title'], ol: ['start'] },
    protocols: { href: ['http', 'https'] },
  })
  .use(linkRulePlugin, '')
  .freeze();

/** Nothing for a text that shows as typed. HTML written in the text is dropped. */
export function cardMarkdownToSafeHtml(text: string): string | undefined {
  if (!MARKUP.test(text) || LONE_MARK.test(text) || isTooCostlyToParse(text)) return undefined;
  const tree = processor.parse(withSignsKept(text));
  return `<div class="vz-interactive-card-md">${toHtml(processor.runSync(tree))}</div>`;
}

function withSignsKept(text: string): string {
  // As in "[the log][1]", whose address is given further down.
  const citesLinks = text.includes('][');
  return text.replace(NO_MARKUP, (found) => (found.length > 1 || (found === '[' && citesLinks) ? found : `\\${found}`));
}

/** Together, the texts of a card may cost what one message may. */
export function isCardTooCostlyToParse(card: JsonObject): boolean {
  const texts = recordsIn(card)
    .filter(({ type }) => !textOf(type).startsWith('Action.'))
    .flatMap(({ text, title, value }) => [text, title, value].map(textOf));
  return isTooCostlyToParse(texts.filter((text) => MARKUP.test(text)).join('\n\n'));
}
