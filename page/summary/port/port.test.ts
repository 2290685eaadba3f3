import { afterEach, describe, expect, it, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { resetApp, signInApp } from '@/framework/testing/testApp';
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
  const section = (length: number) => `## ${'x'.repeat(length - 3)}`;
  const lengthsOf = (text: string) => splitSummaryText(text).map(({ length }) => length);

  it('is one message while it fits, and ends with the signature', () => {
    const text = `${section(2000)}\n${section(1000)}`;
    expect(splitSummaryText(text)).toEqual([`${section(2000)}\n\n${section(1000)}\n\n${SIGNATURE}`]);
  });

  const signed = 2 + SIGNATURE.length;
  it.each([
    ['between sections', `${section(3000)}\n${section(3000)}`, [3000, 3000 + signed]],
    [
      'between paragraphs where there are no sections',
      `${'a'.repeat(3000)}\n\n\n${'b'.repeat(3000)}`,
      [3000, 3000 + signed],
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
    ZERuv.shared.baseContext = { ...Object(), showConversationSelect };
    signInApp({ uid: 'ann', token: 't', spaceId: 'acme' });
    const onError = vi.fn();
    legacySummaryMessagingPort.requestForward({ content: 'Text', title: 'To', onComplete: vi.fn(), onError });
    ZERuv.shared.currentSpaceId = 'lab';
    showConversationSelect.mock.calls[0]?.[0]([new Channel('bo', 1)]);
    await vi.waitFor(() => expect(onError).toHaveBeenCalledExactlyOnceWith(new SummaryForwardContextExpiredError()));
    expect(send).not.toHaveBeenCalled();
  });
});

describe('the notice that a summary is finished', () => {
  const { PROCESSING, COMPLETED } = TaskStatus;
  const sources = ['launch', 'design', 'launch'].map((source_id) => ({
    source_type: SourceType.GROUP_CHAT,
    source_id,
  }));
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
    localStorage.setItem(`summary-group-tip:v1:${other.task_id}`, '["launch"]');
    expect(await notify(other, PROCESSING)).toEqual(['design']);
  });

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
    expect(send).toHaveBeenCalledTimes(2);
    let steps = 0;
    expect(await notify(task, PROCESSING, { isActive: () => steps++ === 0 })).toEqual(['launch']);
  });
});
