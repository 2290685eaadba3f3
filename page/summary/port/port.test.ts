/*
 * Checks how a summary is split and guarded when it is forwarded, and which groups hear that one
 * is finished. Most tests of the notice run sendGroupSummaryCompletionTips with a small fake
 * runtime and collect the groups that it tells. The last one goes through the port itself with a
 * fake session, to see what a group's answer does to the list of chats and the unsent messages.
 * Sent tips are remembered by task, so each case takes a new task id.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { getCurrentImConversationStore } from '@/chat/store/conversationStore';
import { group, startFakeSession } from '@/chat/testing/fakeSession';
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { safeLocalStorage } from '@/framework/session/safeStorage';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import { UnsentStore } from '@/im/conversation/sending/unsentStore';
import { pageScope } from '@/im/model/imScope';
import { Channel } from '@/imClient/records';
import { taskOf } from '../detail/testing/task';
import { SourceType, type SummaryTask, TaskStatus } from '../service/records';
import { markAgentSummaryNotificationEligible } from './agentEligibility';
import { sendGroupSummaryCompletionTips } from './completionTips';
import { legacySummaryMessagingPort, SummaryForwardContextExpiredError } from './legacySummaryMessagingPort';
import { splitSummaryText } from './splitSummaryText';

afterEach(() => resetApp());

describe('a forwarded summary', () => {
  const SIGNATURE = '---\n_by Zuno AI Summary_';
  // The heading mark and its space count too: section(3000) is 3 characters and 2997 times "x".
  const section = (length: number) => `## ${'x'.repeat(length - 3)}`;
  const lengthsOf = (text: string) => splitSummaryText(text).map(({ length }) => length);

  it('is one message while it fits, and ends with the signature', () => {
    // The single line break between the sections comes back as a blank line, and another blank
    // line precedes the signature: 2000 + 2 + 1000 + 2 + 24 make 3028 characters, still one
    // message.
    const text = `${section(2000)}\n${section(1000)}`;
    expect(splitSummaryText(text)).toEqual([`${section(2000)}\n\n${section(1000)}\n\n${SIGNATURE}`]);
  });

  // The blank line takes 2 characters and the signature 24, so a last part that has room for them
  // grows by 26.
  const signed = 2 + SIGNATURE.length;
  // Lengths are in UTF-16 units. An emoji takes two, so 4501 of them make 9002, cut into 4500,
  // 4500 and 2. In the list, 3 + 2 + 4 + 2000 make 2009, which stay together. The 4490 letters
  // would reach 4516 with the signature, so it becomes a message of its own.
  it.each([
    ['between sections', `${section(3000)}\n${section(3000)}`, [3000, 3000 + signed]],
    [
      'between paragraphs where there are no sections',
      `${'a'.repeat(3000)}\n\n\n${'b'.repeat(3000)}`,
      [3000, 3000 + signed],
    ],
    [
      'never before what belongs to a list',
      `${'a'.repeat(3000)}\n\n- b\n\n  - ${'c'.repeat(2000)}`,
      [3000, 2009 + signed],
    ],
    ['within a paragraph that is too long, but never within a character', '😀'.repeat(4501), [4500, 4500, 2 + signed]],
    ['before a signature that no longer fits', 'a'.repeat(4490), [4490, SIGNATURE.length]],
    ['into nothing when it is blank', ' \n\n ', []],
  ])('is cut %s', (_, text, lengths) => {
    expect(lengthsOf(text)).toEqual(lengths);
  });

  it('isn’t sent once the space has changed', async () => {
    const send = vi.spyOn(currentImRuntime().chatManager, 'send');
    const showConversationSelect = vi.fn<(onFinished: (channels: Channel[]) => void) => void>();
    // Object() has the type any, so spreading it lets one method pass for the whole context.
    ZERuv.shared.baseContext = { ...Object(), showConversationSelect };
    signInApp({ uid: 'ann', token: 't', spaceId: 'acme' });
    const onError = vi.fn();
    legacySummaryMessagingPort.requestForward({ content: () => 'Text', title: 'To', onComplete: vi.fn(), onError });
    // The space changes after requestForward has made its check and before a chat is chosen.
    ZERuv.shared.currentSpaceId = 'lab';
    // The first argument of the recorded call is the picker's callback, and calling it plays the
    // user's choice.
    showConversationSelect.mock.calls[0]?.[0]([new Channel('bo', 1)]);
    await vi.waitFor(() => expect(onError).toHaveBeenCalledExactlyOnceWith(new SummaryForwardContextExpiredError()));
    expect(send).not.toHaveBeenCalled();
  });
});

describe('the notice that a summary is finished', () => {
  const { PROCESSING, COMPLETED } = TaskStatus;
  // "launch" stands here twice, so that a group named by two sources is seen to get one notice.
  const sources = ['launch', 'design', 'launch'].map((source_id) => ({
    source_type: SourceType.GROUP_CHAT,
    source_id,
  }));
  // Counts up for the whole block, so that no case meets a task that another has already
  // announced.
  let lastTaskId = 1000;
  const newTask = (change: Partial<SummaryTask> = {}) => taskOf({ task_id: ++lastTaskId, sources, ...change });

  async function notify(task: SummaryTask, previous: TaskStatus | undefined, runtime = {}) {
    const told: string[] = [];
    await sendGroupSummaryCompletionTips(previous, task, 'ann', {
      isActive: () => true,
      isDisbanded: () => false,
      send: async ({ channelID }) => told.push(channelID),
      ...runtime,
    });
    return told;
  }

  it('goes to each group once, also after a reload', async () => {
    const task = newTask();
    expect(await notify(task, PROCESSING)).toEqual(['launch', 'design']);
    expect(await notify(task, PROCESSING)).toEqual([]);
    const other = newTask();
    // Leaves the storage as another window would, for a task that this page hasn't handled. Only
    // the stored list can make it skip "launch".
    localStorage.setItem(`summary-group-tip:v1:${other.task_id}`, '["launch"]');
    expect(await notify(other, PROCESSING)).toEqual(['design']);
  });

  // Each row fails on one condition: the creator isn't "ann", the status hasn't changed, an unseen
  // task has no mark, the status isn't completed, or no source is a group.
  it.each([
    ['somebody else’s', newTask({ creator_id: 'bo' }), PROCESSING],
    ['one that was finished before', newTask(), COMPLETED],
    ['one that nobody saw unfinished', newTask(), undefined],
    ['a failed one', newTask({ status: TaskStatus.FAILED }), PROCESSING],
    [
      'one of a direct chat',
      newTask({ sources: [{ source_type: SourceType.DIRECT_MESSAGE, source_id: 'bo' }] }),
      PROCESSING,
    ],
  ])('isn’t sent for %s', async (_, task, previous) => {
    expect(await notify(task, previous)).toEqual([]);
  });

  it('is sent once for a task that was made here within ten minutes', async () => {
    // The clock is faked before the marks are made, so that they carry its time. The previous
    // status is undefined in both calls, which leaves the decision to the mark: 600,001 ms is one
    // more than its lifetime.
    vi.useFakeTimers();
    const [task, late] = [newTask(), newTask()];
    for (const { task_id } of [task, late]) markAgentSummaryNotificationEligible(task_id);
    expect(await notify(task, undefined)).toEqual(['launch', 'design']);
    vi.advanceTimersByTime(600_001);
    expect(await notify(late, undefined)).toEqual([]);
  });

  it('is tried again after a failure, and stops with the space', async () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    const task = newTask();
    const send = vi.fn(async () => {
      throw new Error('offline');
    });
    await notify(task, PROCESSING, { send });
    // A failure doesn't end the loop, so each of the two groups gets one attempt.
    expect(send).toHaveBeenCalledTimes(2);
    let steps = 0;
    // isActive is asked before each group. It holds for "launch" and no longer for "design". That
    // "launch" is told at all shows that the failed attempt took its mark back.
    expect(await notify(task, PROCESSING, { isActive: () => steps++ === 0 })).toEqual(['launch']);
  });

  // Code 1 is the success and 11 a refusal. last is the text expected at the end of the chat, left
  // empty where the notice itself should stand there.
  it.each([
    ['is taken back, also from what a reload would send,', 11, 'text 1'],
    ['stands in the list of chats', 1, ''],
  ])('%s when the group answers %i', async (_, reasonCode, last) => {
    const { connect, conversation, syncs, settle } = startFakeSession();
    const store = getCurrentImConversationStore();
    const unsent = new UnsentStore(pageScope, { storage: safeLocalStorage });
    unsent.start();
    const socket = connect();
    store.retain();
    await syncs[0]?.answer([conversation(group('launch'))]);
    socket.deliver({ channel_id: 'launch' });
    const task = newTask({ sources: [{ source_type: SourceType.GROUP_CHAT, source_id: 'launch' }] });
    await legacySummaryMessagingPort.notifySummaryCompleted(PROCESSING, task);
    // The notice has gone out once and counts as unsent until the group answers.
    expect([socket.sent.length, unsent.hasMessages]).toEqual([1, true]);
    for (const frame of socket.sent) socket.acknowledge(frame, reasonCode === 1 ? 2 : 0, reasonCode);
    await settle();
    // After a refusal the earlier message is the chat's last one again. After a success it is the
    // notice, recognised by its content type. In both cases nothing is left to send.
    expect(store.conversations[0]?.lastMessage?.content).toMatchObject(last ? { text: last } : { contentType: 2000 });
    expect(unsent.hasMessages).toBe(false);
    unsent.stop();
    store.dispose();
  });
});
