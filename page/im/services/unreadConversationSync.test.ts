// @vitest-environment node
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { serveSampleData } from '@service/testing/sampleService';
import { expect, it, onTestFinished, vi } from 'vitest';
import { subscribeBus } from '@/framework/app/bus';
import { Channel } from '@/imClient/records';
import { startTestClient } from '../testing/testClient';
import { applyUnreadConversationUpdate } from './unreadConversationSync';

const { service } = serveSampleData();
const spaceId = SAMPLE_SPACES.acme;

it('moves a count and other changes to the other windows of the same account and space, unless those know of a later message', async () => {
  const ann = await startTestClient(service(), 'ann', { spaceId });
  const other = await startTestClient(service(), 'ann', { spaceId, windowOf: ann });
  await other.syncConversations();
  const counts: number[] = [];
  other.im.conversationManager.addConversationListener(({ unread }) => counts.push(unread));
  other.unreadSync.subscribe((update) => applyUnreadConversationUpdate(update, other));

  const update = { accountId: 'ann', spaceId, channelId: 'design', channelType: 2, unread: 5 };
  const ignored = [{ accountId: 'bo' }, { spaceId: '' }, { channelId: 'unknown' }, { upToSeq: 129 }];
  for (const change of [...ignored, { upToSeq: 130 }, { unread: -1 }]) ann.unreadSync.publish({ ...update, ...change });
  await vi.waitFor(() => expect(counts).toEqual([5, 0]), 10_000);

  const outdated = vi.fn();
  onTestFinished(subscribeBus('vz:outdated', outdated));
  const cleared = { channelID: 'launch', channelType: 2, upToSeq: 3 };
  ann.unreadSync.publish({ accountId: 'ann', spaceId: SAMPLE_SPACES.blueLab, cleared });
  for (const accountId of ['bo', 'ann']) ann.unreadSync.publish({ accountId, spaceId, event: 'vz:outdated' });
  await vi.waitFor(() => expect(outdated).toHaveBeenCalledOnce(), 10_000);
  const isCleared = (messageSeq: number) =>
    other.im.conversationManager.isCleared({ channel: new Channel('launch', 2), messageSeq });
  expect([isCleared(3), isCleared(4)]).toEqual([true, false]);

  ann.close();
  expect(() => ann.unreadSync.publish(update)).not.toThrow();
});
