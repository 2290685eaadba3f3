/*
 * Checks merged forwards from the JSON to the dialog: how they are decoded, sent on, titled and
 * read. `history` builds a payload, `read` decodes it with the runtime's registered contents, and
 * the tests of the view draw a `MergeforwardCell` and press buttons by their names. What they
 * guard most is input from strangers, such as deep nesting, unknown types, impossible times and
 * contents that break their view.
 */
import { fireEvent, render, screen, within } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { bus } from '@/framework/app/bus';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { i18n } from '@/framework/text/i18n';
import { buildMergeforwardContent } from '@/im/conversation/sending/mergeforward';
import { PlainTextContent } from '@/imClient/contents';
import { getEffectiveContent } from '../cards/forwarding';
import { FileContent } from '../files/fileContent';
import { decoded, learnPerson, startCellPage } from '../testing/cellPage';
import { fakeContext, fakeMessage } from '../testing/fakeContext';
import { historyTitle } from './historyTexts';
import { MergeforwardCell } from './MergeforwardCell';
import { MergeforwardContent } from './mergeforwardContent';
import { mergeforwardKit } from './mergeforwardKit';

beforeEach(() => {
  // The contents are registered on the current runtime, so the page has to be started first.
  // Without them nested payloads of the types 11 and 8 would not become these classes.
  startCellPage();
  currentImRuntime().contents.register(11, () => new MergeforwardContent());
  currentImRuntime().contents.register(8, () => new FileContent());
});

/**
 * The result has the type 11 itself and so can serve as a payload of another history.
 */
const history = (name: string, ...payloads: object[]) => ({
  type: 11,
  users: [{ uid: 'far', name }],
  msgs: payloads.map((payload) => ({ from_uid: 'far', payload })),
});
const read = (payload: Record<string, unknown>) => decoded(new MergeforwardContent(), payload);
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));

it('carries messages eight levels deep, also after a decode that threw', () => {
  // Only the next decode throws; later ones are real again. If the failed read left its level
  // counted, the depth found below would fall short of 8.
  vi.spyOn(currentImRuntime().contents, 'decode').mockImplementationOnce(() => {
    throw new Error('broken');
  });
  expect(() => read(history('A', {}))).toThrow('broken');

  let payload = history('A', { type: 1 });
  // The loop runs nine times around the first history, which makes ten levels, two more than are
  // carried.
  for (let level = 1; level < 10; level++) payload = history('A', payload);
  // Counts the levels that still have a first message. The content below the eighth is a history
  // without messages, which ends the count with 0.
  const depthOf = ({ msgs: [first] }: MergeforwardContent): number =>
    first ? 1 + depthOf(first.content as MergeforwardContent) : 0;
  expect(depthOf(read(payload))).toBe(8);
});

it('sends on what it doesn’t understand, and the mention of a message written here', () => {
  // One payload has a type nobody registered, the other a known type with fields that
  // `PlainTextContent` doesn't need. Both must come out as they went in.
  const foreign = [
    { type: 777, proof: 1 },
    { type: 1, content: 'hi', extra: 2, mention: { uids: ['li'], scope: 'x' } },
  ];
  const content = read(history('A', ...foreign));
  // This message was never decoded, so there is no received payload to send on and its content has
  // to be encoded. That turns the mention's `true` into 1.
  content.msgs.push(fakeMessage(Object.assign(new PlainTextContent('@all'), { mention: { all: true } })).message);
  expect(content.encodeJSON().msgs).toEqual([
    ...foreign.map((payload) => expect.objectContaining({ payload })),
    expect.objectContaining({ message_id: '101', payload: { type: 1, content: '@all', mention: { all: 1 } } }),
  ]);
});

it('carries all of a streamed answer, and the name of a webhook', () => {
  // The answer was stored as "Hello" and went on with " there" in a stream piece. Forwarding has
  // to join the two, or the reader would get only the beginning.
  const streams = [{ clientMsgNo: '2', streamSeq: 1, content: new PlainTextContent(' there') }];
  const answer = fakeMessage(decoded(new PlainTextContent(), { content: 'Hello' }), { streamOn: true, streams });
  const from = { kind: 'webhook', name: 'Builds' };
  // The name of a webhook comes with the payload's `from`; the list of users must take it from
  // there.
  const report = fakeMessage(decoded(new PlainTextContent(), { content: 'green', from }), { fromUID: 'iwh_1' });
  const { users, msgs } = buildMergeforwardContent(2, [answer, report], mergeforwardKit).encodeJSON();
  expect(users).toContainEqual({ uid: 'iwh_1', name: 'Builds' });
  expect(msgs).toMatchObject([{ payload: { type: 1, content: 'Hello there' } }, { payload: { content: 'green' } }]);
  expect(getEffectiveContent(answer.message).encodePayload()).toEqual({ type: 1, content: 'Hello there' });
});

