// @vitest-environment node
import { afterEach, describe, expect, it, vi } from 'vitest';
import { PlainTextContent, UnknownContent, UploadContent } from './contents';
import { MessageTask, type TaskStatus } from './messageTask';
import { Channel, type Message, MessageExtra, MessageSetting, type SendAck } from './records';
import { createFakeIm, type FakeSocket } from './testing/fakeIm';

/**
 * Drives a ChatManager over a fake socket and a clock that the tests advance by hand. Each test
 * takes its own client from setUp, sends or delivers something, moves the time or drops the line,
 * and then compares the frames on the socket with what the listeners heard and how the message
 * ended. Sockets answer only when a test calls acknowledge(), and uploads move only when it calls
 * become(), so each order of events is exact and no test waits in real time.
 */
const group = new Channel('g1', 2);

/**
 * Encodes its url under the same key as a text, so textsOn shows pictures and texts in one list
 * and tells which address was set when the frame was made.
 */
class Picture extends UploadContent {
  override get contentType() {
    return 2;
  }
  override encodeJSON() {
    return { content: this.url };
  }
}

/**
 * An upload without a transfer. become() sets the status before update(), because #followTask
 * reads it off the task that it is handed.
 */
class HandDrivenTask extends MessageTask {
  start = () => this.become('processing');
  /**
   * Fields are initialised from top to bottom, so this has to stay below start.
   */
  restart = this.start;
  cancel = () => this.become('cancelled');
  become(status: TaskStatus) {
    this.status = status;
    this.update();
  }
}

/**
 * Both listeners are added before a test can send, so heard and acks are complete from the first
 * message on.
 */
function setUp() {
  const fake = createFakeIm();
  const { chatManager, config } = fake.im;
  const heard: Message[] = [];
  const acks: SendAck[] = [];
  chatManager.addMessageListener((message) => heard.push(message));
  chatManager.addMessageStatusListener((ack) => acks.push(ack));
  const say = (text: string, channel = group) => chatManager.send(new PlainTextContent(text), channel);
  async function upload(name = '', size = 1) {
    // The size of a File is a getter on its prototype. An own property covers it, so a test can
    // have a file of 8 MiB without the memory for it.
    const file = Object.defineProperty(new File([], name), 'size', { value: size });
    const content = Object.assign(new Picture(), { file, url: name });
    const tasks: HandDrivenTask[] = [];
    // Installed anew for each upload with its own array, so several uploads of one test don't get
    // each other's task. send() calls it before it resolves, so tasks[0] is filled below.
    config.provider.messageUploadTaskCallback = (message) => (tasks[0] ??= new HandDrivenTask(message));
    const message = await chatManager.send(content, group);
    return { content, message, task: tasks[0] as HandDrivenTask };
  }
  return { ...fake, chatManager, heard, acks, say, upload };
}

const textsOn = (socket: FakeSocket) => socket.sent.map(({ payload }) => payload.content);

afterEach(() => vi.restoreAllMocks());

