// @vitest-environment node
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { deleteCurrentImChannelInfo, setCurrentImChannelInfoCache } from '@/framework/im/currentImChannels';
import { setImChannelInfoCache } from '@/imClient/cache/channelInfo';
import { setImChannelSubscribersCache } from '@/imClient/cache/subscribers';
import { PlainTextContent } from '@/imClient/contents';
import { StreamFlag, type WireMessage } from '@/imClient/frames';
import { Channel } from '@/imClient/records';
import { wireMessage } from '@/imClient/testing/fakeIm';
import { Convert } from '../convert/convert';
import { ProhibitwordsService } from '../services/prohibitwordsService';
import { createTestScope } from '../testing/testScope';
import { BubblePosition } from './continuation';
import { getEffectiveContent } from './effectiveContent';
import { buildMentionDropdownItems } from './mentionPicker';
import { buildMessageMentions, readMentionFlags } from './mentions';
import { MessageWrap } from './messageWrap';
import { PartType } from './parts';

const scope = createTestScope();
setImChannelSubscribersCache(scope.im, new Channel('g1', 2), [{ uid: 'bot', name: '', orgData: { robot: 1 } }]);
setImChannelInfoCache(scope.im, { channel: new Channel('bo', 1), title: 'Bo', orgData: { robot: 0 } });

const wrap = (fields: Partial<WireMessage> = {}) =>
  new MessageWrap(Convert.toMessage(wireMessage(fields), scope.im), scope);
const entity = (uid: string, offset: number, length: number) => ({ uid, offset, length });

/** The text with its parts marked: {mention=uid}, (emoji), <link>. */
function marked({ parts }: MessageWrap): string {
  return parts.map(({ type, text, data }) => [text, `(${text})`, `{${text}=${data?.uid}}`, `<${text}>`][type]).join('');
}

describe('the parts of a text', () => {
  it.each([
    ['a😀[有品位]✌️ www.a.io/x?y=1, HTTP://b.io', undefined, 'a(😀)([有品位])(✌️) <www.a.io/x?y=1>, HTTP://b.io'],
    ['see https://a.io/p.', undefined, 'see <https://a.io/p>.'],
    ['😀@Li Ming hi', { entities: [entity('li', 2, 8)] }, '(😀){@Li Ming=li} hi'],
    ['@A@B x', { entities: [entity('b', 2, 2), entity('a', 0, 3)] }, '{@A@=a}B x'],
    ['Bo @所有AI', { entities: [entity('bo', 0, 2), entity('-3', 3, 5)] }, 'Bo @所有AI'],
    ['@Bo', { entities: [entity('x', 0, 9)], uids: ['bo'] }, '{@Bo=bo}'],
    ['@Bo @all', { all: 1, entities: [entity('bo', 0, 3)] }, '{@Bo=bo} {@all=all}'],
    ['a@b.io @ALL @陈晨 @Bo', { uids: ['chen'] }, 'a@b.io @ALL {@陈晨=chen} @Bo'],
    ['@Bo @x', { ais: 1, uids: ['bo', 'bot'] }, '{@Bo=bo} @x'],
    ['@Bo @x', { ais: 1, uids: ['bo', 'stranger'] }, '@Bo @x'],
    ['@x', { ais: 1, uids: ['bot'] }, '@x'],
    ['@Allen @所有人', { all: 1 }, '{@All=all}en {@所有人=all}'],
    ['@所有人', { humans: 1 }, '@所有人'],
  ])('%s with %j', (content, mention, expected) => {
    expect(marked(wrap({ payload: { type: 1, content, mention } }))).toBe(expected);
  });

  it.each([
    ['👍', '(👍)'],
    ['👍🏽', '👍🏽'],
    ['👍👍🏽👍', '(👍)👍🏽(👍)'],
    ['😮\u200d💨', '😮\u200d💨'],
    ['❤️\u200d🔥', '❤️\u200d🔥'],
    ['👍\ufe0f', '👍\ufe0f'],
  ])('take no emoji out of a longer sign: %s', (content, expected) => {
    expect(marked(wrap({ payload: { type: 1, content } }))).toBe(expected);
  });

  it.each([
    ['@Bob hello there', undefined, '@Bob hello there'],
    ['@Alice hi', undefined, '{@Alice=alice} hi'],
    ['Hi @Alicea and @Alice', undefined, 'Hi @Alicea and {@Alice=alice}'],
    ['@Bob hello there', { entities: [entity('bob', 0, 4)] }, '{@Bob=bob} hello there'],
  ])('of "@Alice hello" edited to "%s" with %j', (content, mention, expected) => {
    const message = wrap({
      payload: { type: 1, content: '@Alice hello', mention: { entities: [entity('alice', 0, 6)] } },
    });
    message.message.remoteExtra = Convert.toMessageExtra({ content_edit: { type: 1, content, mention } }, scope.im);
    expect(marked(message)).toBe(expected);
  });

  it('are kept until they are reset, and then follow an edit', () => {
    const message = wrap({ payload: { type: 1, content: '@Bo a', mention: { uids: ['bo'] } } });
    const { parts } = message;
    message.message.remoteExtra = Convert.toMessageExtra({ content_edit: { type: 1, content: '@Bo b' } }, scope.im);
    expect(message.parts).toBe(parts);
    message.resetParts();
    expect(marked(message)).toBe('{@Bo=bo} b');
    expect(wrap({ payload: { type: 1002, content: 'notice' } }).parts).toEqual([]);
  });

  it.each([
    [{ humans: 1 }, ['@所有人']],
    [{ all: 1 }, ['@所有人']],
    [{ all: 1, ais: 1 }, ['@所有人', '@所有AI']],
    [{ ais: 1 }, ['@所有AI']],
  ])('give the mention list for %j', (mention, names) => {
    const { parts, content } = wrap({ payload: { type: 1, content: '@所有人', mention } });
    expect(buildMessageMentions(parts, readMentionFlags(content), PartType.mention).map(({ name }) => name)).toEqual(
      names,
    );
  });
});

