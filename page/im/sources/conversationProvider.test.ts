// @vitest-environment node
import { inspect } from 'node:util';
import { serveSampleData } from '@service/testing/sampleService';
import { expect, it, vi } from 'vitest';
import { PlainTextContent } from '@/imClient/contents';
import { PullMode } from '@/imClient/frames';
import { Channel, type Message, MessageSetting, MessageStatus } from '@/imClient/records';
import { SyncMessageOptions } from '../model/messagePaging';
import { startTestClient } from '../testing/testClient';

/**
 * Runs the source of channel-level REST operations against the sample service, mostly in the group
 * design. A change is checked by asking again, through a new sync or as another user, because the
 * provider itself keeps no result. Injected faults and recorded requests cover refusals and what
 * exactly was sent.
 */
const { service } = serveSampleData();
const design = new Channel('design', 2);
const sequencesOf = (messages: Message[]) => messages.map(({ messageSeq }) => messageSeq);

// The newest message is 130. Without options a page holds 30 messages, from 101; a limit of 0
// falls back to 15, so it begins at 130 - 15 + 1 = 116. The start message belongs to the page in
// both directions: 5 down from 50 end at 46, and 5 up end at 54.
it.each([
  [{}, 101, 130],
  [{ limit: 0 }, 116, 130],
  [{ startMessageSeq: 50, limit: 5, pullMode: PullMode.down }, 46, 50],
  [{ startMessageSeq: 50, limit: 5, pullMode: PullMode.up }, 50, 54],
])('pages with %o from %i to %i', async (fields, first, last) => {
  const { conversationProvider } = await startTestClient(service(), 'ann');
  const page = sequencesOf(await conversationProvider.syncMessages(design, new SyncMessageOptions(fields)));
  // The length is compared too, so a page from 46 to 50 has to hold 5 messages.
  expect([page[0], page.at(-1), page.length]).toEqual([first, last, last - first + 1]);
});

it('shows a receipt, an edit and a revoke to the other side as extras', async () => {
  const [ann, bo] = await Promise.all([startTestClient(service(), 'ann'), startTestClient(service(), 'bo')]);
  const setting = Object.assign(new MessageSetting(), { receiptEnabled: true });
  const sent = await ann.im.chatManager.send(new PlainTextContent('Tuesday'), design, setting);
  // Waits until the service has accepted the message, since the steps below need its final id and
  // sequence.
  await vi.waitFor(() => expect(sent.status).toBe(MessageStatus.normal), 10_000);
  // Starts from version 0 at each call, so that no earlier extra is passed over.
  const extraSeenByBo = async () =>
    (await bo.im.chatManager.syncMessageExtras(design, 0)).find(({ messageID }) => messageID === sent.messageID);

  // If no callback were set, this line would do nothing, and the count of 1 expected below would
  // reveal it.
  await bo.im.config.provider.messageReadedCallback?.(design, [sent]);
  await ann.conversationProvider.editMessage(
    sent.messageID,
    sent.messageSeq,
    'design',
    2,
    '{"type":1,"content":"Friday"}',
  );
  expect(await extraSeenByBo()).toMatchObject({ readedCount: 1, isEdit: true, contentEdit: { text: 'Friday' } });

  // Unescaped, this value would add a second message_id to the query of the revoke. The service
  // has to receive it as one client_msg_no.
  sent.clientMsgNo = 'a&message_id=b';
  await ann.conversationProvider.revokeMessage(sent);
  expect(await extraSeenByBo()).toMatchObject({ revoke: true, revoker: 'ann' });
  expect((await service().requests('message/revoke'))[0]?.query.client_msg_no).toBe('a&message_id=b');

  // A read receipt that fails must not reach the caller as a rejection.
  await service().fault({ path: 'message/readed', status: 500 });
  await expect(bo.im.config.provider.messageReadedCallback?.(design, [sent])).resolves.toBeUndefined();
});

it('sets the unread count, deletes messages, clears the history and deletes the conversation', async () => {
  const ann = await startTestClient(service(), 'ann');
  const provider = ann.conversationProvider;
  const conversation = async () => (await ann.syncConversations()).find(({ channel }) => channel.isEqual(design));
  // A page includes deleted messages, which are only marked, so they are filtered out here.
  const shown = async () => sequencesOf((await provider.syncMessages(design)).filter(({ isDeleted }) => !isDeleted));

  await provider.markConversationUnread(design, 4);
  expect((await conversation())?.unread).toBe(4);
  // A negative count is raised to 0 before it is sent.
  await provider.markConversationUnread(design, -3);
  expect((await conversation())?.unread).toBe(0);

  // An empty list sends nothing, which is why a single DELETE is expected after two calls.
  await provider.deleteMessages([]);
  // The default page starts at 101, so its first two are 101 and 102.
  await provider.deleteMessages((await provider.syncMessages(design)).slice(0, 2));
  expect(await shown()).toEqual(expect.not.arrayContaining([101, 102]));
  expect((await service().requests('message')).filter(({ method }) => method === 'DELETE')).toHaveLength(1);

  // Fetched first, because clearing needs the conversation's last sequence to know how far to go.
  const record = await conversation();
  if (record) await provider.clearConversationMessages(record);
  expect(await shown()).toEqual([]);
  await provider.deleteConversation(design);
  expect(await conversation()).toBeUndefined();
});

it('has neither a count nor a conversation to clear for whoever was removed from the group', async () => {
  const bo = await startTestClient(service(), 'bo');
  const ann = await startTestClient(service(), 'ann');
  // Both clients start before the removal, so bo still holds a client when access ends.
  await ann.channelDataSource.removeSubscribers(design, ['bo']);
  await expect(bo.conversationProvider.markConversationUnread(design, 0)).resolves.toBeUndefined();
  // Forces the refusal that deleteConversation takes as already done. Other failures are thrown
  // on.
  await service().fault({ path: 'conversations/design/2', status: 403 });
  await expect(bo.conversationProvider.deleteConversation(design)).resolves.toBeUndefined();
});

it('logs a failed unread count without the login token', async () => {
  const ann = await startTestClient(service(), 'ann');
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  await service().fault({ path: 'conversation/clearUnread', status: 500 });
  // Unlike a 403, a 500 is logged and then thrown again.
  await expect(ann.conversationProvider.markConversationUnread(design, 0)).rejects.toMatchObject({ status: 500 });
  // Unlimited depth and hidden properties bring out what an error carries inside, such as a
  // request with its headers, which its message alone wouldn't show.
  const logged = inspect(log.mock.calls, { depth: null, showHidden: true });
  expect(logged).toContain('Failed to mark conversation unread:');
  expect(logged).not.toContain(ann.session.token);
});
