import { ZERuv } from '@/framework/app/ZERuv';
import {
  fetchCurrentImChannelInfo,
  getCurrentImChannelInfo,
  getCurrentImChannelSubscribersCacheRaw,
  getPendingCurrentImChannelInfoFetch,
  notifyCurrentImSubscriberChangeListeners,
  setCurrentImChannelSubscribersCache,
  syncCurrentImChannelSubscribers,
} from '@/framework/im/currentImChannels';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { insist } from '@/im/services/insist';
import { wait } from '@/im/services/wait';
import { getImSubscribeCacheMap } from '@/imClient/cache/subscribers';
import { CHANNEL_TYPE_PERSON, owningGroupOf } from '@/imClient/channelIds';
import { systemClock } from '@/imClient/clock';
import type { Channel, ChannelInfo } from '@/imClient/records';
import { SerialRuns } from '@/imClient/serialRuns';

const LARGE_GROUP = 100;
const REST_MS = 2000;
const REST_UNSEEN_MS = 40_000;

const catchUps = new SerialRuns();
/** Of the large groups, those whose members are about to be asked for. */
const resting = new Set<string>();

/** Nobody waits for it, and after a failure all stays as it is until the next occasion. */
export function inBackground(name: string, work: Promise<unknown>): void {
  work.catch((error) => console.warn(`[base] ${name} failed`, error));
}

/** The service tells of a change only once, so whatever that makes the client ask for is asked for until it is there. */
export function insistWhileSignedIn<Answer>(ask: () => Promise<Answer>): Promise<Answer | undefined> {
  const { sessionRevision } = ZERuv.loginInfo;
  return insist(systemClock, async () => (ZERuv.loginInfo.sessionRevision === sessionRevision ? ask() : undefined));
}

export function catchUp(name: string, ask: () => Promise<unknown>): void {
  const run = async () => void (await insistWhileSignedIn(ask));
  inBackground(name, catchUps.run(`${ZERuv.loginInfo.sessionRevision} ${name}`, run));
}

/** A fetch that is under way may have read its answer before the change, so it is awaited. */
export function refetchChannelInfo(channel: Channel): void {
  catchUp(`channel information fetch ${channel.getChannelKey()}`, async () => {
    const pending = getPendingCurrentImChannelInfoFetch(channel);
    if (pending) await pending;
    const info = await fetchCurrentImChannelInfo(channel, true);
    if (info?.channel.channelType === CHANNEL_TYPE_PERSON) renameMember(info);
  });
}

/** Of a renamed person, the service announces only the person's own record. Groups have been read with the old name. */
function renameMember({ channel: { channelID }, title: name }: ChannelInfo): void {
  for (const members of getImSubscribeCacheMap(currentImRuntime()).values()) {
    const member = members.find(({ uid }) => uid === channelID);
    if (!member?.channel || member.name === name) continue;
    const renamed = { ...member, name, orgData: { ...member.orgData, name } };
    setCurrentImChannelSubscribersCache(
      member.channel,
      members.map((each) => (each === member ? renamed : each)),
    );
    notifyCurrentImSubscriberChangeListeners(member.channel);
  }
}

/** The pages of all members hear of each change at the same moment, and each asks for the whole list. */
export async function resyncMembers(group: Channel): Promise<void> {
  const { sessionRevision } = ZERuv.loginInfo;
  const key = group.getChannelKey();
  if (isLarge(group)) {
    const restKey = `${sessionRevision} ${key}`;
    if (resting.has(restKey)) return;
    resting.add(restKey);
    await rest(group);
    resting.delete(restKey);
    if (ZERuv.loginInfo.sessionRevision !== sessionRevision) return;
  }
  catchUp(`member sync ${key}`, () => syncCurrentImChannelSubscribers(group));
}

function isLarge(group: Channel): boolean {
  const count = Number(getCurrentImChannelInfo(group)?.orgData.member_count) || 0;
  return Math.max(count, getCurrentImChannelSubscribersCacheRaw(group)?.length ?? 0) > LARGE_GROUP;
}

/** Ends as soon as the group or one of its threads is opened. */
async function rest(group: Channel): Promise<void> {
  const isOpen = () => {
    const { openChannel } = ZERuv.shared;
    return openChannel !== undefined && group.isEqual(owningGroupOf(openChannel));
  };
  const opening = new AbortController();
  const stop = isOpen() ? undefined : ZERuv.shared.addListener(() => isOpen() && opening.abort());
  const pause = stop ? REST_UNSEEN_MS : REST_MS;
  await wait(systemClock, systemClock.spread?.(pause) ?? pause, opening.signal).catch(() => {});
  stop?.();
}
