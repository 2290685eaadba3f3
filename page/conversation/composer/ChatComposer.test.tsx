/*
 * Drives the rendered composer through its context object and through DOM events, and compares
 * what reaches a mocked `sendMessage` with what is left in the editor. `show` sets up one
 * conversation with its composer; `showCompressing` and `showPasting` build on it for a video and
 * a picture that are not ready yet. Many tests hold an attempt open with a `deferred` promise,
 * unmount the composer or choose another reply, and only then settle it. What an unmounted
 * composer leaves behind passes to the next one through the recovery store, which is emptied after
 * each test.
 */
import type { VideoCompressResult } from '@shared/desktopRecords';
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { Node } from '@tiptap/core';
import { StrictMode } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { toast } from '@/framework/controls/toast';
import { setSendOriginalVideo } from '@/framework/desktop/sendOriginalVideo';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import { noteToldFailures } from '@/framework/testing/toldFailures';
import { ConversationVM } from '@/im/conversation/ConversationVM';
import { createFakeWindow } from '@/im/conversation/testing/fakeWindow';
import { MessageWrap } from '@/im/message/messageWrap';
import { CommonDataSource } from '@/im/sources/commonDataSource';
import { type MessageContent, PlainTextContent } from '@/imClient/contents';
import { Channel, Message } from '@/imClient/records';
import {
  buildZunoRichTextClipboardPayload,
  encodeZunoRichTextClipboardPayload,
  ZUNO_RICHTEXT_CLIPBOARD_ATTR,
} from '@/messages/clipboard/payload';
import { createRichTextContent, makeImageBlock, makeTextBlock } from '@/messages/text/richTextContent';
import { type ChatComposerContext, HandlerType } from '../contracts';
import { composeRecoveryKey } from '../recovery/composeKey';
import { composeRecoveryStore } from '../recovery/recoveryStore';
import { ChatComposer } from './ChatComposer';
import { type ChatComposerExtensions, createDefaultChatComposerExtensions } from './extensions';
import { VIDEO_COMPRESS_THRESHOLD_BYTES } from './videoPreparation';

const BO = new Channel('bo', 1);
let told: string[];

beforeEach(() => {
  told = noteToldFailures();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(ZERuv.apiClient, 'get').mockResolvedValue({
    uploadUrl: 'https://a.test/up',
    downloadUrl: 'https://a.test/a',
  });
});

afterEach(() => {
  // Unmounting comes before clearing, so whatever a composer puts into the recovery store on its
  // way out does not reach the next test.
  cleanup();
  composeRecoveryStore.clearAll();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  resetApp();
});

interface Scene {
  channel?: Channel;
  extensions?: ChatComposerExtensions;
  /**
   * Runs on the view model ahead of the first render, so that a reply can already be chosen when
   * the composer mounts.
   */
  before?(vm: ConversationVM): void;
  draft?: string;
}

function show({ channel = BO, extensions, before, draft }: Scene = {}) {
  const { env } = createFakeWindow({ channel });
  const vm = new ConversationVM(channel, 0, { env });
  const sent: MessageContent[] = [];
  // The recording into `sent` is part of this implementation. A test that replaces it by
  // `mockReturnValue` or `mockRejectedValue` therefore finds `sent` empty, whatever was attempted.
  const send = vi.spyOn(vm, 'sendMessage').mockImplementation(async (content) => {
    sent.push(content);
    return new Message(BO, content);
  });
  const host = { onEdit() {}, onSendSettled: vi.fn(), onRecovered: vi.fn() };
  let composer!: ChatComposerContext;
  before?.(vm);
  // StrictMode runs mounting effects a second time after cleaning up the first, so the composer
  // has to bear being set up twice.
  const { unmount } = render(
    <ChatComposer
      conversation={vm}
      channelKey={composeRecoveryKey(BO)}
      {...{ host, extensions }}
      onContext={(context) => {
        // The last context wins if this is called repeatedly. It has to be called before `render`
        // returns, since `composer` is handed out by value below.
        composer = context;
        if (draft) composer.restoreDraft(draft);
      }}
    />,
    { wrapper: StrictMode },
  );
  /** Resolves when the attempt has settled. */
  const say = (text: string) => {
    // Only the typing is wrapped in `act`. The sending is returned while it runs, so that a caller
    // can await it in an `act` of its own, or unmount the composer first.
    act(() => composer.insertText(text));
    return composer.send();
  };
  return { vm, env, composer, host, sent, send, say, unmount };
}

