import type { JSONContent } from '@tiptap/core';
import { parseDraftToContent } from './mentionMarker';
import { draftTextOf } from './serializeEditor';

const WORDS = ['paragraph', 'text', 'hardBreak', 'mention'];

/** By chat, what its last composer in this page held. */
const held = new Map<string, JSONContent>();

export function holdDocument(channelKey: string, document: JSONContent): void {
  held.set(channelKey, document);
}

/** Only what was chosen in this page brings a broadcast back: a stored draft could be anybody's. */
export function contentOfDraft(channelKey: string, draft: string): JSONContent[] {
  const document = held.get(channelKey);
  return document && draftTextOf(document) === draft ? wordsOf(document) : parseDraftToContent(draft);
}

/** The files of the rest have gone with their composer. */
function wordsOf({ content = [] }: JSONContent): JSONContent[] {
  return content
    .filter(({ type = '' }) => WORDS.includes(type))
    .map((node) => (node.content ? { ...node, content: wordsOf(node) } : node));
}