describe('sending', () => {
  it('announces one record, the conversation first, and completes it with the acknowledgement', async () => {
    const { im, chatManager, connect, heard } = setUp();
    const socket = connect();
    const events: string[] = [];
    // lastMessage is the record that later turns normal, so its status is written down as text at
    // the moment of the event.
    im.conversationManager.addConversationListener(({ lastMessage }, action) =>
      events.push(`${action} ${lastMessage?.status}`),
    );
    chatManager.addMessageListener(({ clientSeq }) =>
      events.push(`sending ${chatManager.sendingClientSeqs.has(clientSeq)}`),
    );
    chatManager.addMessageStatusListener(({ messageSeq }) => events.push(`ack ${messageSeq}`));

    const message = await chatManager.send(new PlainTextContent('hi'), group, MessageSetting.fromByte(0x80));
    expect(socket.sent).toMatchObject([{ clientSeq: 1, setting: 0x80, payload: { type: 1, content: 'hi' } }]);
    socket.acknowledge(message, 42);
    expect(heard[0]).toBe(message);
    expect(message).toMatchObject({ messageID: 'id42', messageSeq: 42, status: 'normal', revision: 1 });
    // #enter holds the message, then tells the conversation, then the listeners, so it already
    // counts as being sent when they hear of it. #settle keeps the same order: conversation first,
    // then the acknowledgement.
    expect(events).toEqual(['add waiting', 'sending true', 'update normal', 'ack 42']);
    expect(chatManager.sendingClientSeqs.size).toBe(0);
  });

  it('lets an answer to a message that is still on its way wait until it can name it', async () => {
    const { connect, say, chatManager } = setUp();
    const socket = connect();
    const question = await say('why?');
    const answer = new PlainTextContent('because');
    answer.reply = {
      // A getter, because the question gets its id only with its acknowledgement. A copy taken
      // here would miss it.
      get messageID() {
        return question.messageID;
      },
      messageSeq: 0,
      clientMsgNo: question.clientMsgNo,
      fromUID: 'ann',
      fromName: 'Ann',
    };
    await chatManager.send(answer, group);
    await say('after it');
    // "after it" quotes nothing, but it would overtake the answer if it went out now.
    expect(textsOn(socket)).toEqual(['why?']);
    socket.acknowledge(question, 1);
    expect(textsOn(socket)).toEqual(['why?', 'because', 'after it']);
    expect(socket.sent[1]?.payload.reply).toMatchObject({ message_id: 'id1' });
  });

  it('sends what is unanswered again after a reconnect, in order and under the same numbers', async () => {
    const { connect, say, clock, im } = setUp();
    const first = connect();
    const one = await say('one');
    await say('two');
    first.acknowledge(one, 1);
    first.drop();
    await say('three');
    // Sends from within the status event, the earliest moment at which a new message could slip in
    // before the leftovers.
    im.connectManager.addConnectStatusListener((status) => status === 'connected' && say('four'));
    // An hour offline must not use up the 60 s that a message has for its answer.
    clock.advance(3_600_000);
    const second = connect();
    expect(textsOn(second)).toEqual(['two', 'three', 'four']);
    // The whole frame is compared: with another client message number the server would store "two"
    // a second time.
    expect(second.sent[0]).toEqual(first.sent[1]);
  });

  it('works off a backlog as its acknowledgements come', async () => {
    const { connect, say } = setUp();
    const backlog = await Promise.all(Array.from({ length: 400 }, (_, index) => say(`${index}`)));
    const socket = connect();
    expect(socket.sent.length).toBeLessThan(200);
    // #answer flushes the outbox after each acknowledgement, so the later messages are written
    // while this loop runs. The clientSeq doubles as messageSeq, which gives each message its own.
    for (const message of backlog) socket.acknowledge(message, message.clientSeq);
    expect(textsOn(socket)).toEqual(backlog.map((_, index) => `${index}`));
  });

  it('fails a message after 60 s without an answer, and still takes a late one', async () => {
    const { connect, say, clock, acks, chatManager } = setUp();
    const socket = connect();
    const message = await say('slow');
    clock.advance(59_999);
    expect(message.status).toBe('waiting');
    clock.advance(1);
    expect([message.status, chatManager.sendingClientSeqs.size]).toEqual(['failed', 0]);
    socket.acknowledge(message, 7);
    // The 0 comes from giving up at 60,000 ms, the 1 from the late success. #answer can still take
    // the message out of the outbox, although it no longer counts as being sent.
    expect([message.status, ...acks.map(({ reasonCode }) => reasonCode)]).toEqual(['normal', 0, 1]);
  });

  it('takes an own message that comes back over the new connection as its acknowledgement', async () => {
    const { connect, say, heard, acks } = setUp();
    const message = await say('once');
    const socket = connect();
    // #receive hands an own message to #answer first. That settles the waiting record, so it isn't
    // heard a second time, and the acknowledgement below finds nothing left to take.
    socket.deliver({ from_uid: 'ann', client_msg_no: message.clientMsgNo, message_seq: 5 });
    socket.acknowledge(message, 5);
    expect([heard.length, acks.length, message.messageSeq]).toEqual([1, 1, 5]);
  });

  it('lets nothing that can never go out block the rest', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {});
    const { connect, say, chatManager, acks } = setUp();
    const first = connect();
    // JSON.stringify throws on a BigInt, so this one can't become a frame at all.
    await chatManager.send(Object.assign(new PlainTextContent(), { encodeJSON: () => ({ size: 1n }) }), group);
    // Three bytes each in UTF-8: 1.5 million characters make 4.5 million bytes.
    await say('大'.repeat(1_500_000));
    await say('fine');
    expect(textsOn(first)).toEqual(['fine']);
    expect(acks.map(({ reasonCode }) => reasonCode)).toEqual([9, 9]);
  });

  it("never sends one user's leftovers in the name of the next", async () => {
    const { im, connect, say } = setUp();
    const message = await say('private');
    im.config.uid = 'bo';
    // Elements are evaluated from left to right, so the status is read after connect() has opened
    // the outbox for the new user.
    expect([connect().sent, message.status]).toEqual([[], 'failed']);
  });
});

