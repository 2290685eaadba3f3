// @vitest-environment node
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { serveSampleData } from '@service/testing/sampleService';
import { expect, it, vi } from 'vitest';
import { startTestClient } from '../testing/testClient';
import { applyUnreadConversationUpdate } from './unreadConversationSync';

const { service } = serveSampleData();
const spaceId = SAMPLE_SPACES.acme;

it('moves a count to the other windows of the same account and space, unless they know of a later message', async () => {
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

  ann.close();
  expect(() => ann.unreadSync.publish(update)).not.toThrow();
});
