// @vitest-environment node
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { serveSampleData } from '@service/testing/sampleService';
import { expect, it, vi } from 'vitest';
import { fetchImChannelInfo } from '@/imClient/cache/channelInfo';
import { type MessageContent, PlainTextContent } from '@/imClient/contents';
import { ImClient } from '@/imClient/ImClient';
import { Channel, Message } from '@/imClient/records';
import { startLiveWindow } from '../conversation/testing/liveWindow';
import { shownTextOf } from '../conversation/testing/mountConversation';
import { HurriedClock } from '../testing/hurriedClock';
import { startTestClient } from '../testing/testClient';
import { interpretForwardResult, shouldEmitDocForwarded } from './forwardReport';
import { type ForwardOptions, ForwardService, forwardPlainText } from './forwardService';

/**
 * The tests run against a sample service: `as` gives a signed-in user's own access to it, with
 * which they set the scene and afterwards read what really arrived.
 */
const { service, as } = serveSampleData();
const spaceId = SAMPLE_SPACES.acme;
/**
 * Both are groups, which have channel type 2. People are addressed with type 1.
 */
const [design, launch] = [new Channel('design', 2), new Channel('launch', 2)];

it('forwards to a person, refuses a disbanded group and leaves a muted one to its acknowledgement', async () => {
  const owner = await as('ann');
  await owner.delete('groups/launch/disband');
  await owner.put('groups/design', { forbidden: 1 });
  const bo = await startTestClient(service(), 'bo', { spaceId });
  // Only the chat with Ann asks for receipts, so the settings of the two sent messages must differ
  // further down.
  await bo.channelDataSource.updateSetting({ receipt: 1 }, new Channel('ann', 1));
  const targets = [new Channel('ann', 1), launch, design];
  // The forward looks at disbanding and receipts without waiting for a fetch, so the info of each
  // target has to be cached before it starts.
  await Promise.all(targets.map((channel) => fetchImChannelInfo(bo.im, channel)));

  const sent: Message[] = [];
  // The report is ready before the service has answered. The disbanded group is its only failure:
  // the message to the muted group was handed over, so it counts as an attempt and not as failed.
  const report = await forwardPlainText(targets, 'Look', { spaceId, onSent: (message) => sent.push(message) }, bo);
  expect(report).toMatchObject({ targets: 3, failedTargets: 1, disbanded: 1, messageAttempts: 3, failedMessages: 1 });
  expect(report.failures).toEqual([{ channelID: 'launch', reason: 'disbanded' }]);
  expect(interpretForwardResult(report)).toEqual({ kind: 'partial', failed: 1, total: 3 });

  // The acknowledgements come later and settle the two messages in target order: Ann's becomes
  // normal, the muted group's fails. The disbanded group never reached `onSent`.
  await vi.waitFor(() => expect(sent.map(({ status }) => status)).toEqual(['normal', 'failed']), 10_000);
  expect(sent.map(({ setting }) => setting.receiptEnabled)).toEqual([true, false]);
  // A space is named only in messages to people, so the one to the group carries none.
  expect(sent[1]?.content.encodePayload()).not.toHaveProperty('space_id');
  expect((await owner.history('bo', 1)).at(-1)?.payload).toEqual({ type: 1, content: 'Look', space_id: spaceId });
});

