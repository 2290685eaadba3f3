import { toHtml } from 'hast-util-to-html';
import rehypeSanitize from 'rehype-sanitize';
import remarkParse from 'remark-parse';
import remarkRehype from 'remark-rehype';
import { unified } from 'unified';
import { linkRulePlugin } from '@/framework/markdown/links';
import { textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';
import { isTooCostlyToParse } from '@/messages/markdown/parseCost';
import { recordsIn } from './recordsIn';

const CARD_MARKDOWN_TAGS = ['p', 'strong', 'em', 'ul', 'ol', 'li', 'a', 'br'];
/** Whatever could mean something in Markdown. Most texts of a card are labels and values without any. */
const MARKUP = /[\r\n*_[<&\\`]|^\s*(?:[-+>#~]|\d+[.)](?:\s|$))/;

/** The renderer wants a string, so this can't be the page's Markdown view. Other elements leave their children. */
const processor = unified()
  .use(remarkParse)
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
  if (!MARKUP.test(text) || isTooCostlyToParse(text)) return undefined;
  return `<div class="vz-interactive-card-md">${toHtml(processor.runSync(processor.parse(text)))}</div>`;
}

/** Together, the texts of a card may cost what one message may. */
export function isCardTooCostlyToParse(card: JsonObject): boolean {
  const texts = recordsIn(card)
    .filter(({ type }) => !textOf(type).startsWith('Action.'))
    .flatMap(({ text, title, value }) => [text, title, value].map(textOf));
  return isTooCostlyToParse(texts.filter((text) => MARKUP.test(text)).join('\n\n'));
}
