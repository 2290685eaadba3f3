import { escapeRegExp } from '@/framework/format/escapeRegExp';
import type { Mention, MentionEntity } from '@/imClient/contents';
import {
  isBroadcastSentinelUid,
  MENTION_LABEL_AIS,
  MENTION_LABEL_HUMANS,
  MENTION_UID_RENDER_ALL,
  type MentionUidState,
} from './mentions';

export const PartType = { text: 0, emoji: 1, mention: 2, link: 3 } as const;
export type PartType = (typeof PartType)[keyof typeof PartType];

/** A piece of a message text. The pieces, joined, are the text again. */
export interface Part {
  type: PartType;
  text: string;
  data?: { uid: string };
}

interface PartRules {
  /** With one capturing group around the whole match. */
  emojiPattern: RegExp;
  stateOf(uid: string): MentionUidState;
}

const LINK = /((?:(?:https?|ftp):\/\/|www\.)[\w-]+(?:\.[\w-]+)+(?:[\w\-.,?^=%&;:/~+#]*[\w\-?^=%&;/~+#])?)/;
const EVERYBODY = new RegExp(`(@(?:${MENTION_LABEL_HUMANS}|all))`, 'i');
/** What may be a mention where only the uids are known. */
export const LEGACY_CANDIDATE = /@[\w\u4e00-\u9fa5.-]+/g;

/** Each part becomes an element of the page, and one message has room for a million emoji. */
const MAX_PARTS = 2000;

/** Mentions first, then emoji, then links: each step splits only what is still plain text. */
export function splitIntoParts(text: string, mention: Mention | undefined, rules: PartRules): Part[] {
  const withMentions = mention ? splitMentions(text, mention, rules) : [textPart(text)];
  const withEmoji = splitTexts(withMentions, rules.emojiPattern, { type: PartType.emoji });
  const parts = splitTexts(withEmoji, LINK, { type: PartType.link });
  const rest = parts.splice(MAX_PARTS).map((part) => part.text);
  return rest.length > 0 ? [...parts, textPart(rest.join(''))] : parts;
}

/** Where the names that a text mentioned still stand after an edit. "@Li" doesn't stand in "@Lisa". */
export function findMentionsAgain(parts: readonly Part[], edited: string): MentionEntity[] {
  const searchFrom = new Map<string, number>();
  return parts.flatMap(({ type, text: name, data }) => {
    if (type !== PartType.mention || !data) return [];
    const occurrence = new RegExp(`${escapeRegExp(name)}(?!\\w)`, 'g');
    occurrence.lastIndex = searchFrom.get(name) ?? 0;
    const found = occurrence.exec(edited);
    searchFrom.set(name, found ? occurrence.lastIndex : edited.length);
    return found ? [{ uid: data.uid, offset: found.index, length: name.length }] : [];
  });
}

function splitMentions(text: string, { entities = [], uids = [], all, ais }: Mention, rules: PartRules): Part[] {
  const spans = validSpans(text, entities);
  if (spans.length === 0 && uids.length > 0) {
    return cut(text, legacySpans(text, ais ? withoutAppendedBots(uids, rules) : uids));
  }
  const parts = cut(text, spans);
  return all ? splitTexts(parts, EVERYBODY, { type: PartType.mention, data: { uid: MENTION_UID_RENDER_ALL } }) : parts;
}

/** In order, within the text and without overlaps: the entities come from the sender. */
export function validSpans(text: string, entities: readonly MentionEntity[]): MentionEntity[] {
  const inText = entities.filter(({ offset, length }) => offset >= 0 && length > 0 && offset + length <= text.length);
  const spans: MentionEntity[] = [];
  let end = 0;
  for (const span of inText.sort((a, b) => a.offset - b.offset)) {
    if (span.offset < end) continue;
    spans.push(span);
    end = span.offset + span.length;
  }
  return spans;
}

/** Older clients send only the uids; they are paired with the words that look like mentions, from the left. */
function legacySpans(text: string, uids: string[]): MentionEntity[] {
  const candidates = [...text.matchAll(LEGACY_CANDIDATE)].filter(({ 0: word, index }) => {
    const name = word.slice(1);
    const isBroadcast = name.toLowerCase() === 'all' || name === MENTION_LABEL_HUMANS || name === MENTION_LABEL_AIS;
    const isMailAddress = /\w/.test(text.charAt(index - 1));
    return !isBroadcast && !isMailAddress;
  });
  return candidates.flatMap(({ 0: word, index }, position) => {
    const uid = uids[position];
    return uid === undefined ? [] : [{ uid, offset: index, length: word.length }];
  });
}

/** The all-bots broadcast appends every bot's uid. Where that run can't be told for sure, no uid is paired. */
function withoutAppendedBots(uids: string[], { stateOf }: PartRules): string[] {
  // Each look-up searches the members, so a uid that the sender repeats is looked up once.
  const last = [...new Set(uids.toReversed())].find((uid) => stateOf(uid) !== 'bot');
  return last !== undefined && stateOf(last) === 'user' ? uids.slice(0, uids.lastIndexOf(last) + 1) : [];
}

function cut(text: string, spans: MentionEntity[]): Part[] {
  const parts: Part[] = [];
  let end = 0;
  for (const { uid, offset, length } of spans) {
    if (offset > end) parts.push(textPart(text.slice(end, offset)));
    end = offset + length;
    const label = text.slice(offset, end);
    const staysText = !label.startsWith('@') || (isBroadcastSentinelUid(uid) && uid !== MENTION_UID_RENDER_ALL);
    parts.push(staysText ? textPart(label) : { type: PartType.mention, text: label, data: { uid } });
  }
  if (end < text.length || parts.length === 0) parts.push(textPart(text.slice(end)));
  return parts;
}

function splitTexts(parts: Part[], pattern: RegExp, kind: Omit<Part, 'text'>): Part[] {
  return parts.flatMap((part) => {
    if (part.type !== PartType.text || !part.text) return part;
    // The capturing group puts the matches at the odd places.
    return part.text
      .split(pattern)
      .map((text, place) => (place % 2 === 1 ? { ...kind, text } : textPart(text)))
      .filter(({ text }) => text !== '');
  });
}

function textPart(text: string): Part {
  return { type: PartType.text, text };
}