/**
 * A promise that the test settles when it chooses, to hold a sending or a compression open. The
 * executor runs at once, so `settle` is filled before it is spread into the result.
 */
function deferred<Value>() {
  let settle!: { resolve(value: Value): void; reject(error: Error): void };
  const promise = new Promise<Value>((resolve, reject) => (settle = { resolve, reject }));
  return { promise, ...settle };
}

/**
 * One string serves as text, `messageID` and `clientMsgNo`, so a quote can be recognised by that
 * string alone.
 */
const stored = (no: string) =>
  Object.assign(new Message(BO, new PlainTextContent(no)), { messageID: no, clientMsgNo: no, fromUID: 'bo' });

function replyTo(vm: ConversationVM, message: Message, handlerType: number = HandlerType.reply): void {
  // The type is set before the message, as in `reply`: whoever listens for a new reply message may
  // read the type along with it.
  vm.currentHandlerType = handlerType;
  vm.currentReplyMessage = message;
}

it('sends a text once however quickly Enter is pressed, and never as HTML', async () => {
  const { composer, sent, say } = show();
  // The second send starts while the first is still running. The first has already taken the text
  // out of the editor, so the second finds nothing and answers `empty-compose` instead of sending
  // a duplicate.
  const results = await act(() => Promise.all([say('<b>hi</b>'), composer.send()]));
  expect(results).toMatchObject([{ editorConsumed: true }, { reason: 'empty-compose' }]);
  expect(sent).toMatchObject([{ text: '<b>hi</b>' }]);
});

// Browsers report `keyCode` 229 for a key that an input method is handling, as phone keyboards do.
// After such a key the line break counts as Enter and the text goes out once; without a key
// nothing is sent and the text stays.
it.each([
  ['a browser extension puts there', 0, () => {}],
  ['comes with a key of a phone', 1, (field: HTMLElement) => fireEvent.keyDown(field, { keyCode: 229 })],
])('takes a new line for Enter only with a key: one that %s sends %i', async (_, count, press) => {
  const { composer, send } = show();
  act(() => composer.insertText('half a thought'));
  const field = screen.getByRole('textbox');
  press(field);
  // The break goes straight into the DOM, past the editor's commands. The editor learns of it
  // through its mutation observer, which has run by the time the timer below fires.
  field.append(document.createElement('br'));
  await act(() => new Promise((resolve) => setTimeout(resolve)));
  expect(send).toHaveBeenCalledTimes(count);
  expect(composer.text()).toBe(count === 0 ? 'half a thought' : '');
});

it('sends nothing by an Enter that is still held from closing something', () => {
  const { composer, send } = show();
  act(() => composer.insertText('half a thought'));
  // Browsers set `repeat` on each further keydown of a key that is held. If the first one closed a
  // dialog and moved the focus here, the following ones must not send a half-written text.
  fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Enter', repeat: true });
  expect([send.mock.calls, composer.text()]).toEqual([[], 'half a thought']);
});

it('alerts whoever is mentioned while the members of a group are not known yet', async () => {
  const { composer, sent } = show({ channel: new Channel('g1', 2) });
  act(() => composer.addMention('ann', 'Ann'));
  await act(() => composer.send());
  // The name is in the text with a blank after it; the uid travels apart from it, and goes out
  // without waiting for a list of members.
  expect(sent).toMatchObject([{ text: '@Ann ', mention: { uids: ['ann'] } }]);
});

