// @vitest-environment node
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { serveSampleData } from '@service/testing/sampleService';
import { SHELL_DOCUMENT_URL } from '@shared/shellDocument';
import { expect, it, vi } from 'vitest';
import { textOf, UploadContent } from '@/imClient/contents';
import { Channel, type CommandMessage } from '@/imClient/records';
import { startTestClient } from '../testing/testClient';
import { storedFileURL } from './fileAddresses';

/**
 * Runs the source of user-level REST operations against a sample service, checking both what it
 * returns and what the service was asked. Every test but the last starts a client for a sample
 * user and calls the source through it. Recorded requests, injected faults and replaced fetch
 * functions show what a return value can't. The last table needs no client, because it checks the
 * address function directly.
 */
const { service } = serveSampleData();
const { acme, blueLab } = SAMPLE_SPACES;
/**
 * Sorted, so that a test compares who is in a list and not in which order. `map` makes a new
 * array, so the caller's list keeps its order; the first test still reads its last entry by
 * position.
 */
const uidsOf = (people: { uid: string }[]) => people.map(({ uid }) => uid).sort();
/**
 * An unescaped ampersand would end the filename parameter of the upload query. The extension is in
 * capitals, while the sticker's format is expected in small letters.
 */
const picture = () => new File([Buffer.from('89504e470d0a1a0a', 'hex')], 'a&b.PNG');

it("lists a space's other members as contacts, outside a space the friends, and drops a late list", async () => {
  const ann = await startTestClient(service(), 'ann', { spaceId: acme });
  const members = await ann.commonDataSource.contactsSync('');
  expect(uidsOf(members)).toEqual(['bo', 'chen', 'helper', 'liming']);
  expect(uidsOf(members.filter(({ robot }) => robot))).toEqual(['helper']);

  // Not awaited here: contactsSync notes the current space and sends its request, and then the
  // switch comes before the reply. The members of the old space must not turn up as contacts
  // outside it, so the list is empty.
  const late = ann.commonDataSource.contactsSync('');
  ann.switchSpace('');
  expect(await late).toEqual([]);
  const friends = await ann.commonDataSource.contactsSync('');
  expect(uidsOf(friends)).toEqual(['bo', 'chen', 'helper']);

  // Works only outside a space, as a space's list ignores the version. `friends` stays as it was,
  // so both calls start from the same version and report bo's latest state.
  const changes = () => ann.commonDataSource.contactsSync(friends.at(-1)?.version ?? '');
  await ann.commonDataSource.blacklistAdd('bo');
  expect(await changes()).toMatchObject([{ uid: 'bo', status: 2 }]);
  await ann.commonDataSource.blacklistRemove('bo');
  expect(await changes()).toMatchObject([{ uid: 'bo', status: 1 }]);
});

// The robot helper is offered to ann, who has it as a friend, but not to bo in the same space.
// BERG finds bo because keyword and names are compared in small letters. In the last row no space
// is current, so the service itself applies the keyword.
it.each([
  ['ann', acme, '', ['bo', 'chen', 'helper', 'liming']],
  ['bo', acme, '', ['ann', 'chen', 'liming']],
  ['ann', acme, 'BERG', ['bo']],
  ['ann', blueLab, '', ['chen']],
  ['ann', '', 'help', ['helper']],
])('offers %s in the space "%s" for "%s" the people %o', async (uid, spaceId, keyword, expected) => {
  const { commonDataSource } = await startTestClient(service(), uid, { spaceId });
  const found = await commonDataSource.searchFriends(keyword);
  expect(found.map(({ channel }) => channel.channelID).sort()).toEqual(expected);
});

it('finds a user, makes friends with them and parts again', async () => {
  const [bo, liming] = await Promise.all([startTestClient(service(), 'bo'), startTestClient(service(), 'liming')]);
  // Listens before the application is sent, so the command can't pass unheard. Other commands
  // leave the promise pending.
  const asked = new Promise<CommandMessage>((resolve) =>
    liming.im.chatManager.addCommandListener((command) => command.content.cmd === 'friendRequest' && resolve(command)),
  );
  const friendsOfBo = async () => (await bo.commonDataSource.searchFriends()).map(({ title }) => title);

  // Each step feeds the next: the search gives the uid and the vercode for the application, and
  // the command that follows carries the token for the acceptance.
  const { data } = await bo.commonDataSource.searchUser('liming@acme.test');
  await bo.commonDataSource.friendApply({ uid: data?.uid ?? '', vercode: data?.vercode ?? '', remark: 'Hello' });
  await liming.commonDataSource.friendSure(textOf((await asked).content.param.token));
  expect(await friendsOfBo()).toContain('李明');
  await bo.commonDataSource.deleteFriend('liming');
  expect(await friendsOfBo()).not.toContain('李明');
  expect((await bo.commonDataSource.qrcodeMy()).data).toBeTruthy();
});

