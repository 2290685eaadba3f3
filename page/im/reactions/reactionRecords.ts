/*
 * Turns untyped reaction data from the service into records, and decides how a new state of a
 * reaction joins the ones already held. A reaction is identified by user, type and key, and its
 * sequence tells which of two states is newer. A withdrawn reaction stays in the list with its
 * flag set, so its sequence can still hold off an older state that arrives late.
 */
import { finiteNumberOf, textOf } from '@/imClient/contents';
import { isJsonObject } from '@/imClient/frames';
import type { MessageReactionRecord } from '@/imClient/records';

interface ReactionTarget {
  messageId: string;
  channelId: string;
  channelType: number;
}

export type SyncedMessageReaction = MessageReactionRecord & ReactionTarget;

export interface MessageReactionToggleResult extends ReactionTarget {
  emoji: string;
  seq: number;
  /** 1 when the toggle withdrew the reaction. */
  isDeleted: 0 | 1;
}

/**
 * Takes the number 1 alone as deleted; true or the text "1" gives 0.
 */
function deletedFlag(value: unknown): 0 | 1 {
  return value === 1 ? 1 : 0;
}

/**
 * Drops a reaction without user or emoji, since the two identify it. A missing sequence is let
 * through, and a missing name falls back to the uid.
 */
function normalizeMessageReaction(value: unknown): MessageReactionRecord | undefined {
  if (!isJsonObject(value)) return undefined;
  const uid = textOf(value.uid);
  const emoji = textOf(value.emoji);
  if (!uid || !emoji) return undefined;
  return {
    seq: finiteNumberOf(value.seq),
    uid,
    name: textOf(value.name) || uid,
    reactionType: 'emoji',
    reactionKey: emoji,
    emoji,
    isDeleted: deletedFlag(value.is_deleted),
    createdAt: typeof value.created_at === 'string' ? value.created_at : undefined,
  };
}

export function normalizeMessageReactions(value: unknown): MessageReactionRecord[] {
  return Array.isArray(value) ? value.flatMap((item) => normalizeMessageReaction(item) ?? []) : [];
}

/**
 * Needs both a readable reaction and a full target, because a change that names no message can't
 * be applied.
 */
export function normalizeSyncedReaction(value: unknown): SyncedMessageReaction | undefined {
  const reaction = normalizeMessageReaction(value);
  const target = targetOf(value);
  return reaction && target && { ...reaction, ...target };
}

export function normalizeToggleResult(value: unknown): MessageReactionToggleResult {
  const json = isJsonObject(value) ? value : {};
  const target = targetOf(json);
  const emoji = textOf(json.emoji);
  const seq = finiteNumberOf(json.seq);
  // A sequence of 0 passes, which is why it is compared with undefined and not tested for truth.
  if (!target || !emoji || seq === undefined) throw new Error('Invalid message reaction response');
  return { ...target, emoji, seq, isDeleted: deletedFlag(json.is_deleted) };
}

/** The held state of the same user's same reaction. */
export function findReaction(
  list: readonly MessageReactionRecord[] | undefined,
  { uid, reactionType, reactionKey }: MessageReactionRecord,
): MessageReactionRecord | undefined {
  return list?.find(
    (held) => held.uid === uid && held.reactionType === reactionType && held.reactionKey === reactionKey,
  );
}

/**
 * A state without a sequence, on either side, doesn't count as older, and neither does an equal
 * one. With 7 held, 5 is older, but another 7 may replace it.
 */
export function isOlderReaction(record: MessageReactionRecord, held: MessageReactionRecord | undefined): boolean {
  return record.seq !== undefined && held?.seq !== undefined && record.seq < held.seq;
}

/** Always a new list. An older state never replaces a newer one. */
export function mergeMessageReaction(
  list: readonly MessageReactionRecord[] | undefined,
  record: MessageReactionRecord,
): MessageReactionRecord[] {
  const held = findReaction(list, record);
  if (!list || !held) return [...(list ?? []), record];
  // Replaces in place, so the order of the reactions stays. If 7 is held and 5 arrives, the copy
  // has the same entries as before.
  return list.map((other) => (other === held && !isOlderReaction(record, held) ? record : other));
}

/**
 * A reaction without a sequence counts as 0, and so does a missing or empty list.
 */
export function maxMessageReactionSeq(list: readonly MessageReactionRecord[] | undefined): number {
  return list?.reduce((highest, { seq = 0 }) => Math.max(highest, seq), 0) ?? 0;
}

/**
 * Doesn't compare user or key, so it is only meaningful for a state that findReaction has matched.
 * A missing one is never the same.
 */
export function sameReaction(a: MessageReactionRecord | undefined, b: MessageReactionRecord): boolean {
  return (
    a !== undefined &&
    a.seq === b.seq &&
    a.name === b.name &&
    a.isDeleted === b.isDeleted &&
    a.createdAt === b.createdAt
  );
}

function targetOf(value: unknown): ReactionTarget | undefined {
  if (!isJsonObject(value)) return undefined;
  const messageId = textOf(value.message_id);
  const channelId = textOf(value.channel_id);
  const channelType = finiteNumberOf(value.channel_type);
  return messageId && channelId && channelType !== undefined ? { messageId, channelId, channelType } : undefined;
}