it('quotes nothing of a message that was revoked meanwhile', async () => {
  const { vm, sent, say } = show();
  // Two objects with one ID: the reply is chosen on the first, while the lookup by ID yields the
  // second, which is revoked. The quote keeps the ID but loses its content, so the state at
  // sending counts, not the state at choosing.
  const [question, reloaded] = [stored('question'), stored('question')];
  reloaded.remoteExtra.revoke = true;
  vi.spyOn(vm, 'findMessageWithMessageID').mockReturnValue(new MessageWrap(reloaded));
  act(() => replyTo(vm, question));
  await act(() => say('answer'));
  expect(sent[0]?.reply).toMatchObject({ messageID: 'question', content: undefined });
});

it('puts failed texts back in their order, ahead of what was typed since', async () => {
  const { composer, send, say } = show();
  const refusal = deferred<Message>();
  // Both sendings get the same promise, so the single rejection below fails "one" and "two" alike.
  send.mockReturnValue(refusal.promise);
  const attempts = [say('one'), say('two')];
  await act(async () => composer.insertText('three'));
  expect(composer.pendingPreEnqueueDrafts()).toMatchObject([{ draftText: 'one' }, { draftText: 'two' }]);
  expect(screen.getByText('two')).toBeVisible();

  refusal.reject(new Error('refused'));
  await act(() => Promise.all(attempts));
  // The mark lands behind "three", which shows that the caret stayed with the words typed last
  // although two lines came in ahead of them.
  act(() => composer.insertText('!'));
  expect([composer.text(), composer.pendingPreEnqueueDrafts()]).toEqual(['one\ntwo\nthree!', []]);
});

it('shows in the next composer what an earlier one is still sending, and sends nothing ahead of it', async () => {
  const left = show();
  const answer = deferred<Message>();
  left.send.mockReturnValue(answer.promise);
  const attempt = left.say('one');
  // The attempt is still open here, so "one" has neither been sent nor failed when the next
  // composer mounts.
  left.unmount();

  const next = show();
  expect(screen.getByText('one')).toBeVisible();
  let later: Promise<unknown> | undefined;
  await act(async () => {
    // Stored instead of returned: "two" cannot settle before "one" is answered, and an `act` that
    // waited for it here would never end.
    later = next.say('two');
  });
  expect(next.sent).toEqual([]);
  answer.resolve(stored('one'));
  await act(() => Promise.all([attempt, later]));
  expect(next.sent).toMatchObject([{ text: 'two' }]);
  expect(screen.queryByText('one')).toBeNull();
});

it('keeps what fails after leaving for the next composer, where it waits while another reply is chosen', async () => {
  const left = show({ before: (vm) => replyTo(vm, stored('question')) });
  left.send.mockRejectedValue(new Error('refused'));
  const attempt = left.say('answer');
  left.unmount();
  await attempt;
  expect(left.host.onSendSettled).toHaveBeenCalledWith(false);
  expect(told).toHaveLength(1);

  // The failed text belonged to a reply to "question". With "another" chosen it must not slip into
  // the field, where it would go out as an answer to the wrong message. Once the reply is cleared,
  // text and quote return together.
  const { vm, composer, host } = show({ before: (vm) => replyTo(vm, stored('another')) });
  expect(composer.text()).toBe('');
  act(() => {
    vm.currentReplyMessage = undefined;
  });
  expect([composer.text(), vm.currentReplyMessage?.messageID]).toEqual(['answer', 'question']);
  expect(host.onRecovered).toHaveBeenCalledOnce();
});

it('gives back what waited for another reply as soon as that one is sent', async () => {
  const left = show();
  left.send.mockRejectedValue(new Error('refused'));
  const attempt = left.say('waiting');
  left.unmount();
  await attempt;

  const { composer, sent, say } = show({ before: (vm) => replyTo(vm, stored('another')) });
  // Sending "yes" uses up the reply to "another", and that alone makes room for the waiting text.
  // It comes back into the field and is not sent by itself.
  await act(() => say('yes'));
  expect([sent, composer.text()]).toMatchObject([[{ text: 'yes' }], 'waiting']);
});

