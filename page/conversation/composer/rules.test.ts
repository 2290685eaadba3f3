/*
 * Checks the composer's small decisions by tables of input and expected answer: keys, pasting,
 * limits for files, bot commands, mentions, emoji and an assistant's intents. Most cases call a
 * plain function; those for pasting and files pass in a minimal composer of their own, and the
 * emoji case swaps the shared service for a fresh one.
 */
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { i18n } from '@/framework/text/i18n';
import { DefaultEmojiService } from '@/im/emoji/emojiService';
import { buildMentionDropdownItems } from '@/im/message/mentionPicker';
import { classifyAssistantIntentText } from '../sending/assistantIntent';
import { addPendingAttachments } from '../sending/pendingFiles';
import { decideComposerKeyboard } from './editor/keyboard';
import { decideComposerPaste } from './editor/pasteDecision';
import { pasteRichText } from './editor/richTextPaste';
import { parseBotCommands } from './suggestions/botCommands';
import { buildEmojiSuggestItems, trailingEmojiQuery } from './suggestions/emojiSuggestion';
import { paragraphOf } from './text/inlineNodes';
import { draftTextOf } from './text/serializeEditor';

// No `slashItemCount` and a count of 0 are different states: with 0, Escape still closes the slash
// list, although Enter sends as if there were none.
it.each([
  ['Enter', {}, 'send'],
  ['Shift+Enter', {}, 'pass'],
  ['Alt+Enter', {}, 'alt-enter'],
  ['Enter', { isSuggesting: true }, 'pass'],
  ['Alt+Enter', { slashItemCount: 3 }, 'select-slash'],
  ['Enter', { slashItemCount: 0 }, 'send'],
  ['Escape', { slashItemCount: 0 }, 'close-slash'],
  ['ArrowUp', {}, 'pass'],
])('%s with %o: %s', (keys, lists, decision) => {
  // The pattern drops everything up to the last plus, so `Shift+Enter` gives the key `Enter` and
  // sets `shiftKey`.
  const event = { key: keys.replace(/.*\+/, ''), shiftKey: keys.includes('Shift'), altKey: keys.includes('Alt') };
  expect(decideComposerKeyboard(event, { isSuggesting: false, ...lists })).toBe(decision);
});

describe('pasting', () => {
  const files = [new File([], 'a.png')];

  // A token split by tags must still be found, so the HTML has to be searched as text. Files win
  // over HTML with just a picture and over plain text that is just a path, but not over real text
  // or a table.
  it.each([
    [{ plainText: 'key: sk-abcdefghijkl' }, 'block-secret'],
    [{ html: '<b>sk-abcdef</b>ghijkl' }, 'block-secret'],
    [{ plainText: 'task-abcdefghijkl sk-abcdefghijk' }, 'default'],
    [{ html: '<style>p{}</style><img src="x">', files }, 'files'],
    [{ html: '<p>text</p>', files }, 'default'],
    [{ plainText: '/home/li/a.png', files }, 'files'],
    [{ plainText: 'a.png\nand more', files }, 'default'],
    [{ html: '<table><tr><td>a</td></tr></table>', plainText: 'a', files }, 'default'],
  ])('%o is %s', (clipboard, kind) => {
    expect(decideComposerPaste({ plainText: '', html: '', files: [], ...clipboard }).kind).toBe(kind);
  });

  it('rebuilds a copied message at once, with the mentions that hold here', async () => {
    const inserted: object[] = [];
    const mentions = [
      { uid: 'u1', offset: 0, length: 4 },
      { uid: 'u1', offset: 2, length: 2 },
      { uid: 'u1', offset: 5, length: 4 },
      { uid: '-2', offset: 10, length: 4 },
    ];
    // Not awaited, because the last argument returns a promise that never settles. The check below
    // passes only if all nodes go in without waiting for the picture.
    void pasteRichText(
      {
        version: 1,
        blocks: [
          { type: 'text', text: '@Ann @Bob @所有人', mentions },
          { type: 'image', url: 'slow', name: 'a.png' },
          { type: 'file', name: 'a.pdf' },
        ],
      },
      {
        members: () => [{ uid: 'u1', name: 'Ann' }],
        insert: (nodes) => inserted.push(...nodes),
        // `push` answers the new length, so the comparison with 0 yields the true that reports
        // success.
        addFiles: async ([file]) => inserted.push({ type: 'text', text: ` ${file?.name} ` }) > 0,
      },
      () => new Promise(() => {}),
    );
    expect(draftTextOf(paragraphOf(inserted))).toBe('@[u1:Ann] @Bob @所有人 a.png [文件] a.pdf');
  });
});