it('takes its title from the named people, each once', () => {
  // The person "1" comes twice and counts once, under the first name. The person "2" has no name
  // and is passed over, which leaves two names for the title.
  const users = [{ uid: '1', name: '甲' }, { uid: '1', name: '丙' }, { uid: '2' }, { uid: '3', name: '乙' }];
  const titles = [{ users }, { users, channel_type: 2 }, {}].map(read).map(historyTitle);
  expect(titles).toEqual(['甲 & 乙 chat history', 'Group chat history', 'Chat history']);
  // The title is put together at each call, so the same history follows the new language.
  i18n.setLocale('zh-CN', { persist: false });
  expect(historyTitle(read({ users }))).toBe('甲、乙的聊天记录');
});

it('names a stranger as the history does until more is known, and shows nothing that burns', () => {
  const content = read(history('Far Away', { type: 1, content: 'code 4711', flame: 1 }));
  render(<MergeforwardCell message={fakeMessage(content)} context={fakeContext()} />);
  press('Far Away chat history');
  const dialog = within(screen.getByRole('dialog'));
  dialog.getByText('Far Away');
  // The whole page is searched, because the code could also leak through the preview lines of the
  // card behind the dialog.
  expect(document.body).not.toHaveTextContent('4711');
  // The dialog is open already, so the sender line has to follow what is learned about the person
  // later.
  learnPerson('far', 'Fay');
  dialog.getByText('Fay');
});

it('shows what was written to a file', () => {
  const content = read(history('A', { type: 8, name: 'a.pdf', caption: 'Read it by Friday' }));
  render(<MergeforwardCell message={fakeMessage(content)} context={fakeContext()} />);
  press('A chat history');
  within(screen.getByRole('dialog')).getByText('Read it by Friday');
});

it('outlives its row, and makes way for the preview of a nested file', () => {
  const previews = vi.fn();
  bus.on('vz:file-preview', previews);
  const content = read(history('Outer', history('Inner', { type: 8, name: 'a.pdf', url: 'f/1' })));
  const { unmount } = render(<MergeforwardCell message={fakeMessage(content)} context={fakeContext()} />);
  press('Outer chat history');
  // The message is neither revoked nor deleted, so the dialog must stay when its row goes.
  unmount();
  // Goes down, back and down again before the file is pressed. With the row gone, these buttons
  // can only be the dialog's. The preview then closes the dialog through the bus.
  for (const name of ['Inner chat history', 'Back', 'Inner chat history', 'a.pdf']) press(name);
  expect(screen.queryByRole('dialog')).toBeNull();
  expect(previews).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ name: 'a.pdf', fromUID: 'far' }));
  // A message of a history has no channel, so `previewFileMessage` leaves out all that would point
  // to a conversation.
  expect(previews.mock.lastCall?.[0]).not.toHaveProperty('sourceChannelId');
});

it('shows the other messages of a history in which one has an impossible time or breaks its view', () => {
  // React logs an error even when a boundary catches it; this keeps the expected one out of the
  // output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const content = read({
    msgs: [
      { from_uid: 'far', timestamp: 1e300, payload: { type: 8, name: 'late.pdf' } },
      { from_uid: 'near', timestamp: 1, payload: { type: 8, name: 'broken.pdf' } },
    ],
  });
  // React can't draw an object as text and throws. The name is put in after decoding, so that the
  // fault arises in the view.
  Object.assign(content.msgs[1]?.content ?? {}, { name: {} });
  render(<MergeforwardCell message={fakeMessage(content)} context={fakeContext()} />);
  press('Chat history');
  const dialog = screen.getByRole('dialog');
  within(dialog).getByRole('article', { name: 'late.pdf' });
  expect(dialog).toHaveTextContent('This version can’t show this message');
  expect(dialog).not.toHaveTextContent('NaN');
});