it('holds back what fails under another reply that was chosen meanwhile', async () => {
  const { vm, composer, send, say } = show();
  const refusal = deferred<Message>();
  send.mockReturnValue(refusal.promise);
  const attempt = say('photo');
  // "photo" was sent without a reply, and this one is chosen while it is under way. Put back at
  // once, the text would become an answer to "question", so it waits until no reply is chosen.
  act(() => replyTo(vm, stored('question')));
  refusal.reject(new Error('refused'));
  await act(() => attempt);
  expect(composer.text()).toBe('');
  act(() => {
    vm.currentReplyMessage = undefined;
  });
  expect(composer.text()).toBe('photo');
});

it('alerts everybody who was mentioned before a look into another chat, but not for a draft from elsewhere', async () => {
  const channel = new Channel('g1', 2);
  const draftLeft = () => {
    const left = show({ channel });
    act(() => left.composer.addMention('-2', '所有人'));
    left.unmount();
    // Read after unmounting, so the context must still be able to tell its text then.
    return left.composer.text();
  };
  // Both drafts are made before the loop begins. The first comes back exactly as it was left, and
  // its mention is restored, so `humans` is true. The second has a "!" added and no longer equals
  // what was left; its mention is then mere text, and `humans` is undefined.
  for (const draft of [draftLeft(), `${draftLeft()}!`]) {
    const { composer, sent } = show({ channel, draft });
    await act(() => composer.send());
    expect(sent.map(({ mention }) => mention?.humans)).toEqual([draft.endsWith('!') ? undefined : true]);
  }
});

it('sends what waits also after a change of space, but keeps it for its writer when somebody else has signed in', async () => {
  const signIn = (uid: string) => signInApp({ uid, token: uid, spaceId: 'work' });
  const leaveWith = async (text: string, change: () => void) => {
    const left = show();
    const attempt = left.say(text);
    left.unmount();
    // The change falls between leaving and the end of the sending, so an attempt begun under one
    // login or space finishes under another.
    change();
    await attempt;
    return left.sent;
  };
  signIn('ann');
  // Nothing goes out once Sam is signed in, and Sam's composer shows nothing of it. The text
  // appears again when Ann returns. A change of space alone, further below, does not stop the
  // sending.
  expect(await leaveWith('by ann', () => signIn('sam'))).toEqual([]);
  expect(show().composer.text()).toBe('');
  signIn('ann');
  expect(show().composer.text()).toBe('by ann');
  const toClub = () => (ZERuv.shared.currentSpaceId = 'club');
  expect(await leaveWith('for work', toClub)).toMatchObject([{ text: 'for work' }]);
});

it('quotes an edited message as it reads now, and edits a message', async () => {
  const { vm, env, sent, say } = show();
  const message = stored('7');
  // The original text is "7" and the edited one "edited", so the quote shows which of them was
  // read.
  Object.assign(message.remoteExtra, { isEdit: true, contentEdit: new PlainTextContent('edited') });
  replyTo(vm, message);
  await act(() => say('yes'));
  expect(sent).toMatchObject([{ reply: { messageID: '7', content: { text: 'edited' } } }]);

  replyTo(vm, message, HandlerType.edit);
  await act(() => say('better'));
  // An edit goes to the provider and not through `sendMessage`, so `sent` keeps its length of 1
  // from "yes". The content is compared as serialized text, in which the order of the keys counts.
  expect(env.conversationProvider.editMessage).toHaveBeenCalledWith('7', 0, 'bo', 1, '{"content":"better","type":1}');
  expect([sent.length, vm.currentReplyMessage]).toEqual([1, undefined]);
});

