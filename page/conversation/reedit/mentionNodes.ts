// A sent text says with a record where its mentions are. The editor needs them back as nodes.
import type { JSONContent } from '@tiptap/core';
import {
  isBroadcastLabel,
  MENTION_LABEL_AIS,
  MENTION_LABEL_HUMANS,
  MENTION_UID_AIS,
  MENTION_UID_HUMANS,
  MENTION_UID_RENDER_ALL,
  type MentionFlags,
  normalizeMentionUid,
} from '@/im/message/mentions';
import { LEGACY_CANDIDATE, type Part, PartType, validSpans } from '@/im/message/parts';
import type { Mention, MentionEntity } from '@/imClient/contents';
import { mentionNode, textToInlineContent } from '../composer/text/inlineNodes';

export function inlineContentOfParts(parts: readonly Part[], flags: MentionFlags | undefined): JSONContent[] {
  const nodes: JSONContent[] = [];
  // A link that was pasted goes over several parts.
  let between = '';
  for (const { type, text, data } of parts) {
    if (type === PartType.mention && data && data.uid !== MENTION_UID_RENDER_ALL) {
      nodes.push(...withBroadcasts(between, flags), mentionNode(data.uid, text.replace(/^@/, '')));
      between = '';
    } else between += text;
  }
  return [...nodes, ...withBroadcasts(between, flags)];
}

export function buildInlineContent(text: string, mention: Mention | undefined): JSONContent[] {
  const entities = validSpans(text, mention?.entities ?? []);
  const nodes: JSONContent[] = [];
  let cursor = 0;
  for (const { uid, offset, length } of entities.length > 0 ? entities : legacyEntities(text, mention)) {
    nodes.push(...withBroadcasts(text.slice(cursor, offset), mention));
    cursor = offset + length;
    const segment = text.slice(offset, cursor);
    const isMention = segment.startsWith('@') && length > 1;
    nodes.push(
      ...(isMention ? [mentionNode(normalizeMentionUid(uid), segment.slice(1))] : textToInlineContent(segment)),
    );
  }
  return [...nodes, ...withBroadcasts(text.slice(cursor), mention)];
}

/** Older clients send only the uids, for the @words from the left. With all bots mentioned, the uids are the bots'. */
function legacyEntities(text: string, mention: Mention | undefined): MentionEntity[] {
  const uids = mention?.ais ? [] : (mention?.uids ?? []);
  const words = [...text.matchAll(LEGACY_CANDIDATE)].filter(([word]) => !isBroadcastLabel(word.slice(1)));
  return uids.flatMap((uid, at) => (words[at] ? { uid, offset: words[at].index, length: words[at][0].length } : []));
}

/** A broadcast's word is a mention only when the message's flags say so. */
function withBroadcasts(text: string, { all, humans, ais }: MentionFlags = {}): JSONContent[] {
  const labels = [
    ...(humans || (all && !ais) ? [MENTION_LABEL_HUMANS, 'all'] : []),
    ...(ais ? [MENTION_LABEL_AIS] : []),
  ];
  if (labels.length === 0) return textToInlineContent(text);
  // The capturing group puts the labels at the odd places.
  return text.split(new RegExp(`@(${labels.join('|')})`, 'i')).flatMap((piece, place) => {
    if (place % 2 === 0) return textToInlineContent(piece);
    return piece.toUpperCase() === MENTION_LABEL_AIS
      ? mentionNode(MENTION_UID_AIS, MENTION_LABEL_AIS)
      : mentionNode(MENTION_UID_HUMANS, MENTION_LABEL_HUMANS);
  });
}
