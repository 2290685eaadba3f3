// @vitest-environment node
import { admitToSpace } from '@service/domain/spaceChanges';
import { getSpace } from '@service/domain/spaces';
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { serveSampleData } from '@service/testing/sampleService';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { signInAgainst } from '@/framework/testing/serviceApp';
import { resetApp } from '@/framework/testing/testApp';
import { isImConnected } from '@/imClient/connectStatusListener';
import { Channel } from '@/imClient/records';
import { ConversationWrap } from '../model/conversationWrap';
import { startTestClient } from '../testing/testClient';
import { DataSourceModule } from './DataSourceModule';

const { service, as } = serveSampleData();
const { acme, blueLab } = SAMPLE_SPACES;
const design = new Channel('design', 2);
/**
 * Each call starts a client of its own in the acme space, so the maps and caches of one test don't
 * reach the next.
 */
const signIn = (uid = 'ann') => startTestClient(service(), uid, { spaceId: acme });

afterEach(() => resetApp());

it('gives the page all it needs to connect and to do its work after a login', async () => {
  await signInAgainst(service(), 'ann', acme);
  ZERuv.shared.registerModule(new DataSourceModule());
  ZERuv.shared.startup({ loadLoginInfo: false });

  // The connection, the contacts and the prohibited words arrive independently, so the three are
  // polled together. The length of 1 also shows that the words were asked for no more than once.
  await vi.waitFor(async () => {
    expect(isImConnected(currentImRuntime())).toBe(true);
    expect(ZERuv.dataSource.contactsList.map(({ uid }) => uid)).toContain('liming');
    expect(await service().requests('message/prohibit_words/sync')).toHaveLength(1);
  }, 10_000);
  // The module's `init` has put this callback on the page's client. Its sync fills the space map,
  // whose keys join the channel's id and type, as in `design_2`.
  await currentImRuntime().config.provider.syncConversationsCallback?.();
  expect(ZERuv.shared.channelSpaceMap.get('design_2')).toBe(acme);
  expect(ZERuv.shared.avatarChannel(design)).toContain(`${service().apiUrl}groups/design/avatar?v=`);
});

describe('the conversation sync', () => {
  it('brings the list, primes the caches and carries the space data', async () => {
    const ann = await signIn();
    const list = await ann.syncConversations();
    expect(list.find(({ channel }) => channel.isEqual(design))).toMatchObject({
      unread: 30,
      lastMessage: { messageSeq: 130 },
      channelInfo: { title: 'Design' },
    });
    // The people and groups that come with the list go into the channel cache, so Bo's title is
    // known without a request for his channel.
    expect(ann.im.channelManager.getChannelInfo(new Channel('bo', 1))?.title).toBe('Bo Berg');
    // The memberships and the unread counts by space are properties of the returned array itself,
    // next to its conversations.
    expect(list.spaceMemberships).toContainEqual(expect.objectContaining({ channel_id: 'design', space_id: acme }));
    expect(list.spaceUnreads?.[acme]).toBe(30);
  });

  it('tells a guest through which space they see a group, also while its chat is hidden', async () => {
    const nora = await as('nora');
    const { invite_code } = await (await as('ann')).get('groups/design/qrcode');
    const home = String((await nora.post('space/create', { name: 'Studio' })).space_id);
    await nora.post('space/join', { invite_code });
    // Without this conversation the group is absent from the list, so the entry in the map can't
    // have come from a listed chat.
    await nora.delete('conversations/design/2');
    const guest = await startTestClient(service(), 'nora', { spaceId: home });
    expect((await guest.syncConversations()).map(({ channel }) => channel.channelID)).not.toContain('design');
    expect(guest.channelMySourceSpaceMap.get('design_2')).toBe(home);

    // Nora is now a member of the group's own space and no longer a guest. The next sync has to
    // overwrite her entry, as leaving it alone would keep pointing to `home`.
    admitToSpace(service().service, getSpace(service().service, acme), 'nora');
    await guest.syncConversations();
    expect(guest.channelMySourceSpaceMap.get('design_2')).toBe('');
  });

  it('lets a late answer for the space before change nothing', async () => {
    const ann = await signIn();
    // The expectation is attached before the switch, so the rejection already has a handler when
    // it comes.
    const late = expect(ann.syncConversations()).rejects.toThrow('Conversation sync superseded');
    ann.switchSpace(blueLab);
    await late;
    // The late answer is dropped before anything is written: neither the space map nor the channel
    // cache has taken from it.
    expect(ann.channelSpaceMap.size).toBe(0);
    expect(ann.im.channelManager.getChannelInfo(design)).toBeUndefined();

    // The next sync asks for the new space. Chen's direct chat shows there as well, while the
    // design group belongs to acme and stays out.
    const ids = (await ann.syncConversations()).map(({ channel }) => channel.channelID);
    expect(ids).toContain('chen');
    expect(ids).not.toContain('design');
  });

  it('is superseded by a later call, and by a caller that withdraws', async () => {
    const sync = (await signIn()).im.config.provider.syncConversationsCallback;
    // Both calls start before either is answered. The second supersedes the first, which rejects
    // instead of returning an outdated list.
    const outcomes = await Promise.allSettled([sync?.(), sync?.()]);
    expect(outcomes.map(({ status }) => status)).toEqual(['rejected', 'fulfilled']);
    // A caller whose `canCommit` answers false gets the same rejection, though no other call
    // competes with it.
    await expect(sync?.({ canCommit: () => false })).rejects.toThrow('Conversation sync superseded');
  });

  it('tells an empty answer from a broken one', async () => {
    const ann = await signIn();
    // Each body is served once, in this order. The first two count as an empty list, and an empty
    // `space_unreads` leaves the property off the result. The third has no `conversations` at all
    // and so is an error, not an empty list.
    for (const body of ['', { conversations: [], space_unreads: [] }, { users: [] }]) {
      await service().fault({ path: 'conversation/sync', body, times: 1 });
    }
    expect(await ann.syncConversations()).toEqual([]);
    expect(await ann.syncConversations()).not.toHaveProperty('spaceUnreads');
    await expect(ann.syncConversations()).rejects.toThrow();
  });
});

