// Who stands behind the targets of a forward: which people, which bots, and whose bots they are.
import { namesOf } from '@/im/channels/channelName';
import type { ForwardItem } from '@/im/services/overlayHost';
import type { SpaceBot } from '@/im/services/spaceBotService';
import { stripSpacePrefix } from '@/imClient/channelIds';
import type { Subscriber } from '@/imClient/records';
import { isPersonTarget } from '../forwardItems';
import type { Bot } from '../pickerState';
import type { TargetPrincipals } from './grantPayload';
import { partitionForwardSubscribers } from './partitionMembers';

/** What a person's channel information says. */
export interface Identity {
  kind: 'bot' | 'user' | 'unknown';
  title?: string;
}

export interface RecipientFacts {
  targets: { item: ForwardItem; members: readonly Subscriber[] }[];
  roster: readonly SpaceBot[];
  /** By uid, of those about whom neither the roster nor a member record says anything. */
  identities: ReadonlyMap<string, Identity>;
}

interface BotGroup {
  /** The owner's uid, "direct:" and the uid of a bot that is a target itself, or "group:" and a channel id. */
  key: string;
  /** The channel whose name the group bears. */
  lookupId: string;
  /** For the case that no list knows that channel. */
  name: string;
  bots: Bot[];
}

export interface RecipientReview {
  /** The name of each person, by uid. */
  people: ReadonlyMap<string, string>;
  /** Each bot stands in one of them. */
  botGroups: BotGroup[];
  /** People and bots alike. */
  principalsByTarget: TargetPrincipals[];
}

/** Throws when it can't be told of somebody whether they are a person or a bot. */
export function reviewRecipients(facts: RecipientFacts): RecipientReview {
  const { targets, roster, identities } = facts;
  const rosterBots = new Map(roster.map((bot) => [bot.uid, bot]));
  const isBot = botTest(facts);
  const people = new Map<string, string>();
  const groups = new Map<string, BotGroup>();
  const placed = new Set<string>();

  function addPerson(uid: string, name: string): void {
    if (!people.get(uid)) people.set(uid, name);
  }
  function addBot(uid: string, name: string, place: Omit<BotGroup, 'bots'>): void {
    if (placed.has(uid)) return;
    placed.add(uid);
    const group = groups.get(place.key) ?? { ...place, bots: [] };
    group.bots.push({ uid, name: rosterBots.get(uid)?.name || name || uid });
    groups.set(place.key, group);
  }

  const directs = targets.map(({ item }) => item).filter(isPersonTarget);
  for (const { channelID, displayName } of directs) {
    const uid = stripSpacePrefix(channelID);
    const name = (displayName !== channelID && displayName) || identities.get(uid)?.title || uid;
    if (isBot(uid)) addBot(uid, name, { key: `direct:${uid}`, lookupId: channelID, name });
    else addPerson(uid, name);
  }

  for (const { item, members } of targets) {
    for (const member of members.filter(({ uid }) => uid)) {
      const { uid } = member;
      const name = namesOf(member)[0] || identities.get(uid)?.title || '';
      const owner = rosterBots.get(uid)?.creator_uid;
      const lookupId = owner || item.channelID;
      if (isBot(uid)) addBot(uid, name, { key: owner || `group:${lookupId}`, lookupId, name: lookupId });
      else addPerson(uid, name);
    }
  }

  // A person who is chosen directly brings their own bots.
  const principalsByTarget = targets.map(({ item: { channelID, channelType }, members }) => {
    const uids = members.map(({ uid }) => uid);
    if (isPersonTarget({ channelID, channelType })) {
      const uid = stripSpacePrefix(channelID);
      const own = people.has(uid) ? roster.filter(({ creator_uid }) => creator_uid === uid) : [];
      for (const bot of own) addBot(bot.uid, '', { key: uid, lookupId: channelID, name: people.get(uid) || uid });
      uids.push(uid, ...own.map((bot) => bot.uid));
    }
    return { channelID, channelType, uids: [...new Set(uids.filter(Boolean))] };
  });

  return { people, botGroups: [...groups.values()], principalsByTarget };
}

/** Whoever is a bot by any account is one in every target. */
function botTest({ targets, roster, identities }: RecipientFacts): (uid: string) => boolean {
  const members = partitionForwardSubscribers(targets.flatMap((target) => target.members));
  const bots = new Set([...roster, ...members.bots].map(({ uid }) => uid));
  const humans = new Set(members.humans.map(({ uid }) => uid));
  return (uid) => {
    const kind = identities.get(uid)?.kind;
    if (bots.has(uid) || kind === 'bot') return true;
    if (humans.has(uid) || kind === 'user') return false;
    throw new Error('A recipient is neither known as a person nor as a bot');
  };
}
