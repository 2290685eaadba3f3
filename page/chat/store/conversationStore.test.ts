// @vitest-environment node
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import { forgetHistory } from '@/im/conversation/clearChannelMessages';
import { pageScope } from '@/im/model/imScope';
import { ProhibitwordsService } from '@/im/services/prohibitwordsService';
import { notifyImChannelInfoListeners, setImChannelInfoCache } from '@/imClient/cache/channelInfo';
import { spaceMapKeyOf } from '@/imClient/channelIds';
import { PlainTextContent } from '@/imClient/contents';
import { ConversationAction, type ImConversation, Message, setConversationUnread } from '@/imClient/records';
import { group, infoOf, person, startFakeSession, thread } from '../testing/fakeSession';
import { type CurrentImConversationStore, getCurrentImConversationStore } from './conversationStore';
import { syncCurrentImConversations } from './conversationSync';
import { createCurrentEmptyImConversation } from './currentImConversations';
import { createOwnedChannelInfoFetcher } from './ownedChannelInfoFetcher';
import { applyImSpaceContext } from './spaceContext';
import { spaceUnreadStore } from './spaceUnreadStore';

let session: ReturnType<typeof startFakeSession>;
let store: CurrentImConversationStore;

// Stores are kept per IM runtime in a WeakMap, so the session has to exist before the store is
// looked up. The one pin that the service reports is the thread g1____t, which is why it leads the
// lists below whatever its timestamp.
beforeEach(() => {
  session = startFakeSession({ '/v1/user/pinned': [{ channel_id: 'g1____t', channel_type: 5 }] });
  store = getCurrentImConversationStore();
});

afterEach(() => {
  // Tests retain the store without releasing it. Disposing drops the holders, aborts a running
  // sync or a pending retry, and takes the listeners off before the app is reset.
  store.dispose();
  spaceUnreadStore.reset();
  resetApp();
  vi.useRealTimers();
});

const listed = () => store.getSnapshot().conversations.map(({ channel }) => channel.channelID);
const space = (space_id: string) => ({ space_id, name: space_id, member_count: 1, max_users: 0, role: 0 });
/**
 * The space stands in the payload, not in the channel: the same chat with Bo can get messages of
 * several spaces, and the tests below tell them apart by it.
 */
const fromBo = (message_seq: number, space_id: string) => ({
  ...{ channel_id: 'bo', channel_type: 1, message_seq },
  payload: { type: 1, content: 'hi', space_id },
});

/**
 * The line is up before the store is retained, so #start notes it and asks for one sync. The other
 * way round, the connection would call #startOver and add a second sync, which would shift the
 * indexes that the tests use.
 */
async function startWith(...conversations: ImConversation[]) {
  const socket = session.connect();
  store.retain();
  await session.syncs[0]?.answer(conversations);
  return socket;
}

