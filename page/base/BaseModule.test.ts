import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { getCurrentImConversationStore } from '@/chat/store/conversationStore';
import { spaceUnreadStore } from '@/chat/store/spaceUnreadStore';
import { group, infoOf, person, startFakeSession, thread } from '@/chat/testing/fakeSession';
import { ZERuv } from '@/framework/app/ZERuv';
import { subscriberDisplayName } from '@/framework/people/displayName';
import { resetApp } from '@/framework/testing/testApp';
import { ConversationVM } from '@/im/conversation/ConversationVM';
import { MessageWrap } from '@/im/message/messageWrap';
import { TypingManager } from '@/im/services/typingManager';
import { getImChannelInfo, notifyImChannelInfoListeners, setImChannelInfoCache } from '@/imClient/cache/channelInfo';
import { getImChannelSubscribers, setImChannelSubscribersCache } from '@/imClient/cache/subscribers';
import { UploadContent } from '@/imClient/contents';
import type { CommandFrame, JsonObject, WireMessage } from '@/imClient/frames';
import { MessageTask, TaskStatus } from '@/imClient/messageTask';
import type { FakeSocket } from '@/imClient/testing/fakeIm';
import { textReader } from '@/messages/digest/textReader';
import { BaseModule } from './BaseModule';
import { quickMuteStore } from './quickMute/quickMuteStore';
import * as sessionCode from './sessionCode';
import { getCurrentImUnreadCount } from './unread/unreadObserver';

let session: ReturnType<typeof startFakeSession>;
let socket: FakeSocket;

const command = (cmd: string, param: JsonObject, fields: Partial<CommandFrame> = {}) =>
  socket.receive({ t: 'command', cmd, param, timestamp: 1, ...fields });

beforeAll(textReader.load);

/** The session's code arrives with the first `settle`. */
beforeEach(() => {
  session = startFakeSession();
  // The module listens to the window for good, and this window outlives the test.
  vi.spyOn(window, 'addEventListener').mockReturnValue();
  new BaseModule(async () => sessionCode).init();
  ZERuv.mittBus.emit('vz:auth-state-changed');
  socket = session.connect();
});

afterEach(() => {
  TypingManager.shared.resetAll();
  spaceUnreadStore.reset();
  quickMuteStore.setUserId('');
  resetApp();
  vi.useRealTimers();
});

test('what arrives while the session’s code is on its way is carried out afterwards, in order', async () => {
  const typing = (channel_id: string) => command('typing', { channel_id, channel_type: 2, from_uid: 'bo' });
  typing('g1');
  socket.deliver({ channel_id: 'g1' });
  socket.deliver({ channel_id: 'g2' });
  typing('g2');
  await session.settle();
  expect(['g1', 'g2'].map((id) => TypingManager.shared.hasTyping(group(id)))).toEqual([false, true]);
});

test('a page that was faster than the session’s code is drawn again when that arrives', async () => {
  const draw = vi.spyOn(ZERuv.shared, 'notifyListener');
  new BaseModule(async () => sessionCode).init();
  ZERuv.mittBus.emit('vz:auth-state-changed');
  expect(draw).not.toHaveBeenCalled();
  await session.settle();
  expect(draw).toHaveBeenCalledOnce();
});

test('the total leaves out what is muted, archived or elsewhere, and follows a reading on another device', async () => {
  const { im, conversation, settle } = session;
  await settle();
  for (const [id, space_id] of Object.entries({ g1: 'A', muted: 'A', lab: 'B' })) {
    setImChannelInfoCache(im, infoOf(group(id), { mute: id === 'muted', orgData: { space_id } }));
  }
  setImChannelInfoCache(im, infoOf(thread('g1____old'), { orgData: { thread: { status: 2 } } }));
  im.conversationManager.conversations = [
    ...['g1', 'muted', 'lab'].map((id) => conversation(group(id), { unread: 3 })),
    ...['g1____old', 'muted____t'].map((id) => conversation(thread(id), { unread: 3 })),
    conversation(person('bo'), { unread: 9, extra: { spaceUnread: 2 } }),
  ];
  expect(getCurrentImUnreadCount()).toBe(5);
  command('unreadClear', { channel_id: 'bo', channel_type: 1, unread: -1 });
  expect(getCurrentImUnreadCount()).toBe(3);
});

test.each<[string, JsonObject, isListed: boolean, syncs: number]>([
  ['here', { space_id: 'A', message_seq: 1 }, false, 1],
  ['in another space', { space_id: 'B', message_seq: 1 }, true, 1],
  ['before its last message came', { space_id: 'A', message_seq: 0 }, true, 2],
  ['in a space that only the service knows', {}, true, 2],
])('a person’s chat that was hidden in another window, %s', async (_name, param, isListed, syncs) => {
  await session.settle();
  const release = getCurrentImConversationStore().retain();
  await session.syncs[0]?.answer([]);
  socket.deliver({ channel_id: 'bo', channel_type: 1, message_seq: 1, payload: { type: 1, space_id: 'A' } });
  command('conversationDeleted', { channel_id: 'bo', channel_type: 1, ...param });
  await session.settle();
  const listed = session.im.conversationManager.findConversation(person('bo'));
  expect([listed !== undefined, session.syncs.length]).toEqual([isListed, syncs]);
  release();
});

