/*
 * Turns dictated text into editor nodes: known names after an at sign become mentions, and the
 * rest stays text with its line breaks.
 */
import type { JSONContent } from '@tiptap/core';
import { MENTION_LABEL_AIS, MENTION_LABEL_HUMANS, MENTION_UID_AIS, MENTION_UID_HUMANS } from '@/im/message/mentions';
import { mentionNode, textNodes, textToInlineContent } from './inlineNodes';
import type { MentionMemberInfo } from './memberInfos';

const BROADCASTS: MentionMemberInfo[] = [
  ...[MENTION_LABEL_HUMANS, 'all', 'everyone'].map((name) => ({
    uid: MENTION_UID_HUMANS,
    name,
    label: MENTION_LABEL_HUMANS,
  })),
  ...[MENTION_LABEL_AIS, 'All AIs'].map((name) => ({ uid: MENTION_UID_AIS, name, label: MENTION_LABEL_AIS })),
];

/** Makes a mention of each "@name" in a dictated text. The longest name wins, and a broadcast over a member. */
export function parseMentionMarkers(text: string, memberInfos: readonly MentionMemberInfo[]): JSONContent[] {
  const infos = [...BROADCASTS, ...memberInfos];
  const names = infos.map(({ name }) => name).sort((a, b) => b.length - a.length);
  const escaped = names.map((name) => name.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'));
  const mention = new RegExp(`@(${escaped.join('|')})(?:\\s|(?=[，。！？,!?])|$)`, 'i');
  return text.split(mention).flatMap((piece, index) => {
    if (index % 2 === 0) return textToInlineContent(piece);
    const info = infos.find(({ name }) => name.toLowerCase() === piece.toLowerCase());
    return info ? [mentionNode(info.uid, info.label), ...textNodes(' ')] : textNodes(`@${piece} `);
  });
}