it('sends the node of an extension through its handler, and takes it back when that fails', async () => {
  const extensions = createDefaultChatComposerExtensions();
  // Only the first call is refused. The mock then falls back to returning undefined, which counts
  // as success for the second send.
  const execute = vi.fn().mockRejectedValueOnce(new Error('refused'));
  const dispose = vi.fn();
  extensions.editorExtensions.push(
    Node.create({
      name: 'poll',
      group: 'inline',
      inline: true,
      addAttributes: () => ({ id: {} }),
      renderHTML: () => ['i', 'Poll'],
    }),
  );
  // `canCapture` claims the node, and `toSendBlock` turns it into a block. The type of that block
  // has to equal the `id` of the operation registered below, since this is how the block finds its
  // handler.
  extensions.composeParts.register({
    id: 'poll',
    canCapture: ({ type }) => type === 'poll',
    toSendBlock: ({ attrs }) => ({ type: 'extension:poll', id: attrs?.id, payload: 'tea?' }),
    dispose,
  });
  extensions.operations.register({ id: 'extension:poll', execute });
  const { composer, sent, say } = show({ extensions });

  act(() => composer.insertContent([{ type: 'poll', attrs: { id: 'p1' } }]));
  await act(() => say('vote'));
  // The text went out although the poll was refused, so only the poll is back in the field. It is
  // not disposed of yet, because it will be sent again; `dispose` runs once that has succeeded.
  expect([sent.length, screen.getByRole('textbox').textContent, dispose.mock.calls]).toEqual([1, 'Poll', []]);
  await act(() => composer.send());
  expect(execute.mock.lastCall?.[0]).toMatchObject({ payload: 'tea?' });
  expect([screen.getByRole('textbox').textContent, dispose.mock.calls.length]).toEqual(['', 1]);
});

it.each(['upload', 'paste'] as const)('takes a file anew that can no longer be read, by %s', async (source) => {
  const { composer } = show();
  const fileOf = (bytes: () => Promise<ArrayBuffer>) =>
    Object.assign(new File(['a'], 'a.png', { type: 'image/png' }), { slice: () => ({ arrayBuffer: bytes }) });
  let hasChanged = false;
  // Readable when it is first added, it rejects each read after `hasChanged` is set, like a file
  // that was altered on disk. Adding the next file then leaves the two readable ones and drops
  // this one.
  const outdated = fileOf(async () => (hasChanged ? Promise.reject(new Error()) : new ArrayBuffer()));
  const others = [fileOf(async () => new ArrayBuffer()), fileOf(async () => new ArrayBuffer())];
  await act(() => composer.addAttachment([outdated, ...others.slice(0, 1)], source));
  hasChanged = true;
  await act(() => composer.addAttachment(others.slice(1), source));
  expect(composer.getAttachmentFiles()).toEqual(others);
});

it.each(['upload', 'paste'] as const)(
  'tells why a file that could never be read is not sent, by %s',
  async (source) => {
    const { composer, sent } = show();
    const unreadable = Object.assign(new File(['a'], 'gone.png', { type: 'image/png' }), {
      slice: () => ({ arrayBuffer: () => Promise.reject(new Error()) }),
    });
    await act(() => composer.addAttachment([unreadable], source));
    await act(() => composer.send());
    // The refused file stays attached instead of vanishing, and the one failure that is told
    // carries its name.
    expect([sent, composer.getAttachmentFiles()]).toEqual([[], [unreadable]]);
    expect(told).toEqual([expect.stringContaining('gone.png')]);
  },
);