it('joins the messages of one sender into runs', () => {
  const list = [
    ...[0, 599, 1198, 1798].map((timestamp) => wrap({ timestamp })),
    wrap({ timestamp: 1799, revoke: 1 }),
    wrap({ timestamp: 1800 }),
    wrap({ timestamp: 1801, from_uid: 'ann' }),
  ];
  for (const [at, message] of list.entries())
    Object.assign(message, { preMessage: list[at - 1], nextMessage: list[at + 1] });
  const { first, middle, last, single } = BubblePosition;
  expect(list.map(({ bubblePosition }) => bubblePosition)).toEqual([
    first,
    middle,
    last,
    single,
    single,
    single,
    single,
  ]);
});

it('shares the revision between the wrappers of one record, but not the reason code', () => {
  const listed = wrap();
  const queued = new MessageWrap(listed.message, scope);
  queued.status = 'failed';
  queued.reasonCode = 11;
  expect([listed.revision, listed.reasonCode, queued.reasonCode]).toEqual([2, 0, 11]);
  listed.status = 'normal';
  expect(queued.reasonCode).toBe(1);
});

it('reads a stream as one text until it ends, and masks a word that came in two pieces', () => {
  vi.spyOn(ProhibitwordsService.shared, 'filter').mockImplementation((text) =>
    String(text).replace('secret', '******'),
  );
  const message = wrap({ stream_no: 's', payload: { type: 1, content: 'a sec' } });
  message.message.streams = [{ clientMsgNo: 'c', streamSeq: 2, content: new PlainTextContent('ret') }];
  const said = getEffectiveContent(message);
  expect([said, said.encodeJSON()]).toMatchObject([{ text: 'a ******' }, { content: 'a secret' }]);
  expect(message.isStreaming).toBe(true);
  message.message.streamFlag = StreamFlag.end;
  expect(message.isStreaming).toBe(false);
});

it.each([
  ['  ', ['所有人', '所有AI', 'Bo Berg', '李明', 'Captain', '']],
  ['BER', ['Bo Berg']],
  ['lm', ['李明']],
  ['capt', ['Captain']],
  ['chen', ['Captain']],
  ['boss', ['Captain']],
])('offers for the query "%s" %j, by the names that everybody knows', (query, names) => {
  const chen = new Channel('chen', 1);
  setCurrentImChannelInfoCache({ channel: chen, title: 'Chen', orgData: { remark: 'My boss' } });
  onTestFinished(() => deleteCurrentImChannelInfo(chen));
  const items = buildMentionDropdownItems({
    query,
    members: [
      { uid: 'bo', name: 'Bo Berg' },
      { uid: 'li', name: '李明' },
      { uid: 'chen', name: 'Chen', remark: 'Captain' },
      { uid: 'nameless', name: '' },
    ],
    externalResolver: () => ({ isExternal: false }),
  });
  expect(items.map(({ name }) => name)).toEqual(names);
});