it('counts a live direct message only in the space where it was sent', async () => {
  const ann = await signIn();
  const conversation = (await ann.syncConversations()).find(({ channel }) => channel.channelID === 'chen');
  // The message for the other space goes first. Once the digest shows the second one, the first
  // has had its turn too, and an unread count of 1 means that it was left out.
  for (const space_id of [blueLab, acme]) {
    const payload = { type: 1, content: space_id, space_id };
    await service().message({ from: 'chen', channel_id: 'ann', channel_type: 1, payload });
  }
  await vi.waitFor(() => expect(conversation?.lastMessage?.content.conversationDigest).toBe(acme), 10_000);
  expect(conversation && new ConversationWrap(conversation, ann).unread).toBe(1);
});

it("lists a group's owner first, gives a thread its group's members and marks known robots", async () => {
  const ann = await signIn();
  const { channelManager } = ann.im;
  const everyone = new Channel('everyone', 2);
  // The helper is cached without a robot mark, so the mark expected at the end has to come from
  // the sync of the members.
  const helper = { channel: new Channel('helper', 1), title: 'Helper', orgData: {} };
  channelManager.setChannelInfoForCache(helper);
  await ann.channelDataSource.managerAdd(everyone, ['liming']);
  await ann.channelDataSource.channelTransferOwner(everyone, 'chen');

  const thread = new Channel((await ann.channelDataSource.threadCreate('everyone', 'Lunch')).channel_id, 5);
  await channelManager.syncSubscribers(thread);
  // Chen is the owner (1), Liming a manager (2), and three plain members (0) follow. Sorting by
  // the bare numbers would put the zeros first. The thread has no members of its own here: the
  // list is that of `everyone`.
  expect(channelManager.getSubscribers(thread)?.map(({ role }) => role)).toEqual([1, 2, 0, 0, 0]);
  expect(channelManager.getChannelInfo(helper.channel)?.orgData.robot).toBe(1);
});

it('carries drafts and reminders to another window, and finishes a reminder for good', async () => {
  const ann = await signIn();
  const other = await startTestClient(service(), 'ann', { windowOf: ann, spaceId: acme });
  await other.syncConversations();
  // The object is looked up once and checked after each sync, so the syncs have to update the held
  // conversation in place.
  const conversation = other.im.conversationManager.findConversation(design);
  const position = { channel: design, browseTo: 9, keepMessageSeq: 7, keepOffsetY: 12, draft: 'Half a thought' };
  await ann.channelDataSource.conversationExtraUpdate(position);
  // The other window learns of the draft and the reading position by asking for them.
  await other.im.conversationManager.syncExtra();
  expect(conversation?.remoteExtra).toMatchObject(position);

  const payload = { type: 1, content: '@Ann Lee', mention: { uids: ['ann'] } };
  await service().message({ from: 'bo', channel_id: 'design', channel_type: 2, payload });
  await other.im.reminderManager.sync();
  const open = conversation?.reminders.filter(({ done }) => !done) ?? [];
  // The sample's last message in this group has the number 130, so the mention is 131.
  expect(open).toMatchObject([{ messageSeq: 131 }]);
  const [asked] = await service().requests('message/reminder/sync');
  // The request names groups and threads but no people, so the direct chat with Bo is not in it.
  expect(asked?.body).toMatchObject({ channel_ids: expect.arrayContaining(['design', 'launch____press-kit']) });
  expect(asked?.body).toMatchObject({ channel_ids: expect.not.arrayContaining(['bo']) });

  // Done in one window, the reminder reaches the first through its own sync. It stays in the list
  // there, marked as done, rather than vanishing.
  await other.im.reminderManager.done(open.map(({ reminderID }) => reminderID));
  await ann.im.reminderManager.sync();
  expect(ann.im.reminderManager.remindersOf(design).at(-1)).toMatchObject({ messageSeq: 131, done: true });
});
