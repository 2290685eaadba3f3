// The requests of the bot review. Any failure fails it: access is never granted on a guess.
import {
  fetchCurrentImChannelInfo,
  getCurrentImChannelInfo,
  getCurrentImChannelSubscribers,
  getPendingCurrentImChannelInfoFetch,
  syncCurrentImChannelSubscribers,
} from '@/framework/im/currentImChannels';
import { mentionUidStateFromRobot } from '@/im/message/mentions';
import type { ForwardItem } from '@/im/services/overlayHost';
import { SpaceBotService } from '@/im/services/spaceBotService';
import { CHANNEL_TYPE_PERSON, stripSpacePrefix } from '@/imClient/channelIds';
import { Channel, type ChannelInfo } from '@/imClient/records';
import { channelOf, isPersonTarget } from '../forwardItems';
import { partitionForwardSubscribers } from './partitionMembers';
import type { Identity, RecipientFacts } from './reviewRecipients';

/** Stops with a failure as soon as `isWanted` says no. */
export async function fetchRecipientFacts(
  items: readonly ForwardItem[],
  spaceId: string | undefined,
  isWanted: () => boolean,
): Promise<RecipientFacts> {
  // Checks after each awaited request whether the result is still wanted, so an outdated run ends
  // before it starts the next request.
  async function step<Result>(request: Promise<Result>): Promise<Result> {
    const result = await request;
    if (!isWanted()) throw new Error('A newer review has begun');
    return result;
  }
  if (!spaceId) throw new Error('The document names no space');

  const targets: RecipientFacts['targets'] = [];
  for (const item of items) {
    // The members are read from the local list in the next line, so the sync has to finish first.
    // A person has no member list and gets an empty one.
    if (!isPersonTarget(item)) await step(syncCurrentImChannelSubscribers(channelOf(item)));
    targets.push({ item, members: isPersonTarget(item) ? [] : getCurrentImChannelSubscribers(item) });
  }
  const roster = await step(SpaceBotService.listShared(spaceId));
  const rosterUids = new Set(roster.map(({ uid }) => uid));

  const identities = new Map<string, Identity>();
  async function identifyAll(channelIds: string[]): Promise<void> {
    // Asks once per id, and only about those whom neither the roster nor an earlier lookup has
    // settled. An identity that came back as "unknown" is tried again.
    const open = [...new Set(channelIds)].filter((id) => {
      const uid = stripSpacePrefix(id);
      return !rosterUids.has(uid) && (identities.get(uid)?.kind ?? 'unknown') === 'unknown';
    });
    // The lookups run side by side, and a single rejection fails them all.
    await step(Promise.all(open.map(async (id) => identities.set(stripSpacePrefix(id), await identify(id)))));
  }
  // Awaited before the members are looked up, so that somebody who is both a direct target and an
  // undecided member is not asked about twice once known.
  await identifyAll(items.filter(isPersonTarget).map(({ channelID }) => channelID));
  const undecided = targets.flatMap(({ members }) => partitionForwardSubscribers(members, rosterUids).unknown);
  await identifyAll(undecided.map(({ uid }) => uid));
  return { targets, roster, identities };
}

function identityOf(info: ChannelInfo | undefined): Identity {
  return { kind: mentionUidStateFromRobot(info?.orgData.robot), title: info?.title };
}

/**
 * Goes from cheap to costly: the cache, then a request already running, then a new one. `cached`
 * is a function because the wait may have filled the cache. The result can still be "unknown", and
 * then `reviewRecipients` throws unless another record settles it.
 */
async function identify(channelId: string): Promise<Identity> {
  const channel = new Channel(channelId, CHANNEL_TYPE_PERSON);
  const cached = () => identityOf(getCurrentImChannelInfo(channel));
  if (cached().kind === 'unknown') await getPendingCurrentImChannelInfoFetch(channel);
  return cached().kind === 'unknown' ? identityOf(await fetchCurrentImChannelInfo(channel)) : cached();
}
