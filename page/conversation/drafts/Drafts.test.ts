/*
 * Plays views of a chat against real `Drafts`, `ExtraRecord` and `ConversationVM` objects, with a
 * stubbed service call, a hand-made composer and fake timers. `open` mounts a view and hands back
 * what a user can do in it, while `written` lets queued work run and lists the drafts the service
 * has been sent. Opening the same conversation twice gives two views of one page draft, because
 * that draft is kept by channel ID and not by view. The other window is played by writing its
 * record into `localStorage`.
 */
import { afterEach, beforeEach, expect, type MockInstance, onTestFinished, test, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import { ConversationVM } from '@/im/conversation/ConversationVM';
import { DataSourceModule } from '@/im/sources/DataSourceModule';
import { Channel, ImConversation } from '@/imClient/records';
import { ComposerLink } from '../ComposerLink';
import { VirtualGeometry } from '../list/VirtualGeometry';
import { composeRecoveryStore } from '../recovery/recoveryStore';
import { Drafts } from './Drafts';
import { ExtraRecord } from './ExtraRecord';
import { draftOf, hasDraftsHereOnly } from './ownDrafts';

/**
 * Not reset between tests: page drafts live in a module-level map by channel ID, so a repeated ID
 * would inherit the text of an earlier test.
 */
let chats = 0;
let store: MockInstance;

beforeEach(() => {
  vi.useFakeTimers();
  signInApp({ uid: 'ann', token: 'token' });
  new DataSourceModule().init();
  // An answer without a version leaves the version of the conversation's `remoteExtra` as it was.
  store = vi.spyOn(ZERuv.dataSource.channelDataSource, 'conversationExtraUpdate').mockResolvedValue({});
});

afterEach(() => {
  vi.useRealTimers();
  composeRecoveryStore.clearAll();
  localStorage.clear();
  vi.restoreAllMocks();
  resetApp();
});

function newChat(storedDraft = ''): ImConversation {
  const conversation = new ImConversation(currentImRuntime(), new Channel(`group-${++chats}`, 2));
  conversation.remoteExtra.draft = storedDraft;
  return conversation;
}

/** Without a stored draft the list of chats doesn't know the chat yet. */
function open(storedDraft?: string, conversation = newChat(storedDraft)) {
  const { channel } = conversation;
  const key = channel.channelID;
  const vm = new ConversationVM(channel);
  const listed = vi.spyOn(vm, 'currentConversation', 'get');
  listed.mockReturnValue(storedDraft === undefined ? undefined : conversation);

  const link = new ComposerLink();
  const drafts = new Drafts(key, new ExtraRecord(key, vm, new VirtualGeometry(vm)), link, vm, () => {});
  // `Object()` is typed `any`, and spreading it makes the whole literal `any`, so a partial
  // composer is accepted.
  const composer = {
    ...Object(),
    isLive: true,
    typed: drafts.toRestore(),
    sending: [] as string[],
    text: () => composer.typed,
    files: [] as File[],
    getAttachmentFiles: () => composer.files,
    // Doesn't call `onEdit`, so a text taken over from elsewhere doesn't count as typed here.
    restoreDraft: (text: string) => Object.assign(composer, { typed: text }),
    // Once this is 0, the next `#keep` drops the composer from those that may be sending.
    pendingPreEnqueueCount: () => composer.sending.length,
    pendingPreEnqueueDrafts: () => composer.sending.map((draftText: string) => ({ draftText })),
  };
  link.connect(composer, '');
  return {
    drafts,
    conversation,
    composer,
    type(text: string) {
      composer.typed = text;
      drafts.onEdit();
    },
    // The text moves to `sending` before the editor is emptied, so it stays part of the draft.
    // Call it on the view, since it needs `this`.
    send() {
      composer.sending = [composer.typed];
      this.type('');
    },
    // What couldn't be sent has to be in the recovery store before the send settles, because
    // settling rebuilds the draft from there.
    settle(leftover = '') {
      const rest = { channelKey: key, attemptId: key, draftText: leftover, inlineAttachments: [], topAttachments: [] };
      if (leftover) composeRecoveryStore.add({ ...Object(), ...rest });
      composer.sending = [];
      drafts.onSendSettled('see this');
    },
    close() {
      composer.isLive = false;
      void drafts.save();
    },
    // From here on `ExtraRecord` falls back on the conversation it saw listed last.
    changeSpace: () => listed.mockReturnValue(undefined),
  };
}

/**
 * Advancing by 0 ms runs pending promises without ending the pause of 1000 ms. The list grows over
 * the whole test.
 */
async function written(): Promise<string[]> {
  await vi.advanceTimersByTimeAsync(0);
  return store.mock.calls.map(([{ draft }]) => draft);
}

test('a draft that was not touched outlasts a change of space, and a list that has not come yet', async () => {
  const { drafts, changeSpace } = open('half a thought');
  changeSpace();
  void drafts.save();
  void open().drafts.save();
  expect(await written()).toEqual(['half a thought']);
});

test("another device's newer draft outlasts a chat that was written in before", async () => {
  const { drafts, conversation, type } = open('mine');
  type('');
  void drafts.save();
  // The write must be answered before the other draft is put in, since the answer assigns its own
  // draft to `remoteExtra`.
  await written();
  conversation.remoteExtra.draft = 'theirs';
  void drafts.save();
  expect(await written()).toEqual(['', 'theirs']);
});

test('whoever types without a pause loses a second at most, and the service hears of the pause', async () => {
  const { conversation, type } = open('');
  // Each keystroke comes 100 ms after the last and so restarts the pause of 1000 ms, while the
  // throttled keeping goes on.
  for (let tenths = 1; tenths <= 35; tenths++) {
    type('x'.repeat(tenths));
    await vi.advanceTimersByTimeAsync(100);
  }
  // Of 35 characters more than 25 must be kept, so fewer than ten keystrokes, or one second, are
  // missing.
  expect([draftOf(conversation).length > 25, await written()]).toEqual([true, []]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(await written()).toEqual(['x'.repeat(35)]);

  type('for ann only');
  await vi.advanceTimersByTimeAsync(1000);
  signInApp({ uid: 'bo', token: 'other' });
  // With the service's draft emptied, only ann's local record could still supply a text, and bo
  // must not see it.
  conversation.remoteExtra.draft = '';
  expect(draftOf(conversation)).toBe('');
});

/** Another window was shown the draft, and has then stored these one after the other. It may have sent the last. */
test.each<[string, { typed?: string; file?: boolean; stored: string[]; sent?: string }, editor: string, draft: string]>(
  [
    ['continued and cleared a text that only stands here', { stored: ['see this now', ''] }, '', ''],
    ['corrected and sent one that only stands here', { stored: ['see that', ''], sent: 'see that' }, '', ''],
    ['sent what was typed here', { typed: 'meet at', stored: [''], sent: 'meet at' }, '', ''],
    ['continued and sent it', { typed: 'meet at', stored: ['meet at five', ''], sent: 'meet at five' }, '', ''],
    ['corrected and sent it', { typed: 'met at five', stored: ['meet at five', ''], sent: 'meet at five' }, '', ''],
    ['continued it', { typed: 'meet at', stored: ['meet at five'] }, 'meet at', 'meet at five'],
    ['cleared what was typed here', { typed: 'meet at', stored: ['meet', ''] }, 'meet at', 'meet at'],
    ['sent something else instead', { typed: 'meet at', stored: ['no', ''], sent: 'no' }, 'meet at', 'meet at'],
    ['written something else instead', { typed: 'meet at', stored: ['no'] }, 'meet at', 'meet at'],
    [
      'sent it without its picture',
      { typed: 'meet at', file: true, stored: [''], sent: 'meet at' },
      'meet at',
      'meet at',
    ],
  ],
)('another window has %s', async (_, { typed, file, stored, sent }, editor, draft) => {
  const { drafts, conversation, composer, type, close } = open('see this');
  onTestFinished(drafts.watch());
  if (typed) type(typed);
  if (file) composer.files = [new File([], 'a.png')];
  // Long enough for the typed text to be kept and sent after the pause, so that the other window
  // starts from a stored draft.
  await vi.advanceTimersByTimeAsync(2000);
  const key = `zuno.draft:ann/${conversation.channel.channelID}:2`;
  for (const [at, text] of stored.entries()) {
    const isLast = at === stored.length - 1;
    const known = [conversation.remoteExtra.draft];
    // Only the last record carries `sent`; for earlier ones it is undefined, which
    // `JSON.stringify` leaves out.
    const newValue = JSON.stringify({ texts: { '': text }, known, space: '', sent: isLast ? sent : undefined });
    localStorage.setItem(key, newValue);
    // Browsers raise `storage` only in the other windows, so the event has to be dispatched by
    // hand.
    window.dispatchEvent(new StorageEvent('storage', { key, newValue }));
  }
  close();
  // With "meet at" here and "meet at five" stored there, the editor stays as it is, and closing
  // keeps the longer text because nothing was edited since.
  expect([composer.typed, draftOf(conversation)]).toEqual([editor, draft]);
});

test('a text that the service could not be told of lies only here, until it is stored after all', async () => {
  store.mockRejectedValueOnce(new Error('offline'));
  const { conversation, type, close } = open('');
  // `written` is awaited only to let requests finish; its array is truthy even when empty, so the
  // second operand is the answer.
  const liesOnlyHere = async () => (await written()) && hasDraftsHereOnly('ann');
  type('half a thought');
  expect(await liesOnlyHere()).toBe(false);
  // Closing sends the first request, which is refused, and `write` then marks the record as
  // failed.
  close();
  expect(await liesOnlyHere()).toBe(true);
  void open('', conversation).drafts.save();
  expect(await liesOnlyHere()).toBe(false);
});

test('what is being sent is a draft for everybody but this page, until it is sent', async () => {
  const first = open('');
  first.type('see this');
  first.send();
  first.close();
  expect(await written()).toEqual(['see this']);

  const second = open('see this', first.conversation);
  // The stored draft equals what the page stored last, so `toRestore` answers with the page's
  // typed text, which sending had emptied.
  expect(second.composer.typed).toBe('');
  second.type('and that');
  second.close();
  expect(await written()).toEqual(['see this', 'see this\nand that']);
  // The first view is closed, so its empty editor isn't read again: "see this" drops out and the
  // second view's "and that" remains.
  first.settle();
  expect(await written()).toEqual(['see this', 'see this\nand that', 'and that']);
  expect(open('and that', first.conversation).composer.typed).toBe('and that');
});

test.each([
  ['all went out', '', ''],
  ['the text stayed behind', 'see this', 'see this'],
])('the draft of a send that ends in another space, when %s', async (_, leftover, draft) => {
  const notify = vi.spyOn(currentImRuntime().conversationManager, 'notifyConversationListeners');
  const view = open('');
  view.type('see this');
  view.send();
  view.close();
  expect(await written()).toEqual(['see this']);

  view.changeSpace();
  // Writes made while the chat was listed may have notified already; only those after the change
  // count.
  notify.mockClear();
  view.settle(leftover);
  // With a leftover the rebuilt draft is again "see this", so the last write still holds; without
  // one an empty draft must follow.
  expect((await written()).at(-1)).toBe(draft);
  expect(notify).not.toHaveBeenCalled();
});