test('a changed message is asked for only when it may be the one that the list of chats shows', async () => {
  await session.settle();
  const syncMessages = vi.fn(async () => []);
  ZERuv.conversationProvider = { ...Object(), syncMessages };
  const inGroup = { channel_id: 'edited', channel_type: 2 };
  // An open chat may have read the edit before the list had the message.
  ZERuv.shared.openChannel = group('edited');
  socket.deliver({ ...inGroup, message_seq: 7, from_uid: 'bo' });
  for (const from_uid of ['chen', 'bo', 'bo']) command('syncMessageExtra', inGroup, { ...inGroup, from_uid });
  await session.settle();
  expect(syncMessages.mock.calls).toEqual([
    [group('edited'), expect.objectContaining({ startMessageSeq: 7, limit: 1 })],
  ]);
});

test.each<[string, Partial<WireMessage>, object]>([
  ['a group of another space', { channel_id: 'lab' }, { B: 1 }],
  ['a thread of it', { channel_id: 'lab____t', channel_type: 5 }, { B: 1 }],
  ['a person writing there', { channel_id: 'bo', channel_type: 1, payload: { type: 1, space_id: 'C' } }, { C: 1 }],
  ['a group joined from this space', { channel_id: 'guest' }, {}],
  ['a muted group', { channel_id: 'muted' }, {}],
  ['a group that may be muted', { channel_id: 'unknown' }, {}],
  ['the user', { channel_id: 'lab', from_uid: 'ann' }, {}],
  ['the service about new members', { channel_id: 'lab', payload: { type: 1002 } }, {}],
  ['a sender who wants no red dot', { channel_id: 'lab', header: { red_dot: 0 } }, {}],
])('the other spaces’ counts after a message from %s, and its reading elsewhere', async (_name, message, expected) => {
  await session.settle();
  for (const channel of [group('lab'), thread('lab____t'), group('guest'), group('muted'), person('bo')]) {
    setImChannelInfoCache(
      session.im,
      infoOf(channel, { mute: channel.channelID === 'muted', orgData: { space_id: 'B' } }),
    );
  }
  spaceUnreadStore.replaceMemberships([
    { channel_id: 'guest', space_id: 'B', my_source_space_id: 'A' },
    { channel_id: 'unknown', space_id: 'B' },
  ]);
  socket.deliver(message);
  await session.settle();
  expect(spaceUnreadStore.getSnapshot()).toMatchObject({ totalBySpace: expected, newBySpace: expected });

  const { channel_id = '', channel_type = 2, payload } = message;
  command('unreadClear', { channel_id, channel_type, unread: 0, space_id: payload?.space_id });
  expect(spaceUnreadStore.getSnapshot().newBySpace).toEqual({});
});

test('a change that is announced during a fetch is fetched after it', async () => {
  const { fetches, settle } = session;
  await settle();
  const launch = group('launch');
  const rename = () => command('channelUpdate', { channel_id: launch.channelID, channel_type: 2 });
  rename();
  rename();
  expect(fetches).toHaveLength(1);
  await fetches[0]?.answer(infoOf(launch, { title: 'Old name' }));
  await settle();
  expect(fetches).toHaveLength(2);
});

test('of whoever comes online, only those who are known are followed', async () => {
  const { im, fetches, settle } = session;
  await settle();
  setImChannelInfoCache(im, infoOf(person('bo')));
  for (const uid of ['bo', 'stranger']) command('onlineStatus', { uid, online: 1 });
  expect([getImChannelInfo(im, person('bo'))?.online, fetches]).toEqual([true, []]);
});

test('the members of a large group are asked for once for many newcomers, and at once when it opens', async () => {
  const { im, settle } = session;
  await settle();
  const asked = vi.fn(async () => []);
  im.config.provider.syncSubscribersCallback = asked;
  setImChannelInfoCache(im, infoOf(group('all'), { orgData: { member_count: 2000 } }));
  const welcome = (group_no: string) => {
    socket.deliver({ channel_id: group_no, payload: { type: 1002 } });
    command('memberUpdate', { group_no });
  };
  const requestsAfter = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms);
    return asked.mock.calls.splice(0).length;
  };

  welcome('crew');
  expect(await requestsAfter(0)).toBe(2);
  for (let newcomers = 3; newcomers > 0; newcomers--) welcome('all');
  expect([await requestsAfter(19_000), await requestsAfter(60_000)]).toEqual([0, 1]);

  welcome('all');
  ZERuv.shared.openChannel = thread('all____t');
  ZERuv.shared.notifyListener();
  expect(await requestsAfter(0)).toBe(1);
  for (let newcomers = 3; newcomers > 0; newcomers--) welcome('all');
  expect([await requestsAfter(0), await requestsAfter(3000)]).toEqual([0, 1]);
});

