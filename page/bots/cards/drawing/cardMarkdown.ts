import { toHtml } from 'hast-util-to-html';
import type { Nodes, Root } from 'mdast';
import rehypeSanitize from 'rehype-sanitize';
import remarkParse from 'remark-parse';
import remarkRehype from 'remark-rehype';
import { unified } from 'unified';
import { chineseBoldPlugin } from '@/framework/markdown/chineseBold';
import { lineBreaksPlugin } from '@/framework/markdown/lineBreaks';
import { linkRulePlugin } from '@/framework/markdown/links';
import { replaceNodes } from '@/framework/markdown/steps';
import { t } from '@/framework/text/i18n';
import { textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';
import { isTooCostlyToParse } from '@/messages/markdown/parseCost';
import { holdsWords, trimText } from '@/messages/markdown/plainLine';
import { chatSteps } from '@/messages/markdown/reading/chatSteps';
import { asMeant } from '@/messages/markdown/reading/chatText';
import { textIn } from '@/messages/markdown/textIn';
import { recordsIn } from './recordsIn';

const CARD_MARKDOWN_TAGS = ['p', 'strong', 'em', 'ul', 'ol', 'li', 'a', 'br'];
/** Whatever could mean something in Markdown. Most texts of a card are labels and values without any. */
const MARKUP = /[\r\n*_[<&\\`]|^\s*(?:[-+>#~]|\d+[.)](?:\s|$))/;
const CODE = /((?<!\w)`[^`]+`)/;
/** Programs format by HTML too. Its words stay, and so does "expected <string>". */
const FORMATTING =
  /<\/?(?:a|b|big|center|code|del|div|em|font|h[1-6]|i|ins|p|s|small|span|strong|sub|sup|u)(?:\s[^<>]*)?>|<!--[\s\S]*?-->/gi;

/** "__please read__" and "__注意__", but not "__init__", a part of an address, or the gaps of "__年__月__日" and "__/__" */
const UNDERLINED =
  /(?<![\p{L}\p{N}_*/=&?#.-])__(?![\s\p{Po}])(?=(?:(?!__)\w)*\W)((?:(?!__|\*\*).)+)(?<!\s)__(?![\p{L}\p{N}_*/])/gu;

const asMarkdown = (part: string, place: number) =>
  place % 2 === 1
    ? part
    : part
        .replace(/<br\s*\/?>/gi, '\n')
        .replace(FORMATTING, '')
        .replace(UNDERLINED, '**$1**');

/** Whoever types "&lt;" into a chat wants to show it. A program has but escaped a sign. */
const escapedSignsPlugin = () => {
  const reader = document.createElement('textarea');
  const read = (reference: string) => {
    reader.innerHTML = reference;
    return reader.value;
  };
  return (tree: Root) =>
    replaceNodes<Nodes>(tree, (node, parent) => {
      // A card's text has no room for pictures, but for their names.
      if ('alt' in node) return [{ type: 'text', value: node.alt?.trim() || t('base.message.digest.image') }];
      // In a list without blank lines it would stand in the line of its item.
      if (node.type === 'code' && parent.type === 'listItem') parent.spread = true;
      if (node.type === 'code') return [textIn(parent, node.value)];
      if (node.type === 'heading') Object.assign(node, { type: 'paragraph' });
      if (node.type === 'text') node.value = node.value.replace(/&#?\w+;/g, read);
      return undefined;
    });
};

/** The renderer wants a string, so this can't be the page's Markdown view. Other elements leave their children. */
const processor = unified()
  .use(remarkParse)
  .use(chineseBoldPlugin)
  .use(chatSteps())
  .use(escapedSignsPlugin)
  .use(lineBreaksPlugin)
  .use(remarkRehype)
  .use(rehypeSanitize, {
    tagNames: CARD_MARKDOWN_TAGS,
    attributes: { a: ['href', 'title'], li: ['value'], ol: ['start'] },
    protocols: { href: ['http', 'https'] },
  })
  .use(linkRulePlugin, '')
  .freeze();

/** Nothing for a text that shows as typed. */
export function cardMarkdownToSafeHtml(text: string): string | undefined {
  if (!MARKUP.test(text) || !holdsWords(text) || isTooCostlyToParse(text)) return undefined;
  const written = trimText(text.split(CODE).map(asMarkdown).join(''));
  // What a card begins with is its title, not a comment, unless others follow.
  const meant = asMeant(written.replace(/^# .*\r?\n(?!(?:[\s\S]*\n)?# )/, '$&\n'));
  return `<div class="vz-interactive-card-md">${toHtml(processor.runSync(processor.parse(meant), meant))}</div>`;
}

/** Together, the texts of a card may cost what one message may. */
export function isCardTooCostlyToParse(card: JsonObject): boolean {
  const texts = recordsIn(card)
    .filter(({ type }) => !textOf(type).startsWith('Action.'))
    .flatMap(({ text, title, value }) => [text, title, value].map(textOf));
  return isTooCostlyToParse(texts.filter((text) => MARKUP.test(text)).join('\n\n'));
}
