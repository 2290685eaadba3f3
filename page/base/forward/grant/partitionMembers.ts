/*
 * Sorts member records into people, bots and undecided ones, with one record for each uid; records
 * without a uid are skipped.
 */
import { mentionUidStateFromRobot } from '@/im/message/mentions';
import type { Subscriber } from '@/imClient/records';

type Kind = ReturnType<typeof mentionUidStateFromRobot>;

/** Of several records for one uid the one that knows most counts, and "bot" beats all. */
const CERTAINTY: Record<Kind, number> = { unknown: 0, user: 1, bot: 2 };

export function partitionForwardSubscribers(members: readonly Subscriber[], knownBots?: ReadonlySet<string>) {
  const byUid = new Map<string, { member: Subscriber; kind: Kind }>();
  for (const member of members) {
    if (!member.uid) continue;
    const kind = knownBots?.has(member.uid) ? 'bot' : mentionUidStateFromRobot(member.orgData?.robot);
    const kept = byUid.get(member.uid);
    // Strictly greater, so among equally certain records the first stays: of "unknown", "user",
    // "user" the second is kept, and a later "bot" would replace it.
    if (!kept || CERTAINTY[kind] > CERTAINTY[kept.kind]) byUid.set(member.uid, { member, kind });
  }
  const ofKind = (wanted: Kind) => [...byUid.values()].flatMap(({ member, kind }) => (kind === wanted ? member : []));
  return { humans: ofKind('user'), bots: ofKind('bot'), unknown: ofKind('unknown') };
}