test('a renamed person has the new name among the members of open groups, too', async () => {
  const { im, fetches, settle } = session;
  await settle();
  const members = ['bo', 'chen'].map((uid) => ({ uid, name: uid, channel: group('crew'), orgData: { name: uid } }));
  setImChannelSubscribersCache(im, group('crew'), members);
  const shown = vi.fn();
  im.channelManager.watchSubscribers(group('crew'), shown);
  command('channelUpdate', { channel_id: 'bo', channel_type: 1 });
  await fetches[0]?.answer(infoOf(person('bo'), { title: 'Bo Berg' }));
  await settle();
  expect(getImChannelSubscribers(im, group('crew')).map(subscriberDisplayName)).toEqual(['Bo Berg', 'chen']);
  expect(shown).toHaveBeenCalledOnce();
});

test('a message of an unknown group counts once its information has come, unless the space has changed', async () => {
  await session.settle();
  const answer = (index: number, id: string) =>
    session.fetches[index]?.answer(infoOf(group(id), { orgData: { space_id: 'B' } }));
  socket.deliver({ channel_id: 'lab', message_seq: 1 });
  socket.deliver({ channel_id: 'lab', message_seq: 2 });
  socket.deliver({ channel_id: 'late', message_seq: 3 });
  await session.settle();
  await answer(0, 'lab');
  ZERuv.shared.currentSpaceId = 'C';
  await answer(1, 'late');
  expect([session.fetches.length, spaceUnreadStore.getSnapshot().totalBySpace]).toEqual([2, { B: 2 }]);
});

test('only the service revokes, and only the message that it names', async () => {
  await session.settle();
  const last = () => session.im.conversationManager.findConversation(group('g1'))?.lastMessage?.remoteExtra;
  const inGroup = { channel_id: 'g1', channel_type: 2, from_uid: 'chen' };
  socket.deliver({ message_seq: 2, payload: { type: 99, cmd: 'messageRevoke', param: { message_id: 'id2' } } });
  command('messageRevoke', { message_id: 'id1' }, inGroup);
  expect(last()?.revoke).toBe(false);
  command('messageRevoke', { message_id: 'id2' }, inGroup);
  expect(last()).toMatchObject({ revoke: true, revoker: 'chen' });
});

test('friend requests of this space are kept, and marked when they are accepted', async () => {
  await session.settle();
  command('friendRequest', { apply_uid: 'bo', apply_name: 'Bo', token: 't' });
  command('friendRequest', { apply_uid: 'chen', space_id: 'B' });
  command('friendAccept', { to_uid: 'bo', from_uid: 'ann' });
  expect(ZERuv.shared.getFriendApplys()).toMatchObject([{ uid: 'bo', to_name: 'Bo', status: 1, unread: false }]);
  expect(session.fetches).toMatchObject([{ channelID: 'ann' }]);
});

test('the login session follows the user’s own profile, and nobody else’s', async () => {
  await session.settle();
  notifyImChannelInfoListeners(session.im, infoOf(person('ann'), { title: 'Ann Lee', orgData: { short_no: 'a1' } }));
  notifyImChannelInfoListeners(session.im, infoOf(group('ann'), { title: 'A group' }));
  expect(ZERuv.loginInfo).toMatchObject({ name: 'Ann Lee', shortNo: 'a1' });
  const orgData = { realname_verified: 1, real_name: 'Ann Li' };
  notifyImChannelInfoListeners(session.im, infoOf(person('ann'), { title: 'Ann Lee', orgData }));
  notifyImChannelInfoListeners(session.im, infoOf(person('ann'), { title: 'Ann Lee' }));
  expect(ZERuv.loginInfo.selfDisplayName()).toBe('Ann Li');
});

test('a failed upload is announced only while its message is still queued', async () => {
  class IdleTask extends MessageTask {
    start() {}
    restart() {}
    cancel() {
      this.status = TaskStatus.cancelled;
      this.update();
    }
  }
  const { im, settle } = session;
  const announced = vi.fn();
  ZERuv.mittBus.on('task-upload-failed', announced);
  im.config.provider.messageUploadTaskCallback = (message) => new IdleTask(message);
  await settle();
  await im.chatManager.send(new UploadContent(), group('g1'));
  ConversationVM.sendQueue.add(new MessageWrap(await im.chatManager.send(new UploadContent(), group('g2'))));

  for (const task of im.taskManager.taskMap.values()) task.cancel();
  expect(announced.mock.calls).toEqual([[{ channelKey: '2@g2' }]]);
});