describe('syncing', () => {
  test('one sync serves all holders and gives the space’s list, pinned ones first', async () => {
    const { conversation, syncs, connect, im } = session;
    connect();
    store.retain();
    // The first sync is still running, so ensureSnapshot joins it through reusePending instead of
    // asking for its own.
    const ensured = store.ensureSnapshot();
    const synced = [
      conversation(group('g1'), { timestamp: 5 }),
      conversation(group('elsewhere'), { timestamp: 9, extra: { spaceId: 'B' } }),
      conversation(group('guest'), { timestamp: 7, extra: { spaceId: 'B', mySourceSpaceId: 'A' } }),
      conversation(thread('g1____t'), { timestamp: 1 }),
    ];
    await syncs[0]?.answer(Object.assign(synced, { spaceUnreads: { B: 3 } }));
    await ensured;
    // By now the list is ready and the context unchanged, so this returns at once. A sync asked
    // for here would break the count of one below.
    await store.ensureSnapshot();

    expect(syncs).toHaveLength(1);
    // The pinned thread weighs 1 + 1e12 and so beats 7 and 5. "elsewhere" belongs to B and is
    // dropped, while "guest" also belongs to B but stays because the user's source space is A.
    expect(listed()).toEqual(['g1____t', 'guest', 'g1']);
    expect(im.conversationManager.conversations).toHaveLength(3);
    expect(spaceUnreadStore.getSnapshot().totalBySpace).toEqual({ B: 3 });
    // Between two changes the snapshot has to be the same object, or a reader that compares by
    // identity would see a change on each read.
    expect(store.getSnapshot()).toBe(store.getSnapshot());
  });

  test('a list of pins that fails takes no thread off the top', async () => {
    const { conversation, syncs } = session;
    const answer = () => [conversation(group('g1'), { timestamp: 5 }), conversation(thread('g1____t'), { extra: {} })];
    await startWith(...answer());
    // The pins are now answered with a 400. The thread can stay on top only if the pins known from
    // the first sync outlive the failed request.
    vi.stubGlobal('fetch', async () => Response.json({}, { status: 400 }));
    store.refreshInBackground(true);
    await syncs[1]?.answer(answer());
    expect(listed()).toEqual(['g1____t', 'g1']);
  });

  test('a busy account gets its list with the first answer, and what came meanwhile counts once', async () => {
    const { conversation, syncs, connect, im } = session;
    const socket = connect();
    store.retain();
    socket.deliver(fromBo(31, 'A'));
    // Taken while 31 is the newest message, so that the answer below can carry exactly what the
    // service knew before 32 and 33 arrived.
    const lastMessage = store.conversations[0]?.lastMessage;
    for (const seq of [32, 33]) socket.deliver(fromBo(seq, 'A'));
    const online = infoOf(person('bo'), { online: true });
    notifyImChannelInfoListeners(im, online);
    // This record comes later than the online notice but lacks its online state, which the row
    // must keep all the same.
    setImChannelInfoCache(im, infoOf(person('bo')));
    await syncs[0]?.answer([conversation(person('bo'), { unread: 31, lastMessage }), conversation(group('g1'))]);

    const [bo] = store.conversations;
    expect([syncs.length, store.freshness, listed()]).toEqual([1, 'ready', ['bo', 'g1']]);
    // The service counts 31 unread up to message 31, and 32 and 33 came afterwards: 31 + 2 = 33.
    // Counting the live message 31 again would give 34.
    expect([bo?.unread, bo?.lastMessage?.messageSeq, bo?.channelInfo]).toEqual([33, 33, online]);
  });

  test('somebody who comes online during a sync doesn’t bring back their old name and settings', async () => {
    const { conversation, syncs, im } = session;
    const known = infoOf(person('bo'), { title: 'Bo', mute: true, online: false });
    setImChannelInfoCache(im, known);
    await startWith(conversation(person('bo')));
    const refreshed = store.refresh({ reload: true });
    // Object.assign changes `known` itself, so the notice carries the old title and mute setting
    // along with the new online state. Of these, just the online state may win over the newer
    // record written next.
    notifyImChannelInfoListeners(im, Object.assign(known, { online: true }));
    setImChannelInfoCache(im, infoOf(person('bo'), { title: 'Bo Berg', mute: false, online: false }));
    await syncs.at(-1)?.answer([conversation(person('bo'))]);
    await refreshed;
    expect(store.conversations[0]?.channelInfo).toMatchObject({ title: 'Bo Berg', mute: false, online: true });
  });

  test('the list doesn’t wait for the line, and is asked for once more when that is up', async () => {
    const { conversation, syncs, connect } = session;
    store.retain();
    // The connection arrives while the first sync is loading. #startOver then waits for that sync
    // instead of aborting it, since its answer may be the first list there is to show.
    connect();
    await vi.advanceTimersByTimeAsync(12_000);
    // Twelve seconds without an answer neither end the first sync nor start another one beside it.
    expect([syncs.length, store.loading]).toEqual([1, true]);
    await syncs[0]?.answer([conversation(group('g1'))]);
    // The first answer is shown although it dates from before the line was up. Once it is in, the
    // postponed #startOver runs again, finds nothing loading, and asks for the second list.
    expect([syncs.length, listed()]).toEqual([2, ['g1']]);
    await syncs[1]?.answer([conversation(group('g1')), conversation(person('bo'))]);
    expect([syncs.length, listed()]).toEqual([2, ['g1', 'bo']]);
  });

  test('a sync that somebody else’s has overtaken is made again, with a pause after every third', async () => {
    const { conversation, syncs, connect } = session;
    connect();
    store.retain();
    // Own and foreign syncs alternate: the store's are 0, 2 and 4, the others 1, 3 and 5. Each
    // foreign one starts before the store's answer comes, so that attempt ends incomplete and the
    // next begins.
    for (const own of [0, 2, 4]) {
      void syncCurrentImConversations({ deferCommit: true });
      await syncs[own]?.answer([]);
    }
    expect([syncs.length, store.loading]).toEqual([6, true]);
    // After the third try the loop waits RECONCILE_WAIT_MS before it goes on, so the store's
    // fourth request, with index 6, appears only now.
    await vi.advanceTimersByTimeAsync(1000);
    await syncs[6]?.answer([conversation(person('bo'))]);
    expect(listed()).toEqual(['bo']);
  });

  test('the last lines are masked after a switch of space too', async () => {
    await startWith();
    // Spied on after the first sync, so the call that is expected below must come from the sync
    // that the switch of space has started.
    const maskContent = vi.spyOn(ProhibitwordsService.shared, 'maskContent');
    const lastMessage = new Message(person('bo'));
    applyImSpaceContext(space('B'));
    await session.syncs[1]?.answer([session.conversation(person('bo'), { lastMessage })]);
    expect(maskContent).toHaveBeenCalledWith(lastMessage.content);
  });

  test('after a switch of space the old space’s late answer changes nothing', async () => {
    const { conversation, syncs } = session;
    await startWith(conversation(group('g1')));
    store.refreshInBackground(true);
    const changes: string[] = [];
    store.subscribe((change) => changes.push(change));

    // Applying the space that is already current changes nothing. The switch to B empties the list
    // at once, turns it to loading and aborts the refresh that was running for A.
    expect([applyImSpaceContext(space('A')), applyImSpaceContext(space('B'))]).toEqual([false, true]);
    expect([changes, listed(), store.loading]).toEqual([['space', 'data'], [], true]);
    // The answers come in reverse order: index 2 is the request for B, index 1 the one made for A
    // before the switch. The signal of the latter is aborted, so Bo must not appear.
    await syncs[2]?.answer([conversation(group('lab'), { extra: { spaceId: 'B' } })]);
    await syncs[1]?.answer([conversation(person('bo'))]);
    expect(listed()).toEqual(['lab']);
  });

  test('a list for a space that was set without the event still hears live messages', async () => {
    const socket = await startWith();
    // Set directly, so no event makes the store follow. ensureSnapshot notices that the context
    // differs, and #followContext captures the new one. Without that, #isInStep would stay false
    // for the live handlers.
    ZERuv.shared.currentSpaceId = 'B';
    const ensured = store.ensureSnapshot();
    await session.syncs[1]?.answer([]);
    await ensured;
    socket.deliver(fromBo(1, 'B'));
    expect(listed()).toEqual(['bo']);
  });

  test('a space that was set without the event gets its list as soon as the other’s answer is dropped', async () => {
    const { conversation, syncs, connect } = session;
    connect();
    store.retain();
    ZERuv.shared.currentSpaceId = 'B';
    // This answer was asked for under A and isn't committed. On its next round the loop in #sync
    // finds the context outdated and calls refresh, which moves the store to B and makes the
    // request with index 1.
    await syncs[0]?.answer([conversation(group('g1'))]);
    await syncs[1]?.answer([conversation(group('lab'), { extra: { spaceId: 'B' } })]);
    expect(listed()).toEqual(['lab']);
  });

  test('a failure leaves no list "unavailable" and a list "stale"; a reconnection catches up', async () => {
    const { conversation, syncs, connect, clock, latestSocket } = session;
    const socket = connect();
    store.retain();
    await syncs[0]?.fail();
    expect([store.freshness, store.loading]).toEqual(['unavailable', false]);

    // Besides turning the list to loading again, this overtakes the failed refresh and thereby
    // cancels the retry that it had planned for ten seconds later.
    store.refreshInBackground(false);
    await syncs[1]?.answer([conversation(group('g1'))]);
    socket.drop();
    expect(store.freshness).toBe('stale');
    // Brings about the reconnection. The store's own retries wait on the timers instead, so the
    // sync that follows comes from the restored line.
    clock.advance(1000);
    latestSocket().accept();
    await syncs[2]?.fail();
    // #sync reports "unavailable" on this failure as well, but as there is a list by now, it stays
    // visible and merely counts as stale.
    expect([store.freshness, listed()]).toEqual(['stale', ['g1']]);
  });

  test('a thread that was renamed during an outage gets its new name, and is asked for once', async () => {
    const { conversation, syncs, fetches, im, clock, latestSocket } = session;
    const both = () => [conversation(group('g1')), conversation(thread('g1____t'))];
    const socket = await startWith(...both());
    // Both get a record before the outage, because the reconnection marks what is known as
    // outdated. Only the thread is then renewed on its own: #adopt passes over groups, which a
    // sync tells about anyway.
    for (const { channel } of both()) setImChannelInfoCache(im, infoOf(channel));
    socket.drop();
    clock.advance(1000);
    latestSocket().accept();
    await syncs[1]?.answer(both());
    await fetches[0]?.answer(infoOf(thread('g1____t'), { title: 'renamed' }));
    // A further sync without an outage in between. The thread's record was renewed after the last
    // one, so isOutdated no longer holds and no second fetch may follow.
    store.refreshInBackground(true);
    await syncs[2]?.answer(both());
    expect(fetches.map(({ channelID }) => channelID)).toEqual(['g1____t']);
    expect(store.findConversation(thread('g1____t'))?.channelInfo?.title).toBe('renamed');
  });

  test('a group’s picture is fetched anew when what it is drawn from has changed during an outage', async () => {
    const { conversation, im } = session;
    const record = (orgData = {}) => infoOf(group('g1'), { orgData: { avatar_text: 'G', ...orgData } });
    const renewed = vi.spyOn(ZERuv.shared, 'changeChannelAvatarTag').mockReturnValue();
    setImChannelInfoCache(im, record());
    await startWith(conversation(group('g1')));
    for (const info of [record({ avatar_color: 3 }), record({ avatar_text: 'H' })]) {
      store.refreshInBackground(true);
      // The answer has written it.
      im.channelManager.setChannelInfoForCache(info);
      await session.syncs.at(-1)?.answer([conversation(group('g1'))]);
      // A colour added to the text "G" renews nothing. The change of text from "G" to "H" does, so
      // the count goes from 0 to 1.
      expect(renewed).toHaveBeenCalledTimes(info.orgData.avatar_text === 'H' ? 1 : 0);
    }
  });

  test('a list that could not be brought up to date is asked for again by itself', async () => {
    const { conversation, syncs } = session;
    await startWith();
    store.refreshInBackground(true);
    await syncs[1]?.fail();
    // This is RETRY_MS, the wait that #sync starts after a failure. Nothing else here would ask
    // for the third list.
    await vi.advanceTimersByTimeAsync(10_000);
    await syncs[2]?.answer([conversation(group('g1'))]);
    expect([store.freshness, listed()]).toEqual(['ready', ['g1']]);
  });

  test.for(['conversation', 'message'])('a sync that has missed a command about its %s is made again', async (what) => {
    const { conversation, syncs, connect, im } = session;
    const socket = connect();
    store.retain();
    // In the "message" case the client knows the group but not message id1, and in the other case
    // not even the group. Either way the revocation finds nothing to work on.
    if (what === 'message') im.conversationManager.conversations = [conversation(group('g1'))];
    const param = { channel_id: 'g1', channel_type: 2, message_id: 'id1' };
    socket.receive({ t: 'command', cmd: 'messageRevoke', param, timestamp: 0 });
    const lastMessage = Object.assign(new Message(group('g1')), { messageID: 'id1', messageSeq: 1 });
    // The answer still brings the revoked message as the last one, so it may date from before the
    // command. It isn't accepted as complete, and the next answer decides with its unread count of
    // 1.
    await syncs[0]?.answer([conversation(group('g1'), { lastMessage })]);
    await syncs[1]?.answer([conversation(group('g1'), { unread: 1 })]);
    expect([syncs.length, store.conversations[0]?.unread]).toEqual([2, 1]);
  });

  test('a sync is made again if its last message, which wasn’t here yet, was edited meanwhile', async () => {
    const { conversation, syncs, connect } = session;
    const socket = connect();
    store.retain();
    const edited = { channel_id: 'g1', channel_type: 2, from_uid: 'bo', timestamp: 0 };
    const edit = () => socket.receive({ t: 'command', cmd: 'syncMessageExtra', param: {}, ...edited });
    const lastMessage = Object.assign(new Message(group('g1')), { messageSeq: 5, fromUID: 'bo' });
    edit();
    await syncs[0]?.answer([conversation(group('g1'), { lastMessage })]);
    // The same command during the second sync, but the first answer has brought message 5 by now.
    // No third sync may follow, or a chat that is edited often would keep the list from becoming
    // ready.
    edit();
    await syncs[1]?.answer([conversation(group('g1'), { lastMessage })]);
    expect([syncs.length, store.freshness]).toEqual([2, 'ready']);
  });

  test.for(['cleared', 'deleted'])('a sync that knows what was %s meanwhile is made again', async (how) => {
    const { conversation, syncs, connect } = session;
    connect();
    store.retain();
    const lastMessage = Object.assign(new Message(group('g1')), { messageID: 'id1', messageSeq: 5 });
    if (how === 'cleared') forgetHistory({ ...group('g1'), upToSeq: 5 }, pageScope);
    else ZERuv.shared.notifyMessageDeleteListener(lastMessage);
    // The last message, with number 5, is one that was cleared or deleted while the sync ran, so
    // its unread count of 3 can't be relied on. The second answer comes without it and sets the
    // count to 0.
    await syncs[0]?.answer([conversation(group('g1'), { unread: 3, lastMessage })]);
    await syncs[1]?.answer([conversation(group('g1'))]);
    expect([syncs.length, store.conversations[0]?.unread]).toEqual([2, 0]);
  });

  test('what was deleted meanwhile doesn’t come back until the next answer', async () => {
    const { conversation, syncs } = session;
    const deleted = Object.assign(new Message(group('g1')), { messageID: 'id1', clientMsgNo: 'no1', messageSeq: 5 });
    const answer = () => conversation(group('g1'), { lastMessage: deleted });
    await startWith(answer());
    store.refreshInBackground(true);
    // The deletion empties the row, so #onDeleted starts over and overtakes the running sync. Its
    // answer, which still contains the message, is then ignored.
    ZERuv.shared.notifyMessageDeleteListener(deleted);
    await syncs[1]?.answer([answer()]);
    expect(store.conversations[0]?.lastMessage).toBeUndefined();
  });

  test('a sync from before the list was found outdated is made again', async () => {
    const { conversation, syncs } = session;
    await startWith(conversation(group('g1'), { unread: 2 }));
    store.refreshInBackground(true);
    ZERuv.mittBus.emit('conversations-outdated');
    // The event has overtaken request 1 with request 2. The newer is answered first here, so the
    // older one would bring back the 2 unread messages if it were still committed.
    await syncs[2]?.answer([conversation(group('g1'))]);
    await syncs[1]?.answer([conversation(group('g1'), { unread: 2 })]);
    expect(store.conversations[0]?.unread).toBe(0);
  });

  test('it runs until the last holder lets go, and a second release counts for nothing', async () => {
    const socket = session.connect();
    // The first call starts the store without a sync, and the second finds it running and doesn't
    // start one either. Hence the row for Chen below can only come from the live listeners.
    const [first, second] = [store.retain({ syncOnStart: false }), store.retain()];
    first();
    // The holder is already gone from the set, so this release does nothing. If it counted, the
    // store would stop here and miss Chen.
    first();
    createCurrentEmptyImConversation(person('chen'));
    second();
    socket.deliver(fromBo(1, 'A'));
    // Bo's message comes after the last release and is not listed. No timer is left over, so
    // nothing wakes a stopped store.
    expect([listed(), vi.getTimerCount()]).toEqual([['chen'], 0]);
  });

  test('only the newest sync commits, and only once', async () => {
    const [older, newer] = [syncCurrentImConversations(), syncCurrentImConversations({ deferCommit: true })];
    // The older sync is answered first and still commits nothing, because a newer one had begun.
    // The newer one hands out its commit, which works once and then answers false.
    for (const sync of session.syncs) await sync.answer([]);
    const result = await newer;
    expect([await older, result?.commit(), result?.commit()]).toEqual([undefined, true, false]);
  });
});

