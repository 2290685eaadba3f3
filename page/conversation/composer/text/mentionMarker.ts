// Marker text is the editor's content as one string, with "@[uid:label]" for each mention. It has two forms. In the
// trusted one, which never leaves the page, a real mention carries a mark that nobody can type. A draft has no such
// mark, so there an invisible joiner breaks a typed "@[", and a typed link, which comes back as it was typed.
import type { JSONContent } from '@tiptap/core';
import { isBroadcastSentinelUid, MENTION_TRUST_MARK, stripTrustMark } from '@/im/message/mentions';
import { mentionNode, paragraphOf, textNodes } from './inlineNodes';

const TRUSTED_MARKER = new RegExp(`@\\[${MENTION_TRUST_MARK}([^\\]:]+):([^\\]]*)\\]`);
/** The limits are beyond any name. Without them, a text of nothing but openings would take a square's time. */
const DRAFT_MARKER = /@\[([^\]:]{1,300}):([^\]]{1,300})\]/;
const TYPED_OPENING = new RegExp(`@\\[(?!${MENTION_TRUST_MARK})`, 'g');
const BREAK = '\u2060';

type Piece = string | { uid: string; label: string };

export function serializeMentionMarker(uid: string, label: string): string {
  const safeLabel = stripTrustMark(label).replaceAll(']', '］').replaceAll('\n', ' ');
  return `@[${MENTION_TRUST_MARK}${stripTrustMark(uid)}:${safeLabel}]`;
}

export function toDraftText(trustedText: string): string {
  const broken = trustedText.replace(TYPED_OPENING, `@${BREAK}[`).replaceAll(`]${MENTION_TRUST_MARK}(`, `]${BREAK}(`);
  return stripTrustMark(broken);
}

export function splitTrustedText(text: string): Piece[] {
  return split(text, TRUSTED_MARKER);
}

/** One paragraph for each line. A stored draft never brings a broadcast back: it has to be chosen again. */
export function parseDraftToContent(draft: string): JSONContent[] {
  const mend = (text: string) => text.replaceAll(BREAK, '');
  const paragraphs = parseLines(stripTrustMark(draft), (line) =>
    split(line, DRAFT_MARKER).map((piece) => {
      if (typeof piece === 'string') return piece;
      return isBroadcastSentinelUid(piece.uid) ? `@${piece.label}` : { ...piece, label: mend(piece.label) };
    }),
  );
  for (const { content = [] } of paragraphs) for (const node of content) if (node.text) node.text = mend(node.text);
  return paragraphs;
}

export function parseConsumedTextToContent(trustedText: string): JSONContent[] {
  return parseLines(trustedText, splitTrustedText);
}

function parseLines(text: string, splitLine: (line: string) => Piece[]): JSONContent[] {
  const toNodes = (piece: Piece) =>
    typeof piece === 'string' ? textNodes(piece) : mentionNode(piece.uid, piece.label);
  return text.split('\n').map((line) => paragraphOf(splitLine(line).flatMap(toNodes)));
}

function split(text: string, marker: RegExp): Piece[] {
  const fields = text.split(marker);
  const pieces: Piece[] = [];
  for (let at = 0; at < fields.length; at += 3) {
    const [before = '', uid, label = ''] = fields.slice(at, at + 3);
    pieces.push(before);
    if (uid) pieces.push({ uid, label: label.replaceAll('］', ']') });
  }
  return pieces;
}