describe('uploads', () => {
  it('keep their place in their own channel and go out once, with the address written last', async () => {
    const { im, connect, say, upload } = setUp();
    const socket = connect();
    const { content, message, task } = await upload();
    await say('caption');
    await say('elsewhere', new Channel('bo', 1));
    content.url = 'stored.png';
    task.become('success');
    // A second report of the same success must not send the picture twice.
    task.update();
    expect(textsOn(socket)).toEqual(['elsewhere', 'stored.png', 'caption']);
    // The task stays until the acknowledgement, as it is #answer that removes it.
    expect(im.taskManager.taskMap.get(message.clientMsgNo)).toBe(task);
    socket.acknowledge(message, 1);
    expect(im.taskManager.taskMap.size).toBe(0);
  });

  it('hold up their channel for 30 s at most, and longer only what answers them', async () => {
    const { connect, say, upload, clock, chatManager } = setUp();
    const first = connect();
    const { content, message, task } = await upload();
    const answer = new PlainTextContent('this is the plan');
    answer.reply = { messageID: '', messageSeq: 0, clientMsgNo: message.clientMsgNo, fromUID: 'ann', fromName: 'Ann' };
    await chatManager.send(answer, group);
    await say('caption');
    clock.advance(29_000);
    expect(textsOn(first)).toEqual([]);
    // 29,000 + 1000 ms make the full 30 s. The caption may pass now, but the answer can't name the
    // picture before that has an id.
    clock.advance(1000);
    expect(textsOn(first)).toEqual(['caption']);

    first.drop();
    const second = connect();
    await say('later');
    content.url = 'stored.png';
    task.become('success');
    // The caption was never acknowledged, so it goes out again on the second connection.
    expect(textsOn(second)).toEqual(['caption', 'later', 'stored.png']);
    second.acknowledge(message, 9);
    expect(textsOn(second).at(-1)).toBe('this is the plan');
  });

  it.each([0, 40_000])('go first also after a minute without a line that is noticed after %i ms', async (lateMs) => {
    const { connect, say, upload, clock } = setUp();
    const first = connect();
    // For the first 40 s of the late case the socket still looks open while the browser reports no
    // network. That time must not count towards the 30 s either.
    if (lateMs) vi.stubGlobal('navigator', { onLine: false });
    const { task } = await upload('photo');
    await say('caption');
    clock.advance(lateMs);
    first.drop();
    vi.unstubAllGlobals();
    // Both cases come to 59 s without a line. Only the 20 s after the reconnect count, so the
    // caption still waits behind the photo.
    clock.advance(59_000 - lateMs);
    const second = connect();
    clock.advance(20_000);
    task.become('success');
    expect([textsOn(first), textsOn(second)]).toEqual([[], ['photo', 'caption']]);
  });

  it('let texts pass also on a line that breaks every 20 s', async () => {
    const { connect, say, upload, clock } = setUp();
    let socket = connect();
    await upload('video');
    await say('caption');
    // No connection lasts 30 s, so the caption passes only if the waiting time carries over from
    // one to the next.
    for (let breaks = 1; breaks <= 3; breaks++) {
      clock.advance(20_000);
      socket.drop();
      socket = connect();
    }
    expect(textsOn(socket)).toEqual(['caption']);
  });

  it('arrive in their order however long they take, and only a large one lets others pass', async () => {
    const { connect, say, upload, clock } = setUp();
    const socket = connect();
    // One byte above 8 MiB makes it a large file; "first" below, with exactly 8 MiB, is still a
    // small one.
    const video = await upload('video', 8 * 2 ** 20 + 1);
    const [first, second] = [await upload('first', 8 * 2 ** 20), await upload('second')];
    await say('caption');
    second.task.become('success');
    clock.advance(29_000);
    const third = await upload('third');
    await say('later');
    third.task.become('success');
    expect(textsOn(socket)).toEqual([]);
    clock.advance(1000);
    // "second" is uploaded, yet it stays behind "first" even after 30 s. Only the text passes.
    expect(textsOn(socket)).toEqual(['caption']);
    clock.advance(29_000);
    // "later" was written at 29 s, so its own 30 s end at 59 s.
    expect(textsOn(socket)).toEqual(['caption', 'later']);
    first.task.become('success');
    video.task.become('success');
    expect(textsOn(socket)).toEqual(['caption', 'later', 'first', 'second', 'third', 'video']);
  });

  it('leave one that failed long ago where it is', async () => {
    const { im, connect, upload, clock } = setUp();
    const socket = connect();
    (await upload()).task.become('failed');
    // Far beyond BATCH_SEC. Within it, #moveFailedFilesDown would settle the failed upload again
    // and so put it below the new one.
    clock.advance(3_600_000);
    const { message, task } = await upload();
    task.become('success');
    socket.acknowledge(message, 1);
    expect(im.conversationManager.findConversation(group)?.lastMessage).toBe(message);
  });

  it('make way when they fail, and wait again after a restart', async () => {
    const { im, connect, say, upload, chatManager, acks } = setUp();
    const socket = connect();
    const { content, message, task } = await upload();
    const state = () => [message.status, chatManager.sendingClientSeqs.has(message.clientSeq)];
    await say('caption');
    task.become('failed');
    expect(state()).toEqual(['failed', false]);
    expect(acks).toMatchObject([{ clientMsgNo: message.clientMsgNo, messageSeq: 0 }]);
    // The caption was written later, but the failure brings the picture back to the end of the
    // chat, where it is noticed.
    expect(im.conversationManager.findConversation(group)?.lastMessage).toBe(message);
    task.restart();
    expect(state()).toEqual(['waiting', true]);
    content.url = 'second-try.png';
    task.become('success');
    // The failure had let the caption go, so the second try comes after it.
    expect(textsOn(socket)).toEqual(['caption', 'second-try.png']);
  });

  it('are stopped for good when their message is deleted', async () => {
    const { im, connect, upload, chatManager } = setUp();
    const socket = connect();
    const { message, task } = await upload();
    chatManager.discard(message);
    expect(task.status).toBe('cancelled');
    // discard() leaves the message failed, and #followTask would take a failed message back once
    // its task is processing. So a removed task must not be heard any more.
    task.restart();
    task.become('success');
    expect([socket.sent, im.taskManager.taskMap.size]).toEqual([[], 0]);
  });
});