describe('between two syncs', () => {
  test.each([
    ['A', ['new', 'g1']],
    ['B', ['g1']],
  ])(
    'a new group waits until its information names its space, also over a bad line: %s',
    async (space_id, expected) => {
      const socket = await startWith(session.conversation(group('g1')));
      socket.deliver({ channel_id: 'new' });
      // The group isn't shown yet, since its space is unknown. Its message has caused one fetch of
      // its information.
      expect([listed(), session.fetches.length]).toEqual([['g1'], 1]);
      await session.fetches[0]?.fail();
      await vi.advanceTimersByTimeAsync(1000);
      // Else the failure would be remembered for half a minute.
      expect(session.fetches[1]?.insists).toBe(true);
      await session.fetches[1]?.answer(infoOf(group('new'), { orgData: { space_id } }));
      expect(listed()).toEqual(expected);
    },
  );

  test('a group of another space is listed with its threads once its members say that the user is a guest', async () => {
    const { im, fetches } = session;
    const socket = await startWith();
    for (const { channelID, channelType } of [group('lab'), thread('lab____t')]) {
      socket.deliver({ channel_id: channelID, channel_type: channelType, message_idstr: channelID });
    }
    // Just the group's own record is answered, whatever the order of the fetches. The thread has
    // to follow its group without an answer of its own.
    for (const { answer, channelID } of fetches) {
      if (channelID === 'lab') await answer(infoOf(group('lab'), { orgData: { space_id: 'B' } }));
    }
    expect(listed()).toEqual([]);
    const me = { uid: 'ann', name: 'Ann', orgData: { source_space_id: 'A' } };
    // The group belongs to B, but the user's own entry among the members names A as the source
    // space. That makes the user a guest from the current space, so both rows appear.
    im.config.provider.syncSubscribersCallback = async () => [me];
    await im.channelManager.syncSubscribers(group('lab'));
    expect(listed()).toEqual(['lab', 'lab____t']);
  });

  test('a new group goes on counting when a sync ends before its information comes', async () => {
    const socket = await startWith();
    store.refreshInBackground(true);
    socket.deliver({ channel_id: 'new', message_seq: 1 });
    await session.syncs[1]?.answer([]);
    socket.deliver({ channel_id: 'new', message_seq: 2 });
    await session.fetches[0]?.answer(infoOf(group('new'), { orgData: { space_id: 'A' } }));
    // Message 1 came during the sync and message 2 after it. The empty answer must not reset what
    // is waiting, so the row starts with 2.
    expect(store.conversations.map(({ unread }) => unread)).toEqual([2]);
  });

  test('a group that was new once and was hidden during an outage begins anew with its next message', async () => {
    const socket = session.connect();
    store.retain();
    socket.deliver({ channel_id: 'new', message_seq: 1 });
    await session.syncs[0]?.answer([session.conversation(group('new'), { extra: { spaceId: 'A' } })]);
    store.refreshInBackground(true);
    await session.syncs[1]?.answer([]);
    socket.deliver({ channel_id: 'new', message_seq: 2 });
    // The first message was settled when the group was listed, and then the second answer left the
    // group out. If the old waiting count had survived, this would be 2.
    expect(store.conversations.map(({ unread }) => unread)).toEqual([1]);
  });

  test('a new group whose space somebody else has looked up is listed with its next message', async () => {
    const socket = await startWith();
    socket.deliver({ channel_id: 'new', message_seq: 1 });
    // The space becomes known here without a notice to the store. The next message finds it in the
    // map, and the one that was waiting counts too: 1 + 1 = 2.
    ZERuv.shared.channelSpaceMap.set(spaceMapKeyOf(group('new')), 'A');
    socket.deliver({ channel_id: 'new', message_seq: 2 });
    expect(store.conversations.map(({ unread }) => unread)).toEqual([2]);
  });

  test('a group that turns out to be of another space leaves with its threads', async () => {
    const { conversation, im } = session;
    await startWith(conversation(group('g1')), conversation(thread('g1____t')), conversation(group('g2')));
    notifyImChannelInfoListeners(im, infoOf(group('g1'), { orgData: { space_id: 'B' } }));
    expect(listed()).toEqual(['g2']);
  });

  test('a message lifts its conversation below the pinned ones, and only that one gets a new wrapper', async () => {
    const { conversation, im } = session;
    const socket = await startWith(...['g1', 'g2', 'g3'].map((id) => conversation(group(id))));
    const pinned = infoOf(group('g2'), { top: true });
    setImChannelInfoCache(im, pinned);
    notifyImChannelInfoListeners(im, pinned);
    const before = store.conversations;
    socket.deliver({ channel_id: 'g3' });
    expect(listed()).toEqual(['g2', 'g3', 'g1']);
    // Moving g3 up replaces its wrapper alone. g2 and g1 keep theirs, so a view that compares
    // wrappers can leave those rows as they are.
    expect(store.conversations.map((wrap) => before.includes(wrap))).toEqual([true, false, true]);
    socket.deliver(fromBo(9, 'A'));
    expect(listed().slice(0, 2)).toEqual(['g2', 'bo']);
  });

  test('a listed group moves up also while its space cannot be looked up', async () => {
    const socket = await startWith(...['g1', 'g2'].map((id) => session.conversation(group(id))));
    // Forces a new lookup for a group that is already listed. When it fails, the row must still
    // move instead of waiting like that of an unknown group.
    ZERuv.shared.channelSpaceMap.clear();
    socket.deliver({ channel_id: 'g2' });
    await session.fetches[0]?.fail();
    expect(listed()).toEqual(['g2', 'g1']);
  });

  test('a person who wrote elsewhere first shows with the first message here, and stays in step', async () => {
    const socket = await startWith();
    socket.deliver(fromBo(1, 'B'));
    expect(listed()).toEqual([]);
    socket.deliver(fromBo(2, 'A'));
    socket.deliver(fromBo(3, 'B'));
    const [shown] = store.conversations;
    if (!shown) throw new Error('Bo is not listed');

    setConversationUnread(shown.conversation, 0);
    session.im.conversationManager.notifyConversationListeners(shown.conversation, ConversationAction.update);
    // A new wrapper shows that the store has noticed the update. It would pass unnoticed if the
    // row held another conversation than the one the client reports.
    expect(store.conversations[0]).not.toBe(shown);
  });

  test('a chat with a past that comes back brings its draft and pin with the next list, and asks for it once', async () => {
    const socket = await startWith();
    for (const seq of [1, 2]) socket.deliver(fromBo(seq, 'A'));
    const asked = async () => {
      await vi.advanceTimersByTimeAsync(1000);
      return session.syncs.length;
    };
    // Bo's messages begin with 1, so there is no earlier history to ask for, and the first sync
    // remains the only one.
    expect(await asked()).toBe(1);
    // Chen's first message here is number 7, so there is a past that the list lacks. Messages 7, 8
    // and 9 together cause one request.
    for (const message_seq of [7, 8]) socket.deliver({ channel_id: 'chen', channel_type: 1, message_seq });
    expect(await asked()).toBe(2);
    socket.deliver({ channel_id: 'chen', channel_type: 1, message_seq: 9 });

    // The user writes to somebody whose chat was hidden.
    const own = await session.im.chatManager.send(new PlainTextContent('hi'), person('dai'));
    expect(await asked()).toBe(2);
    // The number 12 comes with the acknowledgement and shows that this chat has a past too.
    // #syncNext waits for the running sync, so the count stays at 2 for now.
    socket.acknowledge(own, 12);
    // Several chats one after another don't put off the answer that is on its way.
    expect(await asked()).toBe(2);
    await session.syncs[1]?.answer([session.conversation(group('missed'))]);
    // That "missed" is listed proves that the running answer was not overtaken. The request on
    // behalf of Dai follows it as the third.
    expect([listed().includes('missed'), session.syncs.length]).toEqual([true, 3]);
  });

  test('nothing is asked about a chat that is gone, and a name from before an outage is asked for again', async () => {
    const { im, fetches, conversation } = session;
    await startWith(conversation(thread('g1____t')));
    im.conversationManager.removeConversation(thread('g1____t'));
    expect([listed(), fetches]).toEqual([[], []]);
    setImChannelInfoCache(im, infoOf(person('bo')));
    // The record is still in the cache but now counts as outdated, so Bo's next message has to
    // trigger a fetch despite it.
    im.channelManager.noteOutage();
    session.latestSocket().deliver(fromBo(1, 'A'));
    expect(fetches.map(({ channelID }) => channelID)).toEqual(['bo']);
  });

  test('a person whose messages of another space are cleared gets no row by it', async () => {
    const socket = await startWith();
    socket.deliver(fromBo(1, 'B'));
    session.im.conversationManager.noteCleared(person('bo'), 1);
    expect(listed()).toEqual([]);
  });

  test('deleting the last message makes the one before it the last', async () => {
    const socket = await startWith();
    const [first, second] = [1, 2].map((seq) => {
      socket.deliver(fromBo(seq, 'A'));
      return store.conversations[0]?.lastMessage;
    });
    if (!first || !second) throw new Error('The messages did not arrive');
    // The first message isn't the last one of the row, so its deletion leaves the second in place.
    // The next deletion names the first message as the one to put there.
    ZERuv.shared.notifyMessageDeleteListener(first, undefined);
    expect(store.conversations[0]?.lastMessage).toBe(second);
    ZERuv.shared.notifyMessageDeleteListener(second, first);
    expect(store.conversations[0]?.lastMessage).toBe(first);

    // Bo goes on in another space, and here his last message of this one shows.
    session.im.config.provider.inCurrentSpaceCallback = ({ content }) => content.contentObj?.space_id === 'A';
    socket.deliver(fromBo(3, 'B'));
    expect(store.conversations[0]?.lastMessage).toBe(first);
    ZERuv.shared.notifyMessageDeleteListener(first, undefined);
    // Message 3 belongs to B and must not fill the gap, although it is the newest message of the
    // conversation.
    expect(store.conversations[0]?.lastMessage).toBeUndefined();
  });

  test('when nothing that is loaded comes before the deleted messages, the service tells the last one', async () => {
    const { conversation, syncs } = session;
    const [first, ...loaded] = [1, 2, 3, 4].map((messageSeq) =>
      Object.assign(new Message(group('g1')), { messageSeq, clientMsgNo: `no${messageSeq}` }),
    );
    await startWith(conversation(group('g1'), { lastMessage: loaded[1] }));
    // The row shows message 3. Deleting 2 leaves it there, deleting 3 empties the row and starts a
    // sync, and deleting 4 finds the row already empty. So three deletions cause one request.
    for (const message of loaded) ZERuv.shared.notifyMessageDeleteListener(message);
    expect(syncs).toHaveLength(2);
    await syncs[1]?.answer([conversation(group('g1'), { lastMessage: first })]);
    expect(store.conversations[0]?.lastMessage).toBe(first);
  });

  test('a change that a subscriber causes waits until all have heard the first, also when one throws', () => {
    const heard: string[] = [];
    store.subscribe((change) => {
      // Published while "space" is still being handed round. Were it delivered at once, the second
      // subscriber would hear "data" before "space". The error thrown next must not keep it from
      // hearing either.
      if (change === 'space') store.publish('data');
      throw new Error('broken view');
    });
    store.subscribe((change) => heard.push(change));
    store.publish('space');
    expect(heard).toEqual(['space', 'data']);
  });
});

test('an owned fetch is shared, stored under the id that was asked for, and loses against a newer write', async () => {
  const { im, fetches } = session;
  const fetchInfo = createOwnedChannelInfoFetcher(im, () => true);
  const prefixed = person(`s${'a'.repeat(32)}_bo`);
  expect(fetchInfo(prefixed)).toBe(fetchInfo(prefixed));
  // The answer names the plain id "bo", but the caller will look under the prefixed one, so the
  // record has to be found there.
  await fetches[0]?.answer(infoOf(person('bo')));
  expect(im.channelManager.getChannelInfo(prefixed)?.title).toBe('bo');

  const late = fetchInfo(group('g1'));
  // This write happens while the fetch is under way and is therefore newer than its answer. The
  // fetch resolves to undefined, and the cache keeps the title given here.
  setImChannelInfoCache(im, infoOf(group('g1'), { title: 'renamed here' }));
  await fetches[1]?.answer(infoOf(group('g1')));
  expect([await late, im.channelManager.getChannelInfo(group('g1'))?.title]).toEqual([undefined, 'renamed here']);
});
