import { ZERuv } from '@/framework/app/ZERuv';
import {
  fetchCurrentImChannelInfo,
  getPendingCurrentImChannelInfoFetch,
  notifyCurrentImSubscriberChangeListeners,
  setCurrentImChannelSubscribersCache,
  syncCurrentImChannelSubscribers,
} from '@/framework/im/currentImChannels';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { insist } from '@/im/services/insist';
import { getImSubscribeCacheMap } from '@/imClient/cache/subscribers';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { systemClock } from '@/imClient/clock';
import type { Channel, ChannelInfo } from '@/imClient/records';
import { SerialRuns } from '@/imClient/serialRuns';

const catchUps = new SerialRuns();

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

export function resyncMembers(channel: Channel): void {
  catchUp(`member sync ${channel.getChannelKey()}`, () => syncCurrentImChannelSubscribers(channel));
}
