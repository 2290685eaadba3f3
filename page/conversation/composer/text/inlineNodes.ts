import type { JSONContent } from '@tiptap/core';
import { splitWrittenLinks } from '@/messages/clipboard/writtenLinks';

export function mentionNode(uid: string, label: string): JSONContent {
  return { type: 'mention', attrs: { id: uid, label } };
}

/** The words and links of a text. The editor refuses an empty text node, so an empty text gives none. */
export function textNodes(text: string): JSONContent[] {
  return splitWrittenLinks(text).flatMap((piece) => {
    if (typeof piece === 'string') return piece ? { type: 'text', text: piece } : [];
    const { label, url } = piece;
    return { type: 'text', text: label, marks: [{ type: 'link', attrs: { href: url } }] };
  });
}

/** The lines of a text within one paragraph. Unlike a bare string, the editor never reads these as HTML. */
export function textToInlineContent(text: string): JSONContent[] {
  return text
    .split(/\r\n?|\n/)
    .flatMap((line, index) => [...(index > 0 ? [{ type: 'hardBreak' }] : []), ...textNodes(line)]);
}

export function paragraphOf(content: JSONContent[]): JSONContent {
  return content.length > 0 ? { type: 'paragraph', content } : { type: 'paragraph' };
}
