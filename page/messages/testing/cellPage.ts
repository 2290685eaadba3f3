/*
 * Puts up a signed-in app whose requests go to a stubbed `fetch`, and feeds contents and channel
 * information to the cells that a test renders on it. A test starts the page first, since that
 * resets the app.
 */
import { act, cleanup } from '@testing-library/react';
import { onTestFinished, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { notifyCurrentImChannelInfoListeners, setCurrentImChannelInfoCache } from '@/framework/im/currentImChannels';
import { connectApp, resetApp, signInApp } from '@/framework/testing/testApp';
import { DataSourceModule } from '@/im/sources/DataSourceModule';
import type { MessageContent } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';
import { Channel, type ChannelInfo, type OrgData } from '@/imClient/records';

/** The page of "sam", whose service answers what `routes` holds for a path, and 404 for any other. */
export function startCellPage(routes: Record<string, () => Response> = {}) {
  resetApp();
  connectApp('http://service.test/v1/');
  signInApp({ uid: 'sam', token: 'token of sam' });
  const { commonDataSource, channelDataSource } = new DataSourceModule();
  Object.assign(ZERuv.dataSource, { commonDataSource, channelDataSource });
  const fetch = vi.fn(
    async (url: string, _init?: RequestInit) =>
      routes[new URL(url).pathname]?.() ?? new Response(null, { status: 404 }),
  );
  vi.stubGlobal('fetch', fetch);
  // The components are unmounted before the state that they read is reset.
  onTestFinished(() => {
    cleanup();
    resetApp();
  });
  return { fetch };
}

export function decoded<Content extends MessageContent>(content: Content, payload: JsonObject): Content {
  // A `type` in the payload wins over the content's own, as it is spread later.
  content.decodePayload({ type: content.contentType, ...payload });
  return content;
}

/** A person's information arrives in the cache. */
export function learnPerson(uid: string, title: string, orgData: OrgData = {}): void {
  learnChannel({ channel: new Channel(uid, 1), title, orgData });
}

export function learnChannel(info: ChannelInfo): void {
  // The cache is filled before the listeners hear of it, and `act` lets React finish the updates
  // that follow.
  act(() => {
    setCurrentImChannelInfoCache(info);
    notifyCurrentImChannelInfoListeners(info);
  });
}
