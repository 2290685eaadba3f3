import type { JSONContent } from '@tiptap/core';
import { isSafeUrl } from '@/framework/format/security';
import { stripTrustMark } from '@/im/message/mentions';
import { textOf } from '@/imClient/contents';
import type { Subscriber } from '@/imClient/records';
import { normalizeUrl, spellLink, type WrittenLink, writeLink } from '@/messages/clipboard/writtenLinks';
import type { EditorContentBlock } from '../../contracts';
import { changeCode, markTypedLinks } from './inlineNodes';
import { serializeMentionMarker, splitTrustedText, toDraftText } from './mentionMarker';
import { resolveMentions } from './resolveMentions';

export const MAX_MESSAGE_LENGTH = 5000;

const INVISIBLE = /[\u200B\u200E\u200F\uFEFF\u00AD\u2060-\u2064\u061C\u180E]|\u034F/g;
/**
 * Joiners are how a word is spelt in Persian or Hindi, also at its end, and make one emoji of several. Anywhere else
 * they have come along with a copied text.
 */
const JOINER = new RegExp(
  `(${[
    /(?<=[\p{L}\p{M}])(?<!\uFE0F)[\u200C\u200D](?=[\p{L}\p{M}])/u,
    /(?<=[\p{Script=Arabic}\p{M}])(?<!\uFE0F)[\u200C\u200D]/u,
    /(?<=\p{Extended_Pictographic}(?:\uFE0F|\p{Emoji_Modifier})?)\u200D(?=\p{Extended_Pictographic})/u,
  ]
    .map(({ source }) => source)
    .join('|')})|[\u200C\u200D]`,
  'gu',
);

/** The document as a flat row: texts in trusted marker form, links, and the nodes that are sent on their own. */
type Token = string | WrittenLink | EditorContentBlock;
type BlockOf = (node: JSONContent) => EditorContentBlock | undefined;

export function stripInvisibleChars(text: string): string {
  return text.replace(INVISIBLE, '').replace(JOINER, '$1');
}

/** The whole document as trusted marker text, to be sent. Attachments leave no trace in it. */
export function serializeDocument(document: JSONContent): string {
  return textToSend(tokensOf(document));
}

export function draftTextOf(document: JSONContent): string {
  return toDraftText(textToRestore(tokensOf(document)));
}

export function previewTextOf(document: JSONContent): string {
  const pieces = splitTrustedText(joinRun(tokensOf(document), (text, { label }) => text + label));
  return pieces
    .map((piece) => (typeof piece === 'string' ? piece : `@${piece.label}`))
    .join('')
    .trim();
}

/** The document in the order of sending: each node that `blockOf` answers for, and the texts between them. */
export function extractOrderedBlocks(
  document: JSONContent,
  members: readonly Subscriber[],
  blockOf: BlockOf,
): EditorContentBlock[] {
  const blocks: EditorContentBlock[] = [];
  let run: Token[] = [];
  const endRun = () => {
    const restoreText = textToRestore(run);
    const plain = resolveMentions(joinRun(run, writePlainLink), members);
    const sent = resolveMentions(textToSend(run), members);
    if (restoreText.trim()) blocks.push({ type: 'text', ...sent, restoreText, plain });
    run = [];
  };
  for (const token of tokensOf(document, blockOf)) {
    if (typeof token === 'string' || 'url' in token) run.push(token);
    else {
      endRun();
      blocks.push(token);
    }
  }
  endRun();
  return blocks;
}

function tokensOf(node: JSONContent, blockOf?: BlockOf): Token[] {
  const block = blockOf?.(node);
  if (block) return [block];
  if (node.type === 'hardBreak') return ['\n'];
  if (node.type === 'mention') return [serializeMentionMarker(textOf(node.attrs?.id), textOf(node.attrs?.label))];
  if (node.type === 'text') {
    const text = stripTrustMark(node.text ?? '');
    const href = textOf(node.marks?.find(({ type }) => type === 'link')?.attrs?.href);
    return [text && isSafeUrl(href) ? { label: text, url: normalizeUrl(href) } : text];
  }
  return (node.content ?? []).flatMap((child, index) => {
    const startsLine = index > 0 && (node.type === 'doc' || child.type === 'paragraph');
    return startsLine ? ['\n', ...tokensOf(child, blockOf)] : tokensOf(child, blockOf);
  });
}

function joinRun(run: readonly Token[], writeLink: (text: string, link: WrittenLink, next?: Token) => string): string {
  let text = '';
  for (const [index, token] of run.entries()) {
    if (typeof token === 'string') text += token;
    else if ('url' in token) text = writeLink(text, token, run[index + 1]);
  }
  return stripInvisibleChars(text);
}

/** A link that was typed comes back as it was typed. */
function textToRestore(run: readonly Token[]): string {
  const tokens = run.map((token) => (typeof token === 'string' ? markTypedLinks(token) : token));
  return joinRun(tokens, writeMarkdownLink);
}

/** Stand for a link, and for one in code. No text has them. */
const [LINK, LINK_IN_CODE] = ['\0[', '\0`'];

/** Code shows each sign, so there a link is sent as its words. */
function textToSend(run: readonly Token[]): string {
  const text = joinRun(run, (before) => before + LINK);
  const links = changeCode(text, (code) => code.replaceAll(LINK, LINK_IN_CODE)).match(/\0[[`]/g) ?? [];
  const read = run.map((token) =>
    typeof token !== 'string' && 'url' in token && links.shift() === LINK_IN_CODE ? token.label : token,
  );
  return joinRun(read, writeMarkdownLink);
}

function writeMarkdownLink(text: string, link: WrittenLink): string {
  // An exclamation mark before the link would make it a picture, and a backslash would make it text.
  const before = text.replace(/(?<!\\)((?:\\\\)*)!$/, '$1\\!').replace(/(?<!\\)\\(?:\\\\)*$/, '$& ');
  return before + writeLink(link);
}

const writePlainLink = (text: string, link: WrittenLink, next?: Token) => text + spellLink(link, next);
