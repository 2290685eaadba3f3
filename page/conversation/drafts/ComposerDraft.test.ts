/*
 * Runs the drafts of chats against a faked clock and a faked service, and checks what reaches the
 * service, what is kept in this browser and what a composer gets back. `open` builds one view of a
 * chat with a small composer and returns the deeds of its user. `store` records each write, `ask`
 * answers for what other devices have stored, and `hear` brings in a change from elsewhere. Time
 * moves only when a test advances it, so an expectation about a pause rests on all the advances
 * before it. The last test plays random deeds in several windows and compares what is left with
 * what should be.
 */
import { afterEach, beforeEach, expect, type Mock, type MockInstance, onTestFinished, test, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import { ConversationVM } from '@/im/conversation/ConversationVM';
import { createRandom, SEED } from '@/im/conversation/testing/seededRandom';
import { DataSourceModule } from '@/im/sources/DataSourceModule';
import { PlainTextContent } from '@/imClient/contents';
import { Channel, ConversationAction, type ConversationExtra, ImConversation, Message } from '@/imClient/records';
import { ComposerLink } from '../ComposerLink';
import { VirtualGeometry } from '../list/VirtualGeometry';
import { composeRecoveryStore } from '../recovery/recoveryStore';
import { ComposerDraft, tellOpenDrafts } from './ComposerDraft';
import { DraftSync } from './DraftSync';
import { draftOf, followOtherWindows, hasDraftsHereOnly, keepOwnDraft } from './ownDrafts';

/**
 * Goes on counting from test to test, so that no chat meets what an earlier one of the same id has
 * left.
 */
let chats = 0;
let store: MockInstance;
/** For what other devices have stored. */
let ask: Mock<(version: number) => Promise<ConversationExtra[]>>;

beforeEach(() => {
  // Comes first, so that a timer started by the setup below already runs on the faked clock.
  vi.useFakeTimers();
  signInApp({ uid: 'ann', token: 'token' });
  new DataSourceModule().init();
  // A write is answered with version 7. The tests give news from elsewhere version 8, which is
  // later, and what `ask` finds mostly version 6.
  store = vi.spyOn(ZERuv.dataSource.channelDataSource, 'conversationExtraUpdate').mockResolvedValue({ version: 7 });
  ask = vi.fn(async () => []);
  currentImRuntime().config.provider.syncConversationExtrasCallback = ask;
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
function open(storedDraft?: string, conversation = newChat(storedDraft), key = conversation.channel.channelID) {
  const { channel } = conversation;
  const vm = new ConversationVM(channel);
  // Whether the list knows the chat is decided by this getter alone, so `changeSpace` can take the
  // chat out of the list or put another object in its place while the view is open.
  const listed = vi.spyOn(vm, 'currentConversation', 'get');
  listed.mockReturnValue(storedDraft === undefined ? undefined : conversation);

  const link = new ComposerLink();
  const draft = new ComposerDraft(key, new DraftSync(key, vm, new VirtualGeometry(vm)), link, vm, () => {});
  // `Object()` gives an empty object of type any, so this passes as a whole composer though it has
  // only what is listed here. `typed` starts with what the draft restores, hence the draft is
  // built before it.
  const composer = {
    ...Object(),
    isLive: true,
    typed: draft.toRestore(),
    sending: [] as string[],
    text: () => composer.typed,
    files: [] as File[],
    getAttachmentFiles: () => composer.files,
    restoreDraft: (text: string) => Object.assign(composer, { typed: text }),
    pendingPreEnqueueCount: () => composer.sending.length,
    pendingPreEnqueueDrafts: () => composer.sending.map((draftText: string) => ({ draftText })),
  };
  // The draft reaches the composer through the link, so the two are connected before it starts to
  // watch.
  link.connect(composer, '');
  const stopWatching = draft.watch();
  // Also for a test that never closes its view, whose listeners would otherwise hear the next
  // test.
  onTestFinished(stopWatching);
  return {
    vm,
    draft,
    conversation,
    composer,
    // The field holds the new text by the time the draft is told of the edit.
    type(text: string) {
      composer.typed = text;
      draft.onEdit();
    },
    // The text moves to the pending sends before the field is emptied, so at no moment is it in
    // neither place.
    send() {
      composer.sending = [composer.typed];
      this.type('');
    },
    // What could not be sent lies in the recovery store before the send counts as settled, as the
    // host of a composer may expect.
    settle(leftover = '') {
      const rest = { channelKey: key, attemptId: key, draftText: leftover, inlineAttachments: [], topAttachments: [] };
      if (leftover) composeRecoveryStore.add({ ...Object(), ...rest });
      composer.sending = [];
      draft.onSendSettled(true);
    },
    // The draft tells the service after the composer has stopped being live, so it has to manage
    // with what can still be read then.
    close() {
      composer.isLive = false;
      stopWatching();
      void draft.tellAll();
    },
    /** The list then knows only what is sent there. */
    changeSpace: (made?: ImConversation) => listed.mockReturnValue(made),
  };
}

async function written(): Promise<string[]> {
  // Advancing by nothing still runs the promises that are ready. The result has each draft stored
  // since the test began, so the expected lists grow within a test.
  await vi.advanceTimersByTimeAsync(0);
  return store.mock.calls.map(([{ draft }]) => draft);
}

test('a draft that was not touched outlasts a change of space, and a list that has not come yet', async () => {
  const { draft, changeSpace } = open('half a thought');
  changeSpace();
  void draft.tellAll();
  // This chat is in no list from the start, while the one above has dropped out of it. Neither was
  // typed in, so a missing chat must not be taken for one whose draft was emptied.
  void open().draft.tellAll();
  expect(await written()).toEqual([]);
});

test("another device's newer draft outlasts a chat that was written in before", async () => {
  const { draft, conversation, type } = open('mine');
  // Makes this view one that has written. After its own write of the empty text, the later draft
  // in `remoteExtra` is not its work, and the second telling must leave it alone.
  type('');
  void draft.tellAll();
  await written();
  conversation.remoteExtra.draft = 'theirs';
  void draft.tellAll();
  expect([await written(), draftOf(conversation)]).toEqual([[''], 'theirs']);
});

test('a chat that a message brings back into the list keeps its draft until the service tells of it', async () => {
  store.mockRejectedValue(new Error('offline'));
  const { conversation, type, close } = open('half');
  type('half a thought');
  close();
  await written();
  // A new object for the same channel has no draft of its own, so the text can only come from what
  // was kept in this browser. With version 8 the service has spoken, and its empty draft counts.
  const back = new ImConversation(currentImRuntime(), conversation.channel);
  expect([draftOf(back), open('', back).composer.typed]).toEqual(['half a thought', 'half a thought']);
  back.remoteExtra.version = 8;
  expect(draftOf(back)).toBe('');
});

test('what was typed just before a sign-out is stored, though nothing is left of it here', async () => {
  const { type } = open('');
  type('half');
  await vi.advanceTimersByTimeAsync(500);
  type('half a thought');
  // Not awaited: the storage is emptied while the request is still under way, so the request must
  // not depend on what is kept there.
  void tellOpenDrafts();
  localStorage.clear();
  expect(await written()).toEqual(['half a thought']);
});

test('whoever types without a pause loses a second at most, and the service hears of the pause', async () => {
  const { conversation, type } = open('');
  // One more character each tenth of a second, for 3.5 seconds. If at most a second is lost, at
  // least 25 of the 35 characters are kept, and none of them has gone to the service before the
  // pause.
  for (let tenths = 1; tenths <= 35; tenths++) {
    type('x'.repeat(tenths));
    await vi.advanceTimersByTimeAsync(100);
  }
  expect([draftOf(conversation).length > 25, await written()]).toEqual([true, []]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(await written()).toEqual(['x'.repeat(35)]);

  type('for ann only');
  await vi.advanceTimersByTimeAsync(1000);
  signInApp({ uid: 'bo', token: 'other' });
  // Emptied so that only the kept text could still answer. It belongs to the user who typed it,
  // and the next one must not see it.
  conversation.remoteExtra.draft = '';
  expect(draftOf(conversation)).toBe('');
});

function hear(conversation: ImConversation, draft: string): void {
  // The version is set together with the draft and before the listeners are called, so they find
  // both in place.
  Object.assign(conversation.remoteExtra, { draft, version: 8 });
  currentImRuntime().conversationManager.notifyConversationListeners(conversation, ConversationAction.update);
}

test('a text that was sent in another window goes with its answer, but not from beside a picture', async () => {
  const { composer, vm, conversation } = open('see this');
  vm.currentReplyMessage = new Message(conversation.channel, new PlainTextContent('which?'));
  composer.files = [new File([], 'a.png')];
  // The same news comes twice, and only the picture is gone in between. Beside a picture the text
  // may belong to a message not yet sent, so it stays together with the reply.
  hear(conversation, '');
  expect([composer.typed, vm.currentReplyMessage]).toEqual(['see this', expect.anything()]);
  composer.files = [];
  hear(conversation, '');
  expect([composer.typed, vm.currentReplyMessage]).toEqual(['', undefined]);
});

test.each([
  ['both go once they are sent', ''],
  ['it comes back without its window', 'half a thought'],
])('a text that is being typed stays when a draft arrives from the phone, and %s', async (_, left) => {
  const { composer, conversation, type, close } = open('');
  type('half');
  await vi.advanceTimersByTimeAsync(500);
  type('half a thought');
  // Kept here by now, but the service is told only after a pause.
  await vi.advanceTimersByTimeAsync(600);
  hear(conversation, 'typed on the phone');
  expect(composer.typed).toBe('half a thought');
  close();

  // With a `left`, the window is gone for good, and its session storage with it. Without one, the
  // chat is opened again in the same window, and its text is emptied as after a send.
  if (left) {
    sessionStorage.clear();
  } else {
    const again = open('', conversation);
    expect(again.composer.typed).toBe('half a thought');
    again.type('');
    again.close();
  }
  // In both cases the phone's draft comes first for now, and nothing has been written over it.
  expect([draftOf(conversation), await written()]).toEqual(['typed on the phone', []]);
  // Once the phone's draft is gone, the text typed here shows again, unless it was emptied above.
  hear(conversation, '');
  expect(draftOf(conversation)).toBe(left);
});

test('a second window takes over what the first writes only at its pauses, and stores no half of it', async () => {
  const { conversation, type } = open('half');
  // Shares the conversation with the first view, but has a key of its own and so counts as another
  // window.
  const second = open('half', conversation, 'second window');
  const { conversationManager } = currentImRuntime();
  // 600 ms are enough for a text to be kept in the browser, but too short a pause for the service
  // to be told.
  for (const text of ['half a', 'half a thought']) {
    type(text);
    await vi.advanceTimersByTimeAsync(600);
  }
  conversationManager.notifyConversationListeners(conversation, ConversationAction.update);
  expect([draftOf(conversation), second.composer.typed]).toEqual(['half a thought', 'half']);
  // The second window still shows the old "half". Were it to store that, it would undo what the
  // first is writing.
  void second.draft.tellAll();
  expect(await written()).toEqual([]);
  await vi.advanceTimersByTimeAsync(1000);
  expect([await written(), second.composer.typed]).toEqual([['half a thought'], 'half a thought']);

  // The service can't be told that it was sent, which must not keep it here.
  store.mockRejectedValue(new Error('offline'));
  for (const text of ['and more', '']) {
    type(text);
    await vi.advanceTimersByTimeAsync(1000);
  }
  // Both writes have failed, so the second window can learn of the emptied text only from what is
  // kept in this browser.
  conversationManager.notifyConversationListeners(conversation, ConversationAction.update);
  expect(second.composer.typed).toBe('');
});

/** Far back, where nobody has been before. */
function scrollBack(): void {
  const message = Object.assign(Object(), { messageSeq: 40 });
  // Set on the prototype, so it holds for each view of the test, those opened later included.
  // Message 40 is in sight and the end is 500 away, which gives a closing view a position to
  // store.
  vi.spyOn(VirtualGeometry.prototype, 'visibleMessages').mockReturnValue([message]);
  vi.spyOn(VirtualGeometry.prototype, 'distanceToEnd').mockReturnValue(500);
}

test.each([
  ['the last words', 'half a thought', false],
  ['that all was sent', '', false],
  ['something, though the space has changed', 'half a thought', true],
])('whoever has only read here stores the position with what the phone has since: %s', async (_, draft, isLeft) => {
  const { conversation, changeSpace, close } = open('half');
  // As it is of a chat with a person.
  keepOwnDraft(conversation);
  ask.mockResolvedValue([{ ...conversation.remoteExtra, draft, version: 6 }]);
  scrollBack();
  close();
  if (isLeft) changeSpace();
  // The position waits after the view has closed. During the first second nothing is asked or
  // written, and within the next one the service is asked and then told.
  await vi.advanceTimersByTimeAsync(1000);
  // Another sync may bring the phone's position before this one is stored.
  conversation.remoteExtra.keepMessageSeq = 0;
  expect([await written(), ask.mock.calls]).toEqual([[], []]);
  await vi.advanceTimersByTimeAsync(1000);
  // The draft in this write is the one that `ask` has brought, since the "half" from the opening
  // would overwrite what the phone has done. The position is still 40, though `remoteExtra` has
  // been set to 0 meanwhile.
  expect(store.mock.calls.map(([extra]) => extra)).toMatchObject([{ draft, keepMessageSeq: 40 }]);
  expect(conversation.remoteExtra).toMatchObject({ draft, keepMessageSeq: 40, version: 7 });
  expect(draftOf(conversation)).toBe(draft);
});

test.each<[string, string[], (view: ReturnType<typeof open>) => void]>([
  [
    'goes at once when the page ends, as does that of the open chat',
    ['half', 'open'],
    () => {
      window.dispatchEvent(new Event('beforeunload'));
      // Nobody has typed here either. This view has something to write because the faked position
      // holds for it too.
      void open('open').draft.tellAll({ keepalive: true });
    },
  ],
  [
    'goes with what is written here next',
    ['half a thought'],
    ({ conversation }) => {
      const again = open('half', conversation);
      again.type('half a thought');
      again.close();
    },
  ],
  ['makes no request after a sign-out', [], () => signInApp({ uid: 'bo', token: 'other' })],
])('a position that waits %s', async (_, drafts, goOn) => {
  const view = open('half');
  scrollBack();
  view.close();
  // Called straight after closing, while the position of the first view still waits.
  goOn(view);
  expect(await written()).toEqual(drafts);
  await vi.advanceTimersByTimeAsync(2000);
  // Two seconds later there is no further write and no question, so the waiting position has
  // either gone along with another write or been dropped.
  expect([await written(), ask.mock.calls]).toEqual([drafts, []]);
});

test('what the service answers after a sign-out reaches nobody else who uses this window', async () => {
  const { conversation, close } = open('half');
  ask.mockImplementation(async () => {
    // The user changes while the answer is on its way. It must then be put neither into the
    // conversation nor into a write.
    signInApp({ uid: 'bo', token: 'other' });
    return [{ ...conversation.remoteExtra, draft: 'for ann only', version: 6 }];
  });
  scrollBack();
  close();
  await vi.advanceTimersByTimeAsync(2000);
  expect([conversation.remoteExtra.draft, await written()]).toEqual(['half', []]);
});

test('a slow answer takes back nothing that another window has told meanwhile', async () => {
  ZERuv.shared.currentSpaceId = 'acme';
  // A new object on each call, so a draft read from it has to come from what the windows share.
  const withBo = () => new ImConversation(currentImRuntime(), new Channel('bo', 1));
  const { conversation, type, close } = open('', withBo());
  type('half');
  await vi.advanceTimersByTimeAsync(1000);
  const changed = [{ ...conversation.remoteExtra, draft: 'half a', version: 8 }];
  // The four seconds start here and not with the question, so the answer is due within the five
  // seconds that pass below. It says "half a" with a later version, and meanwhile the second
  // window has gone on to "half a thought".
  ask.mockReturnValue(new Promise((resolve) => setTimeout(resolve, 4000, changed)));
  scrollBack();
  close();
  open('half', withBo(), 'second window').type('half a thought');
  await vi.advanceTimersByTimeAsync(5000);
  expect(draftOf(withBo())).toBe('half a thought');
});

test('a text that was sent while this computer slept goes with the list of the next connection', () => {
  const { composer, conversation } = open('see this');
  // Changed without a word to the listeners, so only the event below can make the view look again.
  conversation.remoteExtra.draft = '';
  ZERuv.mittBus.emit('conversation-list-refreshed');
  expect(composer.typed).toBe('');
});

test('a text that the service could not be told of lies only here, until it is stored after all', async () => {
  store.mockRejectedValueOnce(new Error('offline'));
  const { conversation, type, close } = open('');
  // The array is truthy even when empty, so the first half only lets open writes finish before the
  // question is asked.
  const liesOnlyHere = async () => (await written()) && hasDraftsHereOnly('ann');
  type('half a thought');
  expect(await liesOnlyHere()).toBe(false);
  close();
  expect(await liesOnlyHere()).toBe(true);
  // Opening and closing once more is enough to store the kept text, and version 7 shows that the
  // service has answered.
  open('', conversation).close();
  expect(await liesOnlyHere()).toBe(false);
  expect(conversation.remoteExtra.version).toBe(7);

  // A chat that no list knows: its text counts as lying only here while the view is open, and also
  // after it has closed.
  const unlisted = open();
  unlisted.type('to somebody new');
  expect(await liesOnlyHere()).toBe(true);
  unlisted.close();
  expect(await liesOnlyHere()).toBe(true);
  localStorage.clear();

  store.mockRejectedValueOnce(new Error('offline'));
  const again = open('', conversation);
  again.type('a whole one');
  // The pause is long enough for a write, which fails. The service has not had this text when the
  // phone's draft arrives, so the text stays in the field and is still the draft after closing.
  await vi.advanceTimersByTimeAsync(2000);
  hear(conversation, 'typed on the phone');
  again.close();
  expect([again.composer.typed, draftOf(conversation)]).toEqual(['a whole one', 'a whole one']);
});

test('what is being sent is a draft for everybody but this page, until it is sent', async () => {
  const first = open('');
  first.type('see this');
  // The field is empty from here on, yet closing stores "see this", as the send may still fail.
  first.send();
  first.close();
  expect(await written()).toEqual(['see this']);

  const second = open('see this', first.conversation);
  // The stored draft is the text that this page is just sending, so it is not offered for writing
  // a second time.
  expect(second.composer.typed).toBe('');
  second.type('and that');
  second.close();
  // Until the send is settled, other devices get the pending text and the new one, on a line each.
  expect(await written()).toEqual(['see this', 'see this\nand that']);
  // With the first text gone out, only the new one is left to store.
  first.settle();
  expect(await written()).toEqual(['see this', 'see this\nand that', 'and that']);
  expect(open('and that', first.conversation).composer.typed).toBe('and that');
});

test.each([
  ['all went out', '', '', false],
  ['all went out, which has listed the chat there', '', '', true],
  ['the text stayed behind', 'see this', 'see this', false],
])('the draft of a send that ends in another space, when %s', async (_, leftover, draft, isListed) => {
  const notify = vi.spyOn(currentImRuntime().conversationManager, 'notifyConversationListeners');
  const view = open('');
  view.type('see this');
  view.send();
  view.close();
  expect(await written()).toEqual(['see this']);

  // A new object for the same channel, as another list would have its own. Without one there is
  // nobody to tell of a change.
  view.changeSpace(isListed ? new ImConversation(currentImRuntime(), view.conversation.channel) : undefined);
  // Only the calls that come from settling are to count below.
  notify.mockClear();
  view.settle(leftover);
  // When the text stays behind, its earlier write already meets this, so it holds with or without
  // another write.
  expect((await written()).at(-1)).toBe(draft);
  expect(notify.mock.calls.length > 0).toBe(isListed);
});

/**
 * Somebody goes from one of these windows to the next, and looks into each twice at the end. In this one process, a
 * space tells the storages of two windows apart, and another user's name that of the phone.
 */
test.each([
  ['a computer and a phone', ['window', 'phone']],
  ['two windows and a phone', ['window', 'second window', 'phone']],
])('nothing is lost between %s, and nothing that was sent comes back', { timeout: 60_000 }, async (_, names) => {
  const { conversationManager } = currentImRuntime();
  for (let seed = SEED; seed < SEED + 40; seed++) {
    const random = createRandom(seed);
    // Two of three ways take 120 ms and the third 1200, so news can overtake one another.
    const latency = () => random.pick([120, 120, 1200]) ?? 0;
    const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
    localStorage.clear();
    sessionStorage.clear();
    // The place in the local storage that `pass` watches for these chats. Both computer windows
    // share it, as it names the user but no window.
    const key = `zuno.draft:ann/group-${++chats}:2`;
    const windows = names.map((name) => {
      const conversation = new ImConversation(currentImRuntime(), new Channel(`group-${chats}`, 2));
      // All windows live in one process, so the user, the space and the list have to be switched
      // before a window does anything.
      const enter = () => {
        signInApp({ uid: name === 'phone' ? name : 'ann', token: 'token' });
        ZERuv.shared.currentSpaceId = name;
        conversationManager.conversations = [conversation];
      };
      const openAgain = () => {
        enter();
        return open('', conversation, `${name} ${seed}`);
      };
      return { name, conversation, enter, openAgain, view: openAgain() };
    });

    let stored = '';
    // The text arrives after half of the way, and the writer has its answer after the other half.
    // In between, the service already has a text that the writer is still waiting to hear about.
    store.mockImplementation(async ({ channel, draft }) => {
      const way = latency() / 2;
      await wait(way);
      stored = draft;
      for (const { conversation } of windows) {
        // The channels are equal but not the same object, which tells the window that wrote from
        // the others.
        if (conversation.channel === channel) continue;
        // `stored` is read when the timer fires, so news that was long on its way brings the text
        // of that moment and not an older one.
        setTimeout(() => hear(conversation, stored), latency());
      }
      await wait(way);
    });
    let oldValue: string | null = null;
    const pass = async (ms: number) => {
      // In small steps, so that a change in the storage is noticed within 50 ms. A browser sends
      // this event only to other windows, and here there are none, so it is made by hand for each
      // window but the phone.
      for (let passed = 0; passed < ms; passed += 50) {
        await vi.advanceTimersByTimeAsync(50);
        const newValue = localStorage.getItem(key);
        if (newValue === oldValue) continue;
        const event = new StorageEvent('storage', { key, newValue, oldValue });
        oldValue = newValue;
        for (const { name, enter } of windows) {
          enter();
          if (name !== 'phone') followOtherWindows(event);
        }
      }
    };
    // Closes the view, opens it again after a random while, and gives news two seconds to arrive
    // before the field is read.
    const lookAgain = async (window: (typeof windows)[number]) => {
      window.enter();
      window.view.close();
      await pass(random.below(2000));
      window.view = window.openAgain();
      await pass(2000);
      return window.view.composer.typed;
    };

    // The texts that have to be found at the end. There can be several, as each window may hold
    // another one.
    const written = new Set<string>();
    let here = windows[0];
    for (let step = 1; here && step <= 12; step++) {
      if (random.chance(0.3)) {
        here = random.pick(windows) ?? here;
        // Whoever changes windows takes three seconds, so the news of the last deed can get there
        // first.
        await pass(3000);
      }
      // `pass` may have left another window as the signed-in one.
      here.enter();
      const { view } = here;
      const { typed } = view.composer;
      // Repeating "write" makes it more likely. Clearing and sending are drawn only when there is
      // a text.
      const deed = random.pick(['leave', 'write', 'write', ...(typed ? ['write', 'clear', 'send'] : [])]);
      if (deed === 'leave') {
        await lookAgain(here);
        continue;
      }
      // Each deed that gets here replaces the old text. On "1 ", writing in step 3 takes out "1 "
      // and puts in "1 3 ", while clearing and sending put nothing in.
      written.delete(typed);
      if (deed === 'clear') view.type('');
      if (deed === 'send') {
        view.send();
        // `settle` uses no `this`, so it can be passed on its own, and without an argument nothing
        // is left over from the send.
        setTimeout(view.settle, latency());
      }
      if (deed === 'write') {
        written.add(`${typed}${step} `);
        view.type(`${typed}${step} `);
      }
      await pass(random.below(2500));
    }
    await pass(5000);
    const found = new Set<string>();
    // Twice around, since a text that was kept back behind another may show only after the first
    // look.
    for (const window of [...windows, ...windows]) found.add(await lookAgain(window));
    for (const { view } of windows) view.close();
    await pass(5000);
    found.delete('');
    // Wrong in either direction: a missing text was lost, and one too many was sent or cleared and
    // has come back. The seed is compared with itself only so that a failure names it.
    expect({ seed, found }).toEqual({ seed, found: written });
  }
});
