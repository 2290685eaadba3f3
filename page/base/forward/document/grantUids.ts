import { getCurrentImChannelSubscribers, syncCurrentImChannelSubscribers } from '@/framework/im/currentImChannels';
import { channelKeyOf, stripSpacePrefix } from '@/imClient/channelIds';
import type { Channel } from '@/imClient/records';
import { isPersonTarget } from '../forwardItems';
import type { GrantPayload } from '../grant/grantPayload';
import { partitionForwardSubscribers } from '../grant/partitionMembers';

/** Who is granted access through `targets`: those of the `chosen` channels that can still get the message. */
export async function grantUids(grant: GrantPayload, targets: Channel[], chosen: Channel[]): Promise<string[]> {
  const keys = new Set(targets.map(channelKeyOf));
  // The extra bots belong to no target, so they may have come with the very one that was dropped.
  const extraBots = targets.length === chosen.length ? (grant.botUids ?? []) : [];
  const uids = grant.principalsByTarget
    ? grant.principalsByTarget.filter((target) => keys.has(channelKeyOf(target))).flatMap(({ uids }) => uids)
    : [...(await collectForwardUids(targets)), ...extraBots];
  return [...new Set(uids.filter(Boolean))];
}

async function collectForwardUids(channels: Channel[]): Promise<string[]> {
  const uids: string[] = [];
  for (const channel of channels) {
    if (isPersonTarget(channel)) {
      uids.push(stripSpacePrefix(channel.channelID));
      continue;
    }
    await syncCurrentImChannelSubscribers(channel).catch(() => undefined);
    const { humans, unknown } = partitionForwardSubscribers(getCurrentImChannelSubscribers(channel));
    uids.push(...[...humans, ...unknown].map(({ uid }) => uid));
  }
  return uids;
}
