/*
 * Tests the rules around bots over the REST routes: who may read and change one, how settings and
 * group preferences decide what it sends, and how apps are offered and added. Sample users sign in
 * through `as`, and where a change doesn't come from a user, the test makes it through
 * `service()`.
 */
import { expect, it, vi } from 'vitest';
import type { JsonObject } from '@/imClient/frames';
import { maySendCard } from '../domain/botSettings';
import { SAMPLE_SPACES } from '../sample/sampleIds';
import { serveSampleData } from '../testing/sampleService';
import { text } from '../testing/testSocket';

const { service, as } = serveSampleData();

// Each path runs twice with `:uid` filled in: `pilot` belongs to another creator and gives 403,
// while `weather` is an app and gives 404.
it.each([
  ['GET', 'robot/:uid/groups'],
  ['PUT', 'robot/:uid/groups/ops/mention_pref'],
  ['DELETE', 'robot/:uid/groups/ops/mention_pref'],
  ['GET', 'robot/:uid/settings'],
  ['PUT', 'robot/:uid/settings'],
  ['DELETE', 'robot/:uid/settings/bot.display_enabled'],
  ['PUT', 'robot/:uid/description'],
  ['GET', 'agent-cards/:uid'],
  ['GET', 'agent-cards/:uid/report-status'],
  ['GET', 'agent-cards/:uid/files/TOOLS.md'],
])('keeps %s %s for the creator of a bot that is no app', async (method, path) => {
  const { session } = await as('tom');
  const call = (uid: string) => service().call(session, method, path.replace(':uid', uid));
  await expect(call('pilot')).rejects.toMatchObject({ status: 403, code: 'err.server.robot.creator_only' });
  await expect(call('weather')).rejects.toMatchObject({ status: 404, code: 'err.server.robot.not_found' });
});

it('lets nobody but its creator change the picture of a bot', async () => {
  // The post carries no image, so the 403 also shows that the right is checked before the upload.
  await expect((await as('tom')).post('users/pilot/avatar')).rejects.toMatchObject({ status: 403 });
});

it('pages the groups by name, and a group that goes shifts no page', async () => {
  const ivy = await as('ivy');
  const page = (query: string) => ivy.get<{ list: JsonObject[]; next_cursor: string }>(`robot/pilot/groups?${query}`);
  const first = await page('limit=3');
  expect(first.list.map(({ name, allow_no_mention }) => [name, allow_no_mention])).toEqual([
    ['Ops', 1],
    ['Room 01', 1],
    ['Room 02', 0],
  ]);
  // The first group goes after page one was read. A cursor that counted three rows would now skip
  // Room 03; this one names Room 02, so Room 03 still comes next.
  await ivy.delete('groups/ops/members', { members: ['pilot'] });
  expect(await page(`limit=1&cursor=${first.next_cursor}`)).toMatchObject({
    list: [{ name: 'Room 03' }],
    has_more: true,
  });
  // The `+` stands for a blank in a query, and case doesn't matter: `oom 34` lies within `room
  // 34`. The last page has an empty cursor.
  expect(await page('q=OOM+34')).toMatchObject({ list: [{ name: 'Room 34' }], has_more: false, next_cursor: '' });
});

it('changes all settings of a request or none, and the kinds of card follow', async () => {
  const ivy = await as('ivy');
  const kinds = () =>
    (['reasoning', 'display', 'interaction'] as const).filter((kind) => maySendCard(service().service, 'pilot', kind));
  // This valid change comes first in both requests, followed by an item with a refused key or with
  // a number in place of a boolean. If items were applied one by one, display would be off by the
  // time the second one failed.
  const displayOff = { key: 'bot.display_enabled', value: false };
  for (const [item, field] of [
    [{ key: 'bot.card_enabled', value: false }, 'key'],
    [{ key: 'bot.reasoning_enabled', value: 0 }, 'value'],
  ]) {
    await expect(ivy.put('robot/pilot/settings', { items: [displayOff, item] })).rejects.toThrow(`"field":"${field}"`);
  }
  expect(kinds()).toHaveLength(3);

  await ivy.put('robot/pilot/settings', { items: [displayOff] });
  // Interaction goes together with display, though only display was switched off.
  expect(kinds()).toEqual(['reasoning']);
  // Set from the service side, since the route has just refused this key. It overrules the kinds,
  // so reasoning goes too.
  await service().bot('pilot', { card_enabled: false });
  expect(kinds()).toEqual([]);
});