// Each row holds a label, the HTML and the plain text of the clipboard, and the text expected in
// the composer, with links as Markdown. Neither clipboard form is enough alone. In the Firefox
// rows the plain text runs "42" and "12,00 €" together, and the result has to part them.
// Conversely "$", "49" and ".50" stand on three lines but belong together as "$49.50", while "49"
// above "50" must stay a column. Where the selection looks like code, a link is reduced to its
// text, so "f" and "(a)" stay as they are.
it.each([
  [
    'within its box',
    '<i style="white-space: pre;">a() // <a href="https://a.test/">A</a><i style="display: inline;">  b()</i></i>',
    'a() // A\n  b()',
    'a() // A\n  b()',
  ],
  [
    'within a row',
    '<a href="https://a.test/">Fix 2</a>\n<i>7 days</i>',
    'Fix 2\n7 days',
    '[Fix 2](https://a.test/)\n7 days',
  ],
  [
    'within a letter',
    '<i>Hi,</i><i>see <a href="https://a.test/">this</a></i>',
    'Hi,\nsee this',
    'Hi,\nsee [this](https://a.test/)',
  ],
  [
    'within a row, in Firefox',
    '<a href="https://a.test/">Boots</a><span>Size 42</span><span>12,00 €</span>',
    'Boots\nSize 4212,00 €',
    '[Boots](https://a.test/) Size 42 12,00 €',
  ],
  [
    'within a row with two links, in Firefox',
    '<a href="https://a.test/">Boots</a><a href="https://b.test/">Shop</a><span>Size 42</span><span>12,00 €</span>',
    'Boots\nShop\nSize 4212,00 €',
    '[Boots](https://a.test/)\n[Shop](https://b.test/)\nSize 42\n12,00 €',
  ],
  [
    'within a title and the line below it, in Firefox',
    '<a href="https://a.test/">Boots</a><small>Size 42</small><small>12,00 €</small>',
    'Boots\nSize 4212,00 €',
    '[Boots](https://a.test/) Size 42 12,00 €',
  ],
  ['within code, in Firefox', '<a href="https://a.test/">f</a><span>(</span><span>a)</span>', 'f\n(a)', 'f\n(a)'],
  [
    'with the blanks before it',
    '<pre> <a href="https://a.test/">a</a>(\n  <a href="https://b.test/">b</a>\n)\n  <b>-</b> <a href="https://c.test/">c</a>\n  d\n  <a href="https://e.test/">e</a></pre>',
    ' a(\n  b\n)\n  - c\n  d\n  e',
    ' [a](https://a.test/)(\n  b\n)\n  - [c](https://c.test/)\n  d\n  [e](https://e.test/)',
  ],
  ['within a price', '<i>$</i><i>49</i><i>.50</i>', '$\n49\n.50', '$49.50'],
  ['within a column of numbers', '<i>49</i><i>50</i>', '49\n50', '49\n50'],
  ['within a list in code', '<i style="white-space: pre;"> </i><i>49,</i><i>50</i>', ' \n49,\n50', '49,\n50'],
  ['with a box in a line', 'Hi <a style="display: inline-flex;">@<b>Ann</b></a>', 'Hi @\nAnn', 'Hi @Ann'],
  ['with the line break of a whole line', '<span>a()</span>', 'a()\n', 'a()'],
])('pastes as it was shown what was selected %s', (_, html, plain, expected) => {
  const { composer } = show();
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/html', html);
  clipboardData.setData('text/plain', plain);
  fireEvent.paste(screen.getByRole('textbox'), { clipboardData });
  expect(composer.text()).toBe(expected);
});

it('offers a pasted secret to the secrets manager instead of taking it in', () => {
  const close = vi.fn();
  const warning = vi.spyOn(toast, 'warning').mockReturnValue({ close });
  const opened = vi.fn();
  ZERuv.mittBus.on('vz:open-secrets', opened);
  const { composer } = show();
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', 'key=sk-abcdefghijkl;');
  // Pasting twice shows that the second warning replaces the first: `close` is called once, for
  // the earlier toast, and the newest stays open.
  for (const _ of ['first', 'again']) fireEvent.paste(screen.getByRole('textbox'), { clipboardData });
  expect(close).toHaveBeenCalledOnce();
  // Presses the button of the newest toast through its options. What is handed on is the bare
  // value, without the "key=" before it and the semicolon after it, and the field stays empty.
  warning.mock.lastCall?.[1]?.action?.onClick();
  expect([composer.text(), opened.mock.calls]).toEqual(['', [[{ create: true, value: 'sk-abcdefghijkl' }]]]);
});

/**
 * By default the file is one byte over the threshold, just enough to be compressed. The
 * compression stays open until `finish` or `result` settles it.
 */
