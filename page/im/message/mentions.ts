import { decodeMention, type Mention, type MessageContent } from '@/imClient/contents';

const MENTION_UID_LEGACY_ALL = '-1';
export const MENTION_UID_HUMANS = '-2';
export const MENTION_UID_AIS = '-3';
/** The uid that a received broadcast mention is drawn with. */
export const MENTION_UID_RENDER_ALL = 'all';

/** These stand in the message text for every receiver, so they are not translated. */
export const MENTION_LABEL_HUMANS = '所有人';
export const MENTION_LABEL_AIS = '所有AI';

/** In the composer's text it stands before the uid of each real mention; nobody can type it. */
export const MENTION_TRUST_MARK = '\u0000';

export function stripTrustMark(text: string): string {
  return text.replaceAll(MENTION_TRUST_MARK, '');
}

export function isBroadcastSentinelUid(uid: string): boolean {
  return [MENTION_UID_LEGACY_ALL, MENTION_UID_HUMANS, MENTION_UID_AIS, MENTION_UID_RENDER_ALL].includes(uid);
}

/** The composer knows two broadcasts: all bots, and all humans for every other form. */
export function normalizeMentionUid(uid: string): string {
  return uid !== MENTION_UID_AIS && isBroadcastSentinelUid(uid) ? MENTION_UID_HUMANS : uid;
}

export function isBroadcastLabel(label: string): boolean {
  return label === MENTION_LABEL_HUMANS || label === MENTION_LABEL_AIS || /^(all|everyone)$/i.test(label);
}

type MentionCarrier = Pick<MessageContent, 'mention' | 'contentObj'>;

/** Each field from the content's own mention, else from its raw JSON. */
export function readMessageMention(content: MentionCarrier | null | undefined): Mention | undefined {
  const own = content?.mention;
  const raw = decodeMention(content?.contentObj?.mention);
  if (!own && !raw) return undefined;
  return {
    all: own?.all ?? raw?.all,
    humans: own?.humans ?? raw?.humans,
    ais: own?.ais ?? raw?.ais,
    uids: own?.uids ?? raw?.uids,
    entities: own?.entities ?? raw?.entities,
  };
}

export type MentionFlags = Pick<Mention, 'all' | 'humans' | 'ais'>;

export function readMentionFlags(content: MentionCarrier | null | undefined): MentionFlags | undefined {
  const mention = readMessageMention(content);
  return mention && { all: mention.all, humans: mention.humans, ais: mention.ais };
}

export type MentionUidState = 'bot' | 'user' | 'unknown';

export function mentionUidStateFromRobot(robot: unknown): MentionUidState {
  if (robot === 1 || robot === true || robot === '1' || robot === 'true') return 'bot';
  if (robot === 0 || robot === false || robot === '0' || robot === 'false') return 'user';
  return 'unknown';
}

interface MessageMention {
  name: string;
  uid: string;
}

/** All that a message mentions: its mention parts, and the broadcasts that only its flags tell of. */
export function buildMessageMentions(
  parts: ReadonlyArray<{ type: number; text: string; data?: { uid?: string } }>,
  flags: MentionFlags | undefined,
  mentionType: number,
): MessageMention[] {
  const mentions = parts.flatMap(({ type, text, data }) =>
    type === mentionType && data?.uid ? [{ name: text, uid: data.uid }] : [],
  );
  const addBroadcast = (label: string) => {
    const name = `@${label}`;
    if (!mentions.some((mention) => mention.name === name)) mentions.push({ name, uid: MENTION_UID_RENDER_ALL });
  };
  if (flags?.humans || (flags?.all && !flags.ais)) addBroadcast(MENTION_LABEL_HUMANS);
  if (flags?.ais) addBroadcast(MENTION_LABEL_AIS);
  return mentions;
}
