// @vitest-environment node
import { expect, it } from 'vitest';
import type { Message } from '@/imClient/records';
import { makeImageBlock } from '@/messages/text/richTextContent';
import { type ChatSendRequest, type EditorContentBlock, HandlerType } from '../../contracts';
import { buildRichTextMixed } from '../../sending/richTextMixed';
import { buildChatSendPlan } from './buildPlan';
import { executeChatSendPlan } from './executePlan';
import { settleChatSendExecution } from './settleExecution';

/**
 * The files have no type, so their names alone decide the kind. `png` without a dot still counts
 * as a picture.
 */
const attachment = (name: string) => ({ id: name, file: new File([], name) });
/**
 * `text` and `restoreText` differ on purpose: the test of what comes back would otherwise pass
 * with the wrong one of them.
 */
const text: EditorContentBlock = { type: 'text', text: 'hi', restoreText: 'hi, marked', plain: { text: 'hi' } };
const image: EditorContentBlock = { type: 'file', ...attachment('in.png') };
const pdf: EditorContentBlock = { type: 'file', ...attachment('in.pdf') };
const poll: EditorContentBlock = { type: 'extension:poll', id: 'poll', payload: {} };

/**
 * The target is there in every request, so each plan must either place the quote or, as an edit of
 * a picture alone, be empty.
 */
function reply(
  tops: string[],
  editorBlocks: EditorContentBlock[],
  handlerType: number = HandlerType.reply,
): ChatSendRequest {
  return {
    text: 'hi',
    topFiles: tops.map(attachment),
    editorBlocks,
    sendTarget: { replyMessage: {} as Message, handlerType },
  };
}

// A star marks the operation that carries the quote.
it.each<[ChatSendRequest, string[]]>([
  [reply(['a.png', 'png'], [text]), ['send_rich_text* top:a.png top:png editor:0']],
  [reply(['a.pdf', 'b.png'], [text]), ['send_media top:a.pdf', 'send_media top:b.png', 'send_text* editor:0']],
  [reply(['a.pdf'], [text, image, text]), ['send_media top:a.pdf', 'send_rich_text* editor:0 editor:1 editor:2']],
  [
    reply([], [image, text, pdf, text]),
    ['send_media editor:0', 'send_text* editor:1', 'send_media editor:2', 'send_text editor:3'],
  ],
  [reply(['a.png'], [image]), ['send_media top:a.png', 'send_media editor:0', 'send_text* reply:empty']],
  [reply([], [poll]), ['extension:poll editor:0', 'send_text* reply:empty']],
  [reply([], [{ ...poll, acceptsSendTarget: true }, text]), ['extension:poll* editor:0', 'send_text editor:1']],
  [reply(['a.pdf'], [text, image, text], HandlerType.edit), ['edit_text* editor:0 editor:2']],
  [reply([], [image], HandlerType.edit), []],
])('plan %#', (request, expected) => {
  // Each operation is flattened to its kind, a star for the target and its part ids. One string
  // thus checks order, ownership and quote together.
  const plan = buildChatSendPlan(request);
  expect(plan.map(({ kind, sendTarget, partIds }) => `${kind}${sendTarget ? '*' : ''} ${partIds.join(' ')}`)).toEqual(
    expected,
  );
});

it('sends a picture that no browser draws as a file, with the text behind it', () => {
  // Neither the type `image/heic` nor the ending `.heic` is among those that can be drawn, so the
  // text cannot join it in a rich text.
  const photo = { id: 'p', file: new File([], 'p.heic', { type: 'image/heic' }) };
  const plan = buildChatSendPlan({ ...reply([], [text]), topFiles: [photo] });
  expect(plan.map(({ kind }) => kind)).toEqual(['send_media', 'send_text']);
});

/**
 * Plans, runs and settles a request with a transport that refuses the named parts. An operation of
 * several parts fails whole if one of them is named.
 */
async function outcomeOf(request: ChatSendRequest, ...failing: string[]) {
  const enqueued = await executeChatSendPlan(
    buildChatSendPlan(request),
    async ({ partIds }) => {
      if (partIds.some((id) => failing.includes(id))) throw new Error('refused');
    },
    { onEnqueued() {}, onFailed() {} },
  );
  return settleChatSendExecution(request, enqueued);
}

it('goes on after a failure, and gives back only what did not go out', async () => {
  // The PDF in the editor rules out rich text, so five operations run. `b.pdf` and `editor:1` get
  // through; the text that carried the target fails, so the target has to come back with the text
  // and the picture.
  expect(await outcomeOf(reply(['a.pdf', 'b.pdf'], [text, pdf, image]), 'top:a.pdf', 'editor:0', 'editor:2')).toEqual({
    editorConsumed: true,
    consumedTopIds: ['b.pdf'],
    unsentEditorBlocks: [
      { type: 'text', text: 'hi, marked' },
      { type: 'attachment', id: 'in.png' },
    ],
    restoreSendTarget: true,
  });
});

it('sends no empty reply when none of its files went out', async () => {
  // The file fails, so the empty text that depends on it is skipped and nothing counts as sent.
  expect(await outcomeOf(reply(['a.pdf'], []), 'top:a.pdf')).toMatchObject({
    editorConsumed: false,
    restoreSendTarget: true,
  });
  // Here the file and then the empty reply go out. The reply carries the target, so it need not be
  // restored.
  expect(await outcomeOf(reply(['a.pdf'], []))).toMatchObject({ editorConsumed: true, restoreSendTarget: false });
});

it('counts the mentions of rich text in its plain text', async () => {
  // The offset counts within the part's own text, not within the whole message.
  const part = (offset: number) => ({
    text: 'ab',
    mention: { uids: ['u1'], entities: [{ uid: 'u1', offset, length: 1 }] },
  });
  const { mention, plain } = await buildRichTextMixed([part(0), { image: new File([], 'a.png') }, part(1)], async () =>
    makeImageBlock({ url: 'https://a.test/a.png' }),
  );
  // The picture stands in the plain text as four characters. The second part therefore begins at 2
  // + 4 = 6, and its mention at offset 1 moves to 7.
  expect(plain).toBe('ab[图片]ab');
  // The user is mentioned twice but listed once in `uids`, as the matcher also compares the length
  // of arrays.
  expect(mention).toMatchObject({ uids: ['u1'], entities: [{ offset: 0 }, { offset: 7 }] });
});