it('does not let a uid steer a request to another resource', async () => {
  const send = vi.fn(fetch);
  const { commonDataSource } = await startTestClient(service(), 'ann', { fetch: send });
  // deleteFriend is async, so a refused uid arrives as a rejection and not as a synchronous throw.
  await expect(commonDataSource.deleteFriend('..')).rejects.toThrow();
  await commonDataSource.deleteFriend('../groups/design/disband').catch(() => {});
  // A single address: ".." was refused before any fetch, and the slashes of the second uid went
  // out as %2F, which keeps it one segment below friends/.
  expect(send.mock.calls.map(([url]) => url)).toEqual([`${service().apiUrl}friends/..%2Fgroups%2Fdesign%2Fdisband`]);
});

it('keeps the text or the picture of a favourite', async () => {
  const ann = await startTestClient(service(), 'ann');
  // Must come before the messages are fetched, so that types 2 and 8 are decoded as upload
  // contents.
  for (const type of [2, 8]) ann.im.registerMessageContent(type, () => new UploadContent());
  await ann.syncConversations();
  const payloads = [
    { type: 1, content: 'Keep this' },
    { type: 2, url: 'file/preview/a.png' },
    { type: 8, url: 'file/preview/a.pdf' },
  ];
  // Sent one after another, because the expected favourites below follow this order. The page of 3
  // then holds just these messages.
  for (const payload of payloads) await service().message({ from: 'bo', channel_id: 'ann', channel_type: 1, payload });
  for (const message of await ann.conversationProvider.syncGetMessages(new Channel('bo', 1), { limit: 3 })) {
    await ann.commonDataSource.favorities(message);
  }
  // The author's name isn't in the payloads; it comes from the client's channel info. Only a
  // picture gives its url as content, so the file of type 8 is kept with an empty one.
  expect((await service().requests('favorites')).map(({ body }) => body)).toMatchObject([
    { type: 1, author_name: 'Bo Berg', payload: { content: 'Keep this' } },
    { type: 2, payload: { content: 'file/preview/a.png' } },
    { type: 8, payload: { content: '' } },
  ]);
  const [newest] = await ann.commonDataSource.getFavoritesAll();
  await ann.commonDataSource.favoritiesDelete(String(newest?.id));
  expect(await ann.commonDataSource.getFavoritesAll()).toHaveLength(2);
});

it('uploads a sticker that can be loaded from its address, and tells a failed list from an empty one', async () => {
  const { commonDataSource: source } = await startTestClient(service(), 'ann');
  const sticker = await source.uploadSticker(picture());
  expect(sticker.format).toBe('png');
  expect((await fetch(source.getImageURL(sticker.path))).headers.get('content-type')).toBe('image/png');

  // Collected and removed again, so that the list below holds only what addSticker adds. Matching
  // against an array checks its length too.
  await source.deleteSticker((await source.collectSticker({ path: sticker.path })).sticker_id);
  await source.addSticker(sticker);
  expect((await source.userStickers()).list).toMatchObject([sticker]);
  await service().fault({ path: 'sticker/user', status: 500 });
  await expect(source.userStickers()).rejects.toMatchObject({ status: 500 });
});

it('tells a foreign upload host nothing of the login', async () => {
  const { commonDataSource } = await startTestClient(service(), 'ann', { spaceId: acme });
  const foreignHost = vi.fn(async (_url: string, _init: RequestInit) => Response.json({}));
  // Kept before the stub is installed; inside the stub the name `fetch` would lead back to the
  // stub itself.
  const realFetch = fetch;
  await service().fault({ path: 'file/upload', body: { url: 'https://store.test/up' } });
  vi.stubGlobal('fetch', (url: string, init: RequestInit) =>
    (url.includes('store.test') ? foreignHost : realFetch)(url, init),
  );

  // The foreign host answers with an empty object, so the upload is sent but ends in this error.
  await expect(commonDataSource.uploadSticker(picture())).rejects.toThrow('sticker upload returned no path');
  // One call, and its list of headers is empty.
  expect(foreignHost.mock.calls.map(([, init]) => [...new Headers(init.headers)])).toEqual([[]]);
});

// An empty path and a full address stay as they are, and other paths are put behind the API
// address. A file/preview path loses "preview" and goes to the root of the page's host, or of the
// API's host on the shell document. If the API address is relative there, it serves as the prefix.
it.each([
  ['', '/api/v1/', 'https://chat.test/', ''],
  ['https://cdn.test/a.png', '/api/v1/', 'https://chat.test/', 'https://cdn.test/a.png'],
  ['users/bo/avatar', '/api/v1/', 'https://chat.test/', '/api/v1/users/bo/avatar'],
  ['file/preview/a.png', '/api/v1/', 'https://chat.test/x', 'https://chat.test/file/a.png'],
  ['file/preview/a.png', 'https://api.test/v1/', SHELL_DOCUMENT_URL, 'https://api.test/file/a.png'],
  ['file/preview/a.png', '/api/v1/', SHELL_DOCUMENT_URL, '/api/v1/file/a.png'],
])('loads "%s" of the service %s on the page %s from "%s"', (path, apiURL, page, address) => {
  expect(storedFileURL(path, apiURL, page)).toBe(address);
});
