/*
 * Renders a `ConversationSurface` in a signed-in test app and checks it through the DOM, the
 * host's callbacks and spies on the runtime. `show` prepares a channel with two messages, starts a
 * chat client that connects to nothing, and answers once the view is bound. The tests then act
 * through that view as a host would, or press what is on the screen.
 */
import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { bus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { ManagedChatClient } from '@/framework/chatClient/managedChatClient';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import { i18n } from '@/framework/text/i18n';
import { ConversationProvider } from '@/im/sources/conversationProvider';
import { DataSourceModule } from '@/im/sources/DataSourceModule';
import { setImChannelInfoCache } from '@/imClient/cache/channelInfo';
import { PlainTextContent } from '@/imClient/contents';
import { Channel, ConversationAction, Message, ReminderType } from '@/imClient/records';
import { ImageContent } from '@/messages/images/imageContent';
import { TextCell } from '@/messages/text/textCells';
import { resetLocale } from '../../test/texts';
import type { ConversationHandle } from './ConversationHandle';
import { ConversationSurface, type ConversationSurfaceProps } from './ConversationSurface';
import { HandlerType } from './contracts';

let chats = 0;

beforeEach(() => {
  signInApp({ uid: 'ann', token: 'token' });
  new DataSourceModule().init();
  vi.spyOn(ZERuv.apiClient, 'request').mockResolvedValue({ status: 200, headers: new Headers(), data: {} });
});

afterEach(() => {
  // Unmounting comes first, because a closing view reports its draft and unread state, and that
  // has to meet the stubbed request and the signed-in app.
  cleanup();
  vi.restoreAllMocks();
  resetApp();
});

/** A new chat each time, since drafts and replies outlive their views. It holds two messages. */
async function show(props: Partial<ConversationSurfaceProps> = {}, failure?: Error) {
  const channel = new Channel(`peer-${++chats}`, 1);
  const [first, second] = [1, 2].map((messageSeq) =>
    Object.assign(new Message(channel, new PlainTextContent(`text ${messageSeq}`)), {
      fromUID: 'ann',
      messageSeq,
      messageID: `id-${messageSeq}`,
      clientMsgNo: `no-${messageSeq}`,
    }),
  ) as [Message, Message];
  const loading = vi.spyOn(ConversationProvider.prototype, 'syncMessages').mockResolvedValue([first, second]);
  // Replaces the resolved answer, so that the first load fails and no message row is expected
  // below.
  if (failure) loading.mockRejectedValue(failure);
  const nothing = async () => {};
  const client = new ManagedChatClient(
    { connect: nothing, disconnect: nothing },
    { openConversation: async (opened) => ({ channel: opened }), closeConversation: nothing },
  );
  await client.start({});
  const unbind = vi.fn();
  const bind = vi.fn((_: ConversationHandle) => unbind);
  // `props` is spread last, so a test's own channel is the one on show. The two messages and the
  // returned `channel` still belong to the numbered peer.
  const shown = render(
    <ConversationSurface client={client} channel={channel} bindConversationContext={bind} {...props} />,
  );
  await vi.waitFor(() => expect(shown.container.querySelectorAll('[data-message-seq]')).toHaveLength(failure ? 0 : 2));
  // With a failure the wait for 0 rows is over at once, so it is this one that tells that the view
  // has been mounted.
  await vi.waitFor(() => expect(bind).toHaveBeenCalled());
  const [view] = bind.mock.calls[0] as [ConversationHandle];
  return { ...shown, channel, view, unbind, first, second };
}

test('an auxiliary view takes no role, and a view that leaves late takes none away', async () => {
  const older = await show();
  const newer = await show();
  (await show({ mode: 'auxiliary' })).unmount();
  // The older view goes while the newer one has the main role, so its leaving must not clear
  // `openChannel`.
  older.unmount();
  expect(older.unbind).toHaveBeenCalledOnce();
  expect(ZERuv.shared.openChannel).toBe(newer.channel);
  newer.unmount();
  expect(ZERuv.shared.openChannel).toBeUndefined();
});

test('an initial compose is written once, and never over a draft', async () => {
  const onInitialComposeStateChange = vi.fn();
  const initialCompose = { requestId: 'r1', text: 'please sum up' };
  const { container } = await show({ conversationProps: { initialCompose, onInitialComposeStateChange } });
  expect(container.querySelector('[role=textbox]')?.textContent).toBe('please sum up');

  // `onContext` runs in a layout effect, so this text is in the composer, or waiting for it,
  // before the initial compose is tried.
  const typeFirst = (view: ConversationHandle) => view.insertText('mine');
  const other = await show({
    conversationProps: { initialCompose, onInitialComposeStateChange, onContext: typeFirst },
  });
  expect(other.container.querySelector('[role=textbox]')?.textContent).toBe('mine');
  // Both views get the request `r1`. Each view remembers only the ids it has consumed itself, so
  // the second one tries again and fails because of the text that is already there.
  expect(onInitialComposeStateChange.mock.calls).toEqual([
    ['r1', 'prepared', undefined],
    ['r1', 'failed', 'draft-conflict'],
  ]);
});

test('an initial compose that is left unsent is kept as the draft', async () => {
  const store = vi.spyOn(ZERuv.dataSource.channelDataSource, 'conversationExtraUpdate');
  (await show({ conversationProps: { initialCompose: { requestId: 'r1', text: 'please sum up' } } })).unmount();
  // The view sends its draft off without waiting for the answer, so the call may come after
  // `unmount` has returned.
  await vi.waitFor(() => expect(store.mock.lastCall?.[0].draft).toBe('please sum up'));
});

test('editing begins from the text as it was last edited', async () => {
  const { view, first } = await show();
  // The record keeps `text 1` as its original content, so `corrected` can only come from the edit.
  Object.assign(first.remoteExtra, { isEdit: true, contentEdit: new PlainTextContent('corrected') });
  act(() => view.reply(first, HandlerType.edit));
  await vi.waitFor(() => expect(document.querySelector('.vz-reply-bar')?.textContent).toContain('corrected'));
  expect(screen.getByRole('textbox').textContent).toBe('corrected');
});

test('a message that is asked for is not hidden by the expanded composer, which keeps text and focus', async () => {
  const { container, view } = await show();
  act(() => view.insertText('half a thought'));
  act(() => screen.getByRole('button', { name: 'Expand message box' }).click());
  const messages = container.querySelector('.vz-conversation-view__messages');
  expect(messages).not.toBeVisible();
  // `locateMessage` collapses the composer before it looks for the message, and the messages are
  // hidden only while the composer is expanded.
  await act(async () => view.locateMessage(1));
  expect(messages).toBeVisible();
  expect(screen.getByRole('textbox')).toHaveFocus();
  expect(screen.getByRole('textbox')).toHaveTextContent('half a thought');
});

test('a draft that changes on another device leaves the focus where the user is writing', async () => {
  const { conversationManager } = currentImRuntime();
  const channel = new Channel('phone', 1);
  const conversation = conversationManager.createEmptyConversation(channel);
  // Set before the view is shown, so that the composer starts out with this draft and the later
  // change has something to replace.
  conversation.remoteExtra.draft = 'half';
  const { view } = await show({ channel });
  const [field, other] = [screen.getByRole('textbox'), document.body.appendChild(document.createElement('input'))];
  // The input is appended to the body by hand, so `cleanup` would not take it away.
  onTestFinished(() => other.remove());
  other.focus();
  conversation.remoteExtra.draft = 'half a thought';
  act(() => conversationManager.notifyConversationListeners(conversation, ConversationAction.update));
  expect(field).toHaveTextContent('half a thought');
  expect(other).toHaveFocus();
  // The counterpart: a text restored through the view was asked for here, so it does take the
  // focus.
  act(() => view.restoreDraft('asked for'));
  expect(field).toHaveFocus();
});

test('a change of language also reaches what the messages word themselves', async () => {
  ZERuv.messageManager.registerMessageFactor(() => TextCell);
  const { second } = await show();
  const quoted = { messageID: 'q', messageSeq: 9, fromUID: 'bo', fromName: 'Bo', content: new ImageContent() };
  // Setting the reply on the record does not draw its row again, so the event below is used to
  // bring that about.
  second.content.reply = quoted;
  act(() => bus.emit('emoji-manifest-updated'));
  await screen.findByText('[Image]');
  // Registered before the switch, so the language is put back even if the last expectation fails.
  onTestFinished(resetLocale);
  act(() => i18n.setLocale('zh-CN', { persist: false }));
  await screen.findByText('[图片]');
});

test('a disbanded group whose messages could not be loaded offers to try again', async () => {
  const channel = new Channel('gone', 2);
  // The cached record is enough to close the conversation. The notice about it and the retry for
  // the failed load must then both be there, as neither replaces the other.
  setImChannelInfoCache(currentImRuntime(), { channel, title: 'Gone', orgData: { status: 2 } });
  await show({ channel }, new Error('offline'));
  await screen.findByText('This group has been disbanded. You can no longer send messages.');
  await screen.findByRole('button', { name: 'Retry' });
});

test('the host hears of a message that no composer held', async () => {
  const onMessageSent = vi.fn();
  const { view } = await show({ conversationProps: { onMessageSent } });
  // Goes through the view's own `sendMessage`, past the composer. Expecting exactly one call also
  // rules out a double report.
  await act(() => view.sendMessage(new PlainTextContent('sticker')));
  expect(onMessageSent).toHaveBeenCalledOnce();
});

test('a reminder whose message is gone ends with the attempt to go there', async () => {
  const { conversationManager, reminderManager } = currentImRuntime();
  const { channel } = await show();
  // Position 50 lies outside what the stubbed load answers, which is 1 and 2 each time, so the
  // search for it finds nothing.
  const place = { channel, messageID: 'gone', messageSeq: 50, isLocate: true };
  const reminder = { ...place, reminderID: 7, reminderType: ReminderType.joinRequest, version: 1, done: false };
  vi.spyOn(reminderManager, 'remindersOf').mockReturnValue([reminder]);
  const done = vi.spyOn(reminderManager, 'done').mockResolvedValue();
  // The view is already open when the conversation comes into being. The event after it gets the
  // view drawn again, now with the button for the reminder.
  act(() => void conversationManager.createEmptyConversation(channel));
  act(() => bus.emit('emoji-manifest-updated'));
  (await screen.findByRole('button', { name: 'Go to the request to join' })).click();
  await vi.waitFor(() => expect(done).toHaveBeenCalledWith([7]));
});

test('another feature can end multi-select', async () => {
  const onSelectionStateChange = vi.fn();
  const { view, first } = await show({ conversationProps: { onSelectionStateChange } });
  view.setEditOn(true);
  view.checkeMessage(first, true);
  await vi.waitFor(() => expect(onSelectionStateChange).toHaveBeenLastCalledWith({ editOn: true, checkedCount: 1 }));
  // The view listens for this from its mounting on and ends the selection. The count must fall to
  // 0 too, so no tick is left over for the next time.
  bus.emit('vz:exit-multiple-mode');
  await vi.waitFor(() => expect(onSelectionStateChange).toHaveBeenLastCalledWith({ editOn: false, checkedCount: 0 }));
});

// The second value lists the texts of each message that was sent. With 1 revoked there is one send
// that holds only `text 2`; with 2 revoked there is none.
test.each([
  [1, [['text 2']]],
  [2, []],
])('a merged forward leaves out the %i that were revoked while the user chose', async (revoked, forwarded) => {
  const { view, first, second } = await show();
  // Only the arguments of the call matter here, so the send itself may fail.
  const send = vi.spyOn(currentImRuntime().chatManager, 'send').mockRejectedValue(new Error('not needed'));
  const showConversationSelect = vi.fn();
  ZERuv.shared.baseContext = { ...Object(), showConversationSelect };
  view.setEditOn(true);
  for (const message of [first, second]) view.checkeMessage(message, true);
  (await screen.findByTestId('multiselect-mergeforward-btn')).click();

  // Revoked after the chooser has opened and before it answers, so the forward has to look at the
  // messages again when it sends. `slice(0, 1)` takes `text 1` alone.
  for (const message of [first, second].slice(0, revoked)) message.remoteExtra.revoke = true;
  // The chooser's first argument is the callback for the picked channels. Calling it plays the
  // user's choice.
  await showConversationSelect.mock.calls[0]?.[0]([new Channel('elsewhere', 2)]);
  const texts = send.mock.calls.map(([content]) => JSON.stringify(content.encodeJSON()).match(/text \d/g));
  expect(texts).toEqual(forwarded);
  // Multi-select ends in both cases, also when nothing was left to send.
  expect(view.editOn()).toBe(false);
});
