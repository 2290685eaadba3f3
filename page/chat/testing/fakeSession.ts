import { vi } from 'vitest';
import { replaceImRuntime } from '@/framework/im/currentImRuntime';
import { connectApp, signInApp } from '@/framework/testing/testApp';
import type { SyncedConversations } from '@/imClient/config';
import { Channel, type ChannelInfo, ImConversation } from '@/imClient/records';
import { createFakeIm } from '@/imClient/testing/fakeIm';

export const group = (id: string) => new Channel(id, 2);
export const person = (id: string) => new Channel(id, 1);
export const thread = (id: string) => new Channel(id, 5);

export function infoOf(channel: Channel, fields: Partial<ChannelInfo> = {}): ChannelInfo {
  return { channel, title: channel.channelID, orgData: {}, ...fields };
}

interface Asked<Answer> {
  answer(value: Answer): Promise<unknown>;
  fail(): Promise<unknown>;
}

/** Ann in the space "A", on fake timers. The test plays the IM server and answers each sync and fetch itself. */
export function startFakeSession(rest: Record<string, unknown> = {}) {
  vi.useFakeTimers();
  const fake = createFakeIm('ann');
  replaceImRuntime(fake.im);
  connectApp('http://service.test/v1/');
  signInApp({ uid: 'ann', token: 'token of ann', spaceId: 'A' });
  vi.stubGlobal('fetch', async (url: string) => Response.json(rest[new URL(url).pathname] ?? []));

  const settle = () => vi.advanceTimersByTimeAsync(0);
  function ask<Answer>(note: (asked: Asked<Answer>) => void): Promise<Answer> {
    return new Promise((resolve, reject) =>
      note({
        answer: (value) => Promise.resolve(resolve(value)).then(settle),
        fail: () => Promise.resolve(reject(new Error('service down'))).then(settle),
      }),
    );
  }

  const syncs: Asked<SyncedConversations>[] = [];
  const fetches: (Asked<ChannelInfo> & { channelID: string; insists?: boolean })[] = [];
  const { provider } = fake.im.config;
  provider.syncConversationsCallback = () => ask((asked) => syncs.push(asked));
  provider.channelInfoCallback = ({ channelID }, insists) =>
    ask<ChannelInfo>((asked) => fetches.push({ ...asked, channelID, insists }));

  function conversation(channel: Channel, fields: Partial<ImConversation> = {}): ImConversation {
    return Object.assign(new ImConversation(fake.im, channel), { extra: { spaceId: 'A' } }, fields);
  }

  return { ...fake, syncs, fetches, conversation, settle };
}
