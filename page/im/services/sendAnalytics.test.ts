// @vitest-environment node
import { expect, it, vi } from 'vitest';
import { PlainTextContent } from '@/imClient/contents';
import { Channel } from '@/imClient/records';
import { createFakeIm } from '@/imClient/testing/fakeIm';
import { isBotfatherChannelID, matchBotfatherCommandEvent } from './botfatherCommands';
import { createSummaryTipPayload, isMessageAuthorAi, isSummaryTipContent } from './messageClasses';
import { SendAnalytics, type SendIntent } from './sendAnalytics';

/**
 * Connects the analytics to a fake client whose socket acknowledges only when told to, so a test
 * can act between sending and the answer.
 */
function setUp() {
  const { im, connect } = createFakeIm();
  const socket = connect();
  const tracker = { isEnabled: () => true, track: vi.fn(), onDisabled: vi.fn() };
  const analytics = new SendAnalytics(im, tracker);
  async function send(intent: Partial<SendIntent> = {}) {
    const message = await im.chatManager.send(new PlainTextContent('hi'), new Channel('g1', 2));
    // The intent is filed under the message's client sequence, which exists only once the message
    // was sent. The acknowledgement later finds it by that number.
    analytics.rememberSendIntent(message.clientSeq, { channelId: 'g1', channelType: 2, ...intent });
    return message;
  }
  return { socket, tracker, analytics, send };
}

it('reports a stored message once, with its reply and each bot it mentions', async () => {
  const { socket, tracker, analytics, send } = setUp();
  const mentionedBots: SendIntent['mentionedBots'] = [
    { id: 'botfather', type: 'system' },
    { id: 'helper', type: 'custom' },
  ];
  socket.acknowledge(await send({ isReply: true, messageId: 'quoted', mentionAis: true, mentionedBots }), 7);
  // The acknowledgement has already reported the message. Asking again must add nothing, and the
  // comparison below would notice a fifth call.
  analytics.trackMessageSent(1);
  // One message makes four events: itself, the reply, and one for each of the two bots. The reply
  // event names the quoted message, not the new one.
  expect(tracker.track.mock.calls).toMatchObject([
    ['message_sent', { object_id: '1', message_id: 'id7', chat_type: 'group', is_thread_reply: true }],
    ['message_replied', { message_id: 'quoted', is_ai_msg: false }],
    ['ai_mentioned', { bot_id: 'botfather', bot_type: 'system', user_id: null }],
    ['ai_mentioned', { bot_id: 'helper' }],
  ]);
});

it('reports nothing of a refused message, nor of one sent before analytics was switched off', async () => {
  const { socket, tracker, send } = setUp();
  // This acknowledgement carries a refusal, so the remembered intent must not turn into an event.
  socket.acknowledge(await send(), 0, 11);
  const pending = await send();
  // Runs what the analytics registered for being switched off. The pending message is accepted
  // only afterwards, when its intent is gone.
  for (const [clearIntents] of tracker.onDisabled.mock.calls) clearIntents();
  socket.acknowledge(pending, 1);
  expect(tracker.track).not.toHaveBeenCalled();
});

// A command ends at a line break, so text may follow on the next line, but "/helpme" is another
// command. Without the slash it is none.
it.each([
  ['/help', 'botfather_help_viewed'],
  ['/help\nme', 'botfather_help_viewed'],
  ['/helpme', 'botfather_command_sent'],
  ['/disconnect', 'bot_agent_disconnected'],
  ['help', undefined],
])('classes the command %j as %s', (text, event) => {
  expect(matchBotfatherCommandEvent(text)).toBe(event);
});

it('knows the bot manager within a space, and an AI by any of its three signs', () => {
  // The name may follow a space prefix, here "s", 32 characters and an underscore. Merely ending
  // in it isn't enough.
  expect([`s${'a'.repeat(32)}_botfather`, 'mybotfather'].map(isBotfatherChannelID)).toEqual([true, false]);
  const { im } = createFakeIm();
  im.channelManager.setChannelInfoForCache({ channel: new Channel('helper', 1), title: '', orgData: { robot: 1 } });
  // One uid for each sign: the cached robot flag, the list of assistants and the system bots. "bo"
  // has none, and the empty uid is refused although the list contains it.
  const uids = ['helper', 'assistant', 'botfather', 'bo', ''];
  expect(uids.filter((uid) => isMessageAuthorAi(uid, im, ['assistant', '']))).toEqual(uids.slice(0, 3));
});

it('recognises a summary tip by its exact shape', () => {
  const tip = createSummaryTipPayload('bo', 'Bo');
  // Each breaks one rule: two authors, a uid that isn't a string, another text, and no object at
  // all.
  const others = [
    { ...tip, extra: [...tip.extra, ...tip.extra] },
    { ...tip, extra: [{ uid: 1, name: 'Bo' }] },
    { ...tip, content: '{0} joined' },
    null,
  ];
  // The tip is accepted both as a bare payload and inside a content.
  expect([tip, { content: tip }, ...others].filter(isSummaryTipContent)).toEqual([tip, { content: tip }]);
});