async function showCompressing(size = VIDEO_COMPRESS_THRESHOLD_BYTES + 1) {
  const result = deferred<VideoCompressResult>();
  const video = { compress: vi.fn(() => result.promise), onProgress: () => () => {} };
  vi.stubGlobal('zunoDesktop', { video });
  const shown = show();
  // A `File` made in a test has no `path`, so it is added by hand; the compressor is given that
  // path as `inputPath`.
  const file = Object.assign(new File([new Uint8Array(size)], 'walk.mov'), { path: '/home/sam/walk.mov' });
  await act(() => shown.composer.addAttachment([file]));
  const finish = () =>
    result.resolve({ ok: true, data: new Uint8Array(5), name: 'walk.mp4', size: 5, duration: 1, origSize: size });
  return { ...shown, video, result, finish };
}

it('waits for a video’s compression, but not for what is typed meanwhile, and sends the original when that fails', async () => {
  const first = await showCompressing();
  const attempt = first.say('look');
  // Typed after the sending began, so it belongs to the next message. It has to stay in the field
  // when "look" goes out behind the compressed video.
  act(() => first.composer.insertText('half a sen'));
  first.finish();
  await act(() => attempt);
  expect(first.video.compress.mock.calls).toMatchObject([[{ inputPath: '/home/sam/walk.mov' }]]);
  expect(first.sent).toMatchObject([{ name: 'walk.mp4', size: 5 }, { text: 'look' }]);
  expect([first.composer.text(), first.composer.getAttachmentFiles()]).toEqual(['half a sen', []]);

  const second = await showCompressing();
  const sending = second.composer.send();
  // An answer that is not `ok` does not stop the sending: the original "walk.mov" goes out, and
  // the user is told once.
  second.result.resolve({ ok: false, reason: 'not-worth' });
  await act(() => sending);
  expect([second.sent, told.length]).toMatchObject([[{ name: 'walk.mov' }], 1]);
});

it('sends a text with its video also when the user leaves during the wait, or gives both back', async () => {
  const left = await showCompressing();
  const attempt = left.say('look');
  left.unmount();
  left.finish();
  await attempt;
  expect(left.sent).toMatchObject([{ name: 'walk.mp4' }, { text: 'look' }]);

  const refused = await showCompressing();
  refused.send.mockRejectedValue(new Error('refused'));
  const refusal = refused.say('look');
  refused.finish();
  await act(() => refusal);
  // What comes back is the compressed file of 5 bytes, so the work need not be repeated. No
  // percentage may be left on the screen.
  expect([refused.composer.text(), refused.composer.getAttachmentFiles()]).toMatchObject(['look', [{ size: 5 }]]);
  expect(screen.queryAllByText(/%/)).toEqual([]);
});

it('does not wait for a video that was removed, nor compress a small one or against the user’s wish', async () => {
  const removed = await showCompressing();
  fireEvent.click(screen.getByRole('button', { name: /Remove|移除/ }));
  await act(() => removed.say('only this'));
  // The result arrives after the file was removed and the text sent. It must not bring the
  // attachment back.
  await act(async () => removed.finish());
  expect([removed.sent, removed.composer.getAttachmentFiles()]).toMatchObject([[{ text: 'only this' }], []]);

  // A file of exactly the threshold still counts as small. The next one is a byte larger, but the
  // setting for original videos keeps it from being compressed as well.
  await showCompressing(VIDEO_COMPRESS_THRESHOLD_BYTES);
  setSendOriginalVideo(true);
  await showCompressing();
  expect(screen.queryAllByText(/%/)).toEqual([]);
});

