import type { JSONContent } from '@tiptap/core';
import { MENTION_TRUST_MARK, stripTrustMark } from '@/im/message/mentions';
import { splitWrittenLinks } from '@/messages/clipboard/writtenLinks';
import { replaceCode } from '@/messages/markdown/reading/codeSpans';

/** Changes what the chat draws as code: what stands between two fences, or between backticks in a line. */
export function changeCode(text: string, change: (code: string) => string): string {
  const parts = text.split(/(?<!`)```(?!`)/);
  // Where all blocks begin with their line, the last may be open. Where else a fence has no partner, nobody can tell which.
  const beginLines = parts.every((part, place) => place % 2 === 1 || /(?:^|\n)[ \t]*$/.test(part));
  const blocks = parts.length % 2 === 0 && !beginLines ? [text] : parts;
  const changeLine = (line: string) => replaceCode(line, change);
  return blocks.map((part, place) => (place % 2 === 1 ? change(part) : part.replace(/.+/g, changeLine))).join('```');
}

/** So marked they stay text. It is done while it is still known that nobody pasted them. */
export function markTypedLinks(text: string): string {
  return text.replace(/\]\((?=https?:)/g, `]${MENTION_TRUST_MARK}(`);
}

export function mentionNode(uid: string, label: string): JSONContent {
  return { type: 'mention', attrs: { id: uid, label } };
}

/** The words and links of a text. The editor refuses an empty text node, so an empty text gives none. */
export function textNodes(text: string): JSONContent[] {
  return splitWrittenLinks(text).flatMap((piece) => {
    if (typeof piece === 'string') return piece ? { type: 'text', text: stripTrustMark(piece) } : [];
    const { label, url } = piece;
    return { type: 'text', text: label, marks: [{ type: 'link', attrs: { href: url } }] };
  });
}

/** The lines of a text within one paragraph. Unlike a bare string, the editor never reads these as HTML. */
export function textToInlineContent(text: string): JSONContent[] {
  // Of code that was sent, nothing is a pasted link.
  return changeCode(text, markTypedLinks)
    .split(/\r\n?|\n/)
    .flatMap((line, index) => [...(index > 0 ? [{ type: 'hardBreak' }] : []), ...textNodes(line)]);
}

export function paragraphOf(content: JSONContent[]): JSONContent {
  return content.length > 0 ? { type: 'paragraph', content } : { type: 'paragraph' };
}