describe('receiving', () => {
  it('drops repeats, but not the further chunks of a stream', () => {
    const { connect, heard } = setUp();
    const socket = connect();
    // The key of a seen message joins its id and stream_seq, so only the second 1 is a repeat.
    for (const stream_seq of [1, 1, 2]) socket.deliver({ stream_no: 's', stream_seq });
    expect(heard.map(({ streamSeq }) => streamSeq)).toEqual([1, 2]);
  });

  it('survives bad frames, bad payloads and listeners that throw', () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
    const { im, connect, chatManager } = setUp();
    const fail = () => {
      throw new Error('broken');
    };
    im.registerMessageContent(2, () => Object.assign(new Picture(), { decodeJSON: fail }));
    const later = vi.fn();
    // Added before "later", which hears the message only if a throw doesn't end the round.
    chatManager.addMessageListener(fail);
    chatManager.addMessageListener(later);
    const socket = connect();
    socket.receive('{"t":');
    socket.deliver({ payload: { type: 2 } });
    expect(later.mock.lastCall?.[0].content).toMatchObject({ contentType: 0, realContentType: 2 });
    expect(logged).toHaveBeenCalledOnce();
  });

  it('takes commands from command frames only', () => {
    const { connect, chatManager, heard } = setUp();
    const onCommand = vi.fn();
    chatManager.addCommandListener(onCommand);
    const socket = connect();
    const command = { cmd: 'messageRevoke', param: { message_id: 'id1' } };
    // The same command as the payload of a chat message: it has to arrive as unknown content and
    // run nothing.
    socket.deliver({ payload: { type: 99, ...command } });
    socket.receive({ t: 'command', channel_id: 'g1', channel_type: 2, from_uid: 'bo', timestamp: 5, ...command });
    expect(heard.map(({ content }) => content)).toEqual([expect.any(UnknownContent)]);
    expect(onCommand.mock.calls).toMatchObject([[{ content: command, channel: group, fromUID: 'bo' }]]);
  });

  it('fetches message extras page by page', async () => {
    const { im, chatManager } = setUp();
    const all = Array.from({ length: 230 }, (_, at) => Object.assign(new MessageExtra(), { extraVersion: at + 1 }));
    im.config.provider.syncMessageExtraCallback = async (_, version, limit) => all.slice(version, version + limit);
    // Versions 11 to 110, 111 to 210 and 211 to 230: the third page has only 20 entries, which
    // ends the recursion.
    expect(await chatManager.syncMessageExtras(group, 10)).toEqual(all.slice(10));
  });
});