const MIB = 1024 * 1024;
// With 60 MiB already there, 40 MiB more makes exactly 100 and is allowed, while one byte more is
// refused. The first blocked file is the one named, in lower case: `b.EXE` gives `exe`, and
// `c.vbs` goes unmentioned.
it.each<[Record<string, number>, string | undefined]>([
  [{ 'a.txt': 1, 'b.EXE': 1, 'c.vbs': 1 }, 'blockedExtension exe'],
  [{ exe: 1 }, 'blockedExtension exe'],
  [{ 'a.zip': 100 * MIB + 1 }, 'fileTooLarge'],
  [{ 'a.zip': 40 * MIB + 1 }, 'totalTooLarge'],
  [{ 'a.zip': 40 * MIB }, undefined],
])('beside 60 MiB, %o meets %s', async (sizes, refusal) => {
  const [key, extension] = refusal?.split(' ') ?? [];
  const composer = { isLive: true, getAttachmentFiles: () => [{ size: 60 * MIB } as File], addAttachment: vi.fn() };
  // Plain objects with a name and a size stand for the files, so no case has to allocate 100 MiB.
  const files = Object.entries(sizes).map(([name, size]) => ({ name, size }) as File);
  const values = { extension, name: 'a.zip', max: '100.0 MB' };
  // Without a refusal `key` is undefined, and so is the expected answer.
  expect(await addPendingAttachments(composer, files)).toBe(
    key && i18n.t(`base.conversation.upload.${key as 'failed'}`, { values }),
  );
  expect(composer.addAttachment).toHaveBeenCalledTimes(refusal ? 0 : 1);
});

it('reads a bot’s commands in both shapes, and nothing else', () => {
  // A missing slash is added and an existing one kept. The null and the entry without a command
  // are dropped without losing their neighbours.
  expect(parseBotCommands('[{"cmd":"help","remark":"Helps"},null,{"command":"/go"},{"description":"x"}]')).toEqual([
    { command: '/help', description: 'Helps' },
    { command: '/go', description: '' },
  ]);
  // Broken JSON, an object instead of a list and no input at all give an empty list instead of an
  // error.
  expect(['{', '{"cmd":"x"}', undefined].flatMap(parseBotCommands)).toEqual([]);
});

// An empty query keeps the order of the members. `王明` puts `王明[外包]` first because the name without
// its bracket fits exactly; `zm` fits the initials of `张明` whole but those of `陈志明` only from the
// second on.
it.each([
  ['', 'Joanna, Anna Weber, 安宁, Ann Lee, 王明明, 王明[外包], 陈志明, 张明'],
  ['Ann', 'Ann Lee, Anna Weber, 安宁, Joanna'],
  ['wangming', '王明[外包], 王明明'],
  ["wang'm", '王明明, 王明[外包]'],
  ['王明', '王明[外包], 王明明'],
  ['zm', '张明, 陈志明'],
  ['boss', '陈志明'],
])('offers for "@%s" what reads so, then what begins so: %s', (query, names) => {
  const joined = 'Joanna, Anna Weber, 安宁, Ann Lee, 王明明, 王明[外包], 陈志明, 张明'.split(', ');
  // The name doubles as uid, so the result can be compared as a list of names. One member has a
  // remark, by which `boss` finds him.
  const members = joined.map((name) => ({ uid: name, name, remark: name === '陈志明' ? 'Boss' : '' }));
  const options = { includeBroadcastMentions: false, externalResolver: () => ({ isExternal: false }) };
  expect(buildMentionDropdownItems({ query, members, ...options }).map(({ uid }) => uid)).toEqual(names.split(', '));
});

it('takes a Chinese word of two characters or more for the name of an emoji', () => {
  // Latin letters before the word do not matter, but a bracket or an at sign directly before it,
  // or a space behind it, leaves no query.
  expect(['ok使命', '使', '[使命', '@使命', '使命 '].map(trailingEmojiQuery)).toEqual(['使命', '', '', '', '']);
});

it('offers the service’s emoji as soon as they have arrived', () => {
  const service = new DefaultEmojiService();
  // The suggestions read the shared service, so its getter is replaced by an empty one that other
  // tests have not filled, and put back when the test ends.
  const shared = vi.spyOn(DefaultEmojiService, 'shared', 'get').mockReturnValue(service);
  onTestFinished(() => shared.mockRestore());
  expect(buildEmojiSuggestItems('收到')).toEqual([]);
  service.applyManifest({ list: [{ key: '[收到了]', name: '收到了', url: 'https://a.test/ok.png' }] });
  expect(buildEmojiSuggestItems('收到')).toMatchObject([{ key: '[收到了]', label: '收到了' }]);
});

it('tells what an assistant was asked for', () => {
  // The question mark decides last: `Summarize this?` is still a summary. `classic?` contains the
  // letters of `class` and must not pass for a request for code.
  const texts = ['Summarize this?', '分析一下', '帮我写一个排序函数', 'classic?', ''];
  expect(texts.map(classifyAssistantIntentText)).toEqual(['summary', 'analysis', 'code_gen', 'qa', 'other']);
});