/** With a copied message in its field, whose picture is only being fetched, and the text "before". */
function showPasting() {
  const picture = deferred<Response>();
  ZERuv.dataSource.commonDataSource = new CommonDataSource();
  vi.stubGlobal('fetch', () => picture.promise);
  vi.stubGlobal(
    'Image',
    class {
      naturalWidth = 2;
      naturalHeight = 1;
      onload?(): void;
      set src(_: string) {
        queueMicrotask(() => this.onload?.());
      }
    },
  );
  const extensions = createDefaultChatComposerExtensions();
  const execute = vi.fn().mockResolvedValue(undefined);
  // Takes the place of the operation that sends rich text, so a message with a picture is seen in
  // `execute` and not in `sent`.
  extensions.operations.register({ id: 'send_rich_text', execute });
  const shown = show({ extensions });
  act(() => shown.composer.insertText('before '));
  const clipboardData = new DataTransfer();
  const blocks = [
    makeTextBlock('look '),
    makeImageBlock({ url: 'https://a.test/a.png', name: 'a.png' }),
    makeTextBlock('!'),
  ];
  const payload = buildZunoRichTextClipboardPayload(createRichTextContent(blocks));
  // The whole message travels encoded in this attribute. The visible "look" lacks the picture and
  // the "!", so the tests can tell that the attribute was read.
  const marker = `${ZUNO_RICHTEXT_CLIPBOARD_ATTR}="${encodeZunoRichTextClipboardPayload(payload)}"`;
  clipboardData.setData('text/html', `<p ${marker}>look</p>`);
  fireEvent.paste(screen.getByRole('textbox'), { clipboardData });
  const sentParts = () => execute.mock.calls.map(([{ parts }]) => parts);
  // The body "png" is three bytes long, hence the size of 3 that the tests expect of the fetched
  // picture.
  const arrive = () => picture.resolve(new Response('png', { headers: { 'Content-Type': 'image/png' } }));
  return { ...shown, sentParts, arrive, fail: () => picture.reject(new Error('offline')) };
}

it.each([
  ['while the user writes on', (composer: ChatComposerContext) => act(() => composer.insertText('next'))],
  ['after the user has left', cleanup],
])('sends a pasted message whole once its picture is there, %s', async (_, goOn) => {
  const { composer, sent, sentParts, arrive } = showPasting();
  const attempt = composer.send();
  // In the second case this is `cleanup`, which ignores the composer and unmounts it while the
  // picture is still on its way.
  goOn(composer);
  arrive();
  await act(() => attempt);
  // The typed "before " and the pasted "look " have become one text part, and the picture keeps
  // its place between the texts.
  expect(sentParts()).toMatchObject([[{ text: 'before look ' }, { image: { name: 'a.png', size: 3 } }, { text: '!' }]]);
  expect([sent, composer.text()]).toEqual([[], composer.isLive ? 'next' : '']);
});

it('gives a pasted message back whole when its picture cannot be had, ahead of what failed after it', async () => {
  const { composer, send, say, sentParts, fail } = showPasting();
  send.mockRejectedValue(new Error('refused'));
  const attempts = [composer.send(), say('later')];
  fail();
  await act(() => Promise.all(attempts));
  // Nothing reached the handler, since a message without its picture is not sent in part. The
  // field shows a placeholder for the picture, "later" follows on its own line, and each of the
  // two attempts has told its failure.
  expect([sentParts(), composer.text(), told.length]).toEqual([[], 'before look [图片]!\nlater', 2]);
});

it('shows a pasted picture and its copy once it is there, without taking the focus', async () => {
  const { composer, arrive } = showPasting();
  const text = screen.getByRole('textbox');
  const clipboardData = new DataTransfer();
  getSelection()?.selectAllChildren(text);
  // The editor takes over a DOM selection when this event fires. It is sent by hand, so that the
  // copy below surely covers the whole field.
  document.dispatchEvent(new Event('selectionchange'));
  // Copied and pasted while the picture is still being fetched, so the original and its copy both
  // have to be filled in when it arrives.
  fireEvent.copy(text, { clipboardData });
  act(() => composer.insertContent(' '));
  fireEvent.paste(text, { clipboardData });
  const other = document.body.appendChild(document.createElement('input'));
  // The focus moves away before the picture arrives; filling it in must not pull the focus back
  // into the editor.
  other.focus();
  arrive();
  await vi.waitFor(() => expect(screen.getAllByAltText('a.png').length).toBe(2));
  expect([document.activeElement, composer.getAttachmentFiles().map(({ size }) => size)]).toEqual([other, [3, 3]]);
  // `cleanup` only removes what `render` has mounted, so this field would otherwise stay in the
  // document for later tests.
  other.remove();
});