it('names the space only to who is in it, since nobody else would see the message', async () => {
  // Mia is a friend from elsewhere. Chen is left with another space, and Li Ming with none.
  for (const action of ['ask', 'accept'] as const) await service().friend('mia', 'ann', action);
  await (await as('ann')).post(`space/${spaceId}/members/remove`, { uids: ['chen', 'liming'] });
  const ann = await startLiveWindow(service(), 'ann', { spaceId });
  // Sends one message from the open conversation and one through the forward, and answers the
  // space that each names. Both paths must come to the same decision.
  const sentTo = async (uid: string) => {
    const person = new Channel(uid, 1);
    await fetchImChannelInfo(ann.im, person);
    const sent = [await (await ann.open(person)).say('written')];
    await forwardPlainText([person], 'forwarded', { spaceId, onSent: (message) => sent.push(message) }, ann);
    return sent.map(({ content }) => content.encodePayload().space_id);
  };
  // Both are still in the space, so each of the two messages names it.
  for (const uid of ['bo', 'helper']) expect(await sentTo(uid)).toEqual([spaceId, spaceId]);
  for (const uid of ['mia', 'chen', 'liming']) expect(await sentTo(uid)).toEqual([undefined, undefined]);

  // Chen looks from another space. Messages that named the first one would be missing here;
  // without a name both arrive and count as unread.
  const chen = await startLiveWindow(service(), 'chen', { spaceId: SAMPLE_SPACES.blueLab });
  const sender = new Channel('ann', 1);
  await vi.waitFor(() => expect(chen.badge(sender)).toBe(2));
  expect((await chen.open(sender)).shown().slice(-2).map(shownTextOf)).toEqual(['written', 'forwarded']);
});

/** Forwards the texts "a", "b" and "c" through a sender that refuses "b". */
function forwardThree(targets: Channel[], options: ForwardOptions) {
  // Keeps a list of the waits it was asked for, so a test can check the pauses.
  const clock = new HurriedClock();
  const sent: string[] = [];
  async function sender(content: MessageContent, channel: Channel) {
    // A bare string is thrown so that the failure's `error` can be compared directly.
    if (content.conversationDigest === 'b') throw 'refused';
    sent.push(content.conversationDigest);
    return new Message(channel, content);
  }
  const contents = () => ['a', 'b', 'c'].map((text) => new PlainTextContent(text));
  // The options come after `sender`, so a test could replace it too. The client is new and has no
  // channel info, hence no target counts as disbanded.
  const report = ForwardService.send(targets, contents, { sender, ...options }, { im: new ImClient(), clock });
  return { report, sent, clock };
}

it('sends nothing after a failure in serial mode, and everything else in parallel mode', async () => {
  // "b" is the second of three contents, hence index 1.
  const refusal = { channelID: 'design', reason: 'send-error', messageIndex: 1, error: 'refused' };
  const serial = forwardThree([design], { interMessageDelayMs: 200 });
  // "c" was never tried, so its entry has a reason but no error of its own. Setting `error` to
  // undefined removes the one copied from `refusal`.
  expect((await serial.report).failures).toEqual([refusal, { ...refusal, messageIndex: 2, error: undefined }]);
  // The single pause lies between "a" and "b". After the refusal the loop ends before it would
  // pause for "c".
  expect([serial.sent, serial.clock.waits]).toEqual([['a'], [200]]);
  // Counted by messages, "b" and "c" failed out of three, although only one send was refused.
  expect(interpretForwardResult(await serial.report, 'messages')).toEqual({ kind: 'partial', failed: 2, total: 3 });
  expect(shouldEmitDocForwarded(true, interpretForwardResult(await serial.report).kind)).toBe(false);

  const parallel = forwardThree([design], { messageMode: 'parallel' });
  // In parallel mode each content is tried on its own, so "c" goes out and the refusal of "b" is
  // the only failure.
  expect([(await parallel.report).failures, parallel.sent]).toEqual([[refusal], ['a', 'c']]);
  // A forward without targets has nothing that could fail, and counts as a success.
  expect(interpretForwardResult(await forwardThree([], {}).report).kind).toBe('success');
});

it('stops as soon as its context is gone', async () => {
  let active = true;
  // The context ends inside the callback for "a". The next check comes before "b" is handed to the
  // sender, so the forward rejects there and never reaches the second group.
  const options = { channelMode: 'serial', isActive: () => active, onSent: () => (active = false) } as const;
  const { report, sent } = forwardThree([design, launch], options);
  await expect(report).rejects.toThrow('Forward context expired');
  expect(sent).toEqual(['a']);
});
