/*
 * Turns the reaction records of a message into one group per emoji, and a group's names into a
 * short text. Deleted and incomplete records drop out first, then groups and names are sorted by
 * sequence number. A group keeps all its names; only the summary cuts them.
 */
import { t } from '@/framework/text/i18n';
import { personName } from '@/im/channels/channelName';
import type { ChannelRef } from '@/imClient/channelIds';
import type { MessageReactionRecord } from '@/imClient/records';

/** Everybody who reacted with one emoji. */
export interface ReactionGroup {
  reactionKey: string;
  names: string[];
  hasMine: boolean;
}

const NAMES_SHOWN = 3;

/** In the order in which the service stored them; what it hasn't stored yet comes last. */
export function aggregateReactions(
  list: readonly MessageReactionRecord[] = [],
  ownUid?: string,
  chat?: ChannelRef,
): ReactionGroup[] {
  const byKey = new Map<string, MessageReactionRecord[]>();
  for (const record of list) {
    if (record.isDeleted === 1 || !record.uid || !record.reactionKey) continue;
    byKey.set(record.reactionKey, [...(byKey.get(record.reactionKey) ?? []), record]);
  }

  // No group is empty, so the minimum is a real number: records with 9 and 8 place their group at
  // 8.
  const firstSeq = (records: MessageReactionRecord[]) => Math.min(...records.map(seqOf));
  return [...byKey]
    .sort(([, a], [, b]) => firstSeq(a) - firstSeq(b))
    .map(([reactionKey, records]) => ({
      reactionKey,
      names: records
        .filter((record) => records.find(({ uid }) => uid === record.uid) === record)
        .sort((a, b) => seqOf(a) - seqOf(b) || timeOf(a) - timeOf(b))
        .map(({ uid, name }) => personName(uid, name, chat)),
      hasMine: records.some(({ uid }) => uid === ownUid),
    }));
}

/**
 * Finite on purpose: two missing numbers differ by 0, so the time decides, while Infinity minus
 * Infinity would be NaN.
 */
const seqOf = ({ seq = Number.MAX_SAFE_INTEGER }: MessageReactionRecord) => seq;

/**
 * A missing or unreadable time counts as 0 and comes first among equal sequence numbers.
 */
const timeOf = ({ createdAt = '' }: MessageReactionRecord) => Date.parse(createdAt) || 0;

export function nameSeparator(locale: string): string {
  return locale.startsWith('zh') ? '、' : ', ';
}

export function formatUserSummary(all: readonly string[], locale: string): string {
  const names = all.slice(0, NAMES_SHOWN).join(nameSeparator(locale));
  // The count covers everybody, not just those left out: four names give three and the number 4.
  return all.length > NAMES_SHOWN ? t('base.reaction.moreUsers', { values: { names, count: all.length } }) : names;
}