it('answers without an @ only where the creator wants it and the group allows it', async () => {
  const ann = await as('ann');
  const socket = await ann.connect();
  const ask = (words: string, more = {}) => socket.send('everyone', 2, text(`/echo ${words}`, more));
  await ask('not yet');
  await ann.put('robot/helper/groups/everyone/mention_pref', { no_mention: 1 });
  await ask('free');
  // The preference was granted two steps earlier, yet the refusal of the group wins: `forbidden`
  // gets no answer, and only the message that names the bot does.
  await ann.put('groups/everyone/setting', { allow_no_mention: 0 });
  await ask('forbidden');
  await ask('named', { mention: { uids: ['helper'] } });

  // Frames without a `stream_no` are dropped, so plain messages don't count as answers.
  const answers = () => socket.all('message').flatMap((frame) => (frame.stream_no ? [frame.payload?.content] : []));
  // Answers come some time after the questions, so the list is polled. One for `not yet` or
  // `forbidden` would break the equality.
  await vi.waitFor(() => expect(answers()).toEqual(['free', 'named']), { timeout: 10_000 });
  await expect(ann.put('robot/helper/groups/everyone/mention_pref', { no_mention: 1 })).rejects.toMatchObject({
    status: 403,
  });
});

it('offers the app of a space to its members only', async () => {
  const [ann, ivy] = [await as('ann'), await as('ivy')];
  const appsOf = async (user: typeof ann, spaceId: string) =>
    (await user.get<JsonObject[]>(`app_bot/available?space_id=${spaceId}`)).map(({ uid }) => uid);
  expect(await appsOf(ann, SAMPLE_SPACES.acme)).toEqual(['weather', 'translate']);
  await expect(appsOf(ann, SAMPLE_SPACES.workshop)).rejects.toMatchObject({ status: 403 });
  await expect(ann.post('app_bot/apply', { robot_uid: 'rota' })).rejects.toMatchObject({ status: 403 });
  // `pilot` is a bot but no app, hence 404, whereas `rota` is an app of a space that `ann` isn't
  // in.
  await expect(ann.post('app_bot/apply', { robot_uid: 'pilot' })).rejects.toMatchObject({ status: 404 });

  await ivy.post('app_bot/apply', { robot_uid: 'rota' });
  // A second application is no error.
  await ivy.post('app_bot/apply', { robot_uid: 'rota' });
  expect(await ivy.get('users/rota')).toMatchObject({ follow: 1 });
});

it('holds a request for the friendship of an app to the same rule', async () => {
  const ann = await as('ann');
  // The code comes from the profile of the app itself, so the refusal below isn't for want of one.
  const { vercode } = await ann.get<JsonObject>('users/rota');
  await expect(ann.post('friend/apply', { to_uid: 'rota', vercode })).rejects.toMatchObject({ status: 403 });
  // Neither needs a code or anybody's consent: the follow is there right after the request.
  for (const to_uid of ['weather', 'botfather']) {
    await ann.post('friend/apply', { to_uid });
    expect(await ann.get(`users/${to_uid}`)).toMatchObject({ follow: 1 });
  }
});

it('counts the bots that answer as online', async () => {
  const ivy = await as('ivy');
  const records = ['helper', 'pilot', 'weather', 'dormant'].map((uid) => ivy.get<JsonObject>(`channels/${uid}/1`));
  expect((await Promise.all(records)).map(({ online }) => online)).toEqual([1, 1, 1, 0]);
});

it('lets a test change the card of an agent, or take the agent away', async () => {
  const ivy = await as('ivy');
  // A null takes one field out of the card and unnamed fields keep their values, while `false`
  // further down takes away the whole card.
  await service().bot('pilot', { agent_card: { memory_files: null, session_total: 7 } });
  const { data } = await ivy.get<{ data: JsonObject }>('agent-cards/pilot');
  expect(data).toMatchObject({ session_total: 7, runtime_info: { claw_id: 'claw-pilot' } });
  expect(data).not.toHaveProperty('memory_files');
  await service().bot('pilot', { agent_card: false });
  expect(await ivy.get('agent-cards/pilot/report-status')).toMatchObject({ code: 0, data: { reported: false } });
});
