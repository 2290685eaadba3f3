/*
 * Tests the routes around a person over HTTP and sockets: signing in, profile, friendship, paused
 * notifications, favourites and stickers. Each test signs in the sample users it needs, acts as
 * one of them, and checks what the others receive or are refused. Steps within a test build on
 * each other, as with revisions and versions, so their order matters.
 */
import { expect, it } from 'vitest';
import type { JsonObject } from '@/imClient/frames';
import { SAMPLE_PASSWORD } from '../sample/sampleIds';
import { serveSampleData } from '../testing/sampleService';
import { text } from '../testing/testSocket';

const { service, as } = serveSampleData();

it('signs in by user name and by e-mail address, and remembers the device', async () => {
  const common = { password: SAMPLE_PASSWORD, flag: 2, device: { device_id: 'd1', device_name: 'Desk' } };
  // The body is spread last and can replace the common password, which the wrong logins below
  // depend on.
  const login = (path: string, body: JsonObject) =>
    service().call<{ token: string }>(null, 'POST', path, { ...common, ...body });

  const session = await login('user/login', { username: 'ann' });
  // The capital letter shows that the case of an e-mail address does not count.
  expect(await login('user/emaillogin', { email: 'Chen@acme.test' })).toMatchObject({ uid: 'chen', name: '陈晨' });
  expect(await service().call(session, 'GET', '/user/devices/d1')).toMatchObject({ id: 1 });
  await expect(service().call(session, 'GET', 'user/devices/d2')).rejects.toMatchObject({ status: 400 });
  await expect(service().call(null, 'GET', 'space/my')).rejects.toMatchObject({
    code: 'err.shared.auth.token_missing',
  });

  // A wrong password, an unknown name and a bot with an empty password all get the same message,
  // so the answer does not tell which accounts exist.
  for (const wrong of [
    { username: 'ann', password: 'rainy' },
    { username: 'nobody' },
    { username: 'helper', password: '' },
  ]) {
    await expect(login('user/login', wrong)).rejects.toThrow(/400.*用户名或密码错误/);
  }
});

it('shows a changed name to contacts, and the e-mail address to colleagues only', async () => {
  const [ann, bo] = [await as('ann'), await as('bo')];
  const socket = await bo.connect();
  // The spaces around the name are to be trimmed, and the sex sent as text is to come back as a
  // number. The markup characters are there for the avatar check below.
  await ann.put('user/current', { name: ' <b> & ', sex: '1' });

  expect(await bo.get('users/ann')).toMatchObject({ name: '<b> &', sex: 1, email: 'ann@acme.test' });
  // Nora is no colleague of ann's in the sample data, so the field is missing altogether.
  expect(await (await as('nora')).get('users/ann')).not.toHaveProperty('email');
  expect(await socket.commands('channelUpdate')).toMatchObject([{ param: { channel_id: 'ann', channel_type: 1 } }]);
  // The avatar shows the first character of each word, here < and &. Both must arrive escaped, or
  // a name could put markup into the image.
  expect(await (await fetch(`${service().apiUrl}users/ann/avatar`)).text()).toContain('>&#60;&#38;</text>');
});

it('makes and ends a friendship between strangers', async () => {
  const [nora, bo] = [await as('nora'), await as('bo')];
  const [norasSocket, bosSocket] = [await nora.connect(), await bo.connect()];
  // An application needs the vercode that comes with finding a person. Knowing the uid is not
  // enough.
  await expect(nora.post('friend/apply', { to_uid: 'bo', vercode: 'guess' })).rejects.toMatchObject({ status: 400 });

  const { data } = await nora.get<{ data: JsonObject }>('user/search?keyword=bo@acme.test');
  await nora.post('friend/apply', { to_uid: data.uid, vercode: data.vercode, remark: 'We met' });
  const [request] = await bosSocket.commands('friendRequest');
  // Nora holds the right parameters but made the request herself. Only bo, who was asked, can
  // accept it.
  await expect(nora.post('friend/sure', request?.param)).rejects.toMatchObject({ status: 404 });
  await bo.post('friend/sure', request?.param);

  expect(await bosSocket.commands('friendAccept')).toMatchObject([{ param: { to_uid: 'nora' } }]);
  // The same kind of message is sent again after the friendship has ended, and the reason code
  // then changes from 1 to 13.
  expect(await norasSocket.send('bo', 1, text('Thanks'))).toMatchObject({ reasonCode: 1 });
  await nora.put('friend/remark', { uid: 'bo', remark: 'Neighbour' });
  // The keyword matches the remark "Neighbour" without regard to case, as bo's own name does not
  // contain it.
  const friends = await nora.get<JsonObject[]>('friend/sync?keyword=neigh');
  expect(friends).toMatchObject([{ uid: 'bo', follow: 1 }]);

  await bo.delete('friends/nora');
  // A sync from the earlier version must report the ended friendship as a deleted row. If it were
  // just left out, a client that syncs by version would keep the friend.
  expect(await nora.get(`friend/sync?version=${friends[0]?.version}`)).toMatchObject([{ uid: 'bo', is_deleted: 1 }]);
  expect(await norasSocket.send('bo', 1, text('Hello?'))).toMatchObject({ reasonCode: 13 });
});

it('pauses notifications, with a rising revision, in all windows', async () => {
  const ann = await as('ann');
  const socket = await ann.connect();
  const path = 'user/notification-pause';

  const timed = await ann.put<{ paused_until: string }>(path, { duration: '30m' });
  // The difference in milliseconds is divided into minutes. With 0 digits, toBeCloseTo allows less
  // than half a minute either way, enough for the time the call takes.
  expect((Date.parse(timed.paused_until) - Date.now()) / 60_000).toBeCloseTo(30, 0);
  // A pause that ends in the past is refused and uses up no revision, as the numbers 1, 2 and 3
  // below show.
  await expect(ann.put(path, { paused_until: '2001-01-01T00:00:00Z' })).rejects.toMatchObject({ status: 400 });
  await ann.put(path, { mode: 'manual' });
  await ann.delete(path);

  expect((await socket.commands('user.notification_pause.changed')).map(({ param }) => param)).toMatchObject([
    { paused: true, mode: 'timed', revision: 1 },
    { paused: true, mode: 'manual', revision: 2 },
    { paused: false, revision: 3 },
  ]);
});

it('keeps favourites and stickers for their owner, each once and up to the quota', async () => {
  const [ann, bo] = [await as('ann'), await as('bo')];
  const favorite = { type: 1, unique_key: '7', payload: { content: 'Keep' } };
  const { id } = await ann.post('favorites', favorite);
  // The second, equal favourite must not add an entry: the list below holds one.
  await ann.post('favorites', favorite);
  await expect(bo.delete(`favorites/${id}`)).rejects.toMatchObject({ status: 404 });
  expect(await ann.get('favorite/my?page_index=1&page_size=10000')).toMatchObject([favorite]);

  const collect = (name: number) => ann.post('sticker/user/collect', { path: `${name}.gif` });
  // The names 0 to 99 fill the quota of 100, so number 100 is one too many. Promise.all keeps the
  // order of its input, so the first answer belongs to 0.gif.
  const [first] = await Promise.all(Array.from({ length: 100 }, (_, name) => collect(name)));
  await expect(collect(100)).rejects.toMatchObject({ code: 'err.server.sticker.quota_exceeded' });
  // Deleting one sticker frees a place, and the sticker refused before is now taken.
  await ann.delete(`sticker/user/${first?.sticker_id}`);
  expect(await collect(100)).toMatchObject({ format: 'gif' });
  expect(await bo.get('sticker/user')).toEqual({ list: [] });
});
