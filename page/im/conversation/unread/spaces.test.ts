// @vitest-environment node
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { serveSampleData } from '@service/testing/sampleService';
import { expect, it, vi } from 'vitest';
import { PlainTextContent } from '@/imClient/contents';
import { Channel, Message, MessageStatus } from '@/imClient/records';
import { startLiveWindow } from '../testing/liveWindow';

const { acme, blueLab } = SAMPLE_SPACES;
const CHEN = new Channel('chen', 1);
const DESIGN = new Channel('design', 2);
const { service, as } = serveSampleData();

const times = (count: number, ...spaces: string[]) => Array.from({ length: count }, () => spaces).flat();

it.each([
  { name: 'a newer one elsewhere', spaces: [...times(100, acme), blueLab] },
  { name: 'many newer ones elsewhere', spaces: [...times(40, acme), ...times(30, blueLab)] },
  { name: 'others in between', spaces: [...times(70, acme, blueLab), acme] },
])('reads and counts the messages of this space, with $name', async ({ spaces }) => {
  const ann = await as('ann', acme);
  await ann.put('conversation/clearUnread', { channel_id: 'chen', channel_type: 1, unread: 0 });
  for (const [index, space_id] of spaces.entries()) {
    const payload = { type: 1, content: `#${index}`, space_id };
    await service().message({ from: 'chen', channel_id: 'ann', channel_type: 1, payload });
  }
  const unread = spaces.filter((space) => space === acme).length;
  const window = await startLiveWindow(service(), 'ann', { spaceId: acme });
  const { vm, shown } = await window.open(CHEN);

  const fresh = shown().filter(({ messageSeq }) => messageSeq > vm.browseToMessageSeq);
  expect([fresh[0]?.content.conversationDigest, vm.unreadCount]).toEqual(['#0', unread]);

  vm.browseToMessageSeq = fresh[7]?.messageSeq ?? 0;
  await vm.refreshNewMsgCount();
  vm.markUnread();
  expect(window.badge(CHEN)).toBe(unread - 8);
  await vi.waitFor(async () => expect((await ann.conversation('chen'))?.space_unread).toBe(unread - 8));
});

it.each(['ends in a refused message', 'has no record'])(
  'invents no unread messages in a chat that %s',
  async (kind) => {
    await (await as('ann', acme)).put('conversation/clearUnread', { channel_id: 'design', channel_type: 2, unread: 0 });
    const window = await startLiveWindow(service(), 'ann', { spaceId: acme });
    const { conversationManager } = window.im;
    if (kind === 'has no record') conversationManager.conversations = [];
    else {
      const refused = new Message(DESIGN, new PlainTextContent('refused'));
      conversationManager.noteMessage(Object.assign(refused, { send: true, status: MessageStatus.failed }));
    }
    const { vm } = await window.open(DESIGN, 50);
    await vm.markVisibleAsRead();
    expect([vm.unreadCount, vm.needSetUnread]).toEqual([0, false]);
  },
);
