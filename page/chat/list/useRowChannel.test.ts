import { act, cleanup, renderHook } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { bus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import { group, infoOf, startFakeSession, thread } from '../testing/fakeSession';
import { useRowChannel } from './useRowChannel';

afterEach(() => {
  cleanup();
  resetApp();
  vi.useRealTimers();
});

test('a row that has got no name in an outage asks again once the service answers', async () => {
  const { im, fetches, settle } = startFakeSession();
  const [menu, crew] = [thread('crew____menu'), group('crew')];
  const { result } = renderHook(() => useRowChannel(menu));
  const answer = (title: string) =>
    act(async () => {
      for (const { channelID, answer } of fetches.splice(0))
        await answer(channelID === 'crew' ? infoOf(crew, { title: 'Crew' }) : infoOf(menu, { title }));
    });
  const refresh = () =>
    act(() => {
      bus.emit('conversation-list-refreshed');
      return settle();
    });

  // What the cache holds of a thread that could not be fetched.
  await answer(menu.channelID);
  await refresh();
  await answer('Menu');
  expect(result.current.name).toBe('Menu');
  await refresh();
  expect(fetches).toEqual([]);

  // What has a name may have got another one meanwhile. Of many rows, one after another gets its answer.
  im.channelManager.noteOutage();
  await refresh();
  const asked = fetches.map(({ channelID }) => channelID);
  await answer('Lunch');
  asked.push(...fetches.map(({ channelID }) => channelID));
  await answer('Lunch');
  expect([asked, fetches, result.current.name]).toEqual([['crew____menu', 'crew'], [], 'Lunch']);

  // What belongs to another space by now isn't asked for any more.
  im.channelManager.noteOutage();
  await refresh();
  ZERuv.shared.currentSpaceId = 'other';
  await answer('Lunch');
  expect(fetches).toEqual([]);

  // A row that scrolls into view takes a recent refusal for an answer.
  im.channelManager.noteOutage();
  renderHook(() => useRowChannel(menu));
  expect(fetches.map(({ insists }) => insists)).toEqual([undefined, undefined]);
});
