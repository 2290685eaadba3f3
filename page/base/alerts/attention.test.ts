/*
 * Follows a message from its arrival to the pop-up and the tone, or to silence. Some tests call
 * `processMessageAttention` with a claim store of their own; others go through
 * `scheduleMessageAttention`, which first waits for the chat's info and uses the browser's shared
 * coordinator. The last two check on their own how drawing is awaited and how document paths are
 * told.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { group, infoOf, person, startFakeSession, thread } from '@/chat/testing/fakeSession';
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { notificationUtil } from '@/framework/notification/notificationUtil';
import { resetApp } from '@/framework/testing/testApp';
import { setImChannelInfoCache } from '@/imClient/cache/channelInfo';
import { PlainTextContent } from '@/imClient/contents';
import { StreamFlag } from '@/imClient/frames';
import { type Channel, type ChannelInfo, Message } from '@/imClient/records';
import { quickMuteStore } from '../quickMute/quickMuteStore';
import { processMessageAttention, scheduleMessageAttention } from './attention';
import { captureAttentionSession } from './attentionSession';
import { SingleAlertCoordinator } from './claims/coordinator';
import { InMemoryAlertClaimStore } from './claims/memoryStore';
import { isDocumentScenePath } from './decision';
import { whenDrawn } from './inView';

beforeEach(() => {
  const { im } = startFakeSession();
  // The group and the sender are known beforehand, so only tests that use other ids have to wait
  // for a lookup.
  setImChannelInfoCache(im, infoOf(group('g1'), { orgData: { space_id: 'A' } }));
  setImChannelInfoCache(im, infoOf(person('bo'), { orgData: { displayName: 'Bo' } }));
});

afterEach(() => {
  quickMuteStore.setUserId('');
  resetApp();
  vi.useRealTimers();
});

/**
 * The fixed id '1' serves where each run has a fresh claim store. Tests that use the shared
 * coordinator pass an id of their own, or an earlier claim could silence them.
 */
function messageOf(fields: Partial<Message>): Message {
  const stored = { fromUID: 'bo', messageID: '1', header: { reddot: true, noPersist: false } };
  return Object.assign(new Message(group('g1'), new PlainTextContent('hi')), stored, fields);
}

/** Notes the bodies of the pop-ups, and the tones. */
function noteAlerts(): unknown[] {
  // One array takes both kinds, so a test also sees that the pop-up comes before the tone.
  const alerts: unknown[] = [];
  vi.spyOn(notificationUtil, 'sendMessageNotification').mockImplementation(async (_, body) => void alerts.push(body));
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(async () => void alerts.push('tone'));
  return alerts;
}

/** What a message brings. `meanwhile` happens while its claim is pending. */
async function alertsOf(fields: Partial<Message>, meanwhile?: () => void): Promise<unknown[]> {
  const alerts = noteAlerts();
  const coordinator = new SingleAlertCoordinator({ claimStore: new InMemoryAlertClaimStore() });
  const processed = processMessageAttention(messageOf(fields), captureAttentionSession(), coordinator);
  // After 100 ms the claim has to be still pending, or `meanwhile` would come too late to cancel
  // anything. The next 1000 ms let it settle.
  await vi.advanceTimersByTimeAsync(100);
  meanwhile?.();
  await vi.advanceTimersByTimeAsync(1000);
  // Awaited only after the timers have moved, since the claim's wait can't end while they stand
  // still.
  await processed;
  return alerts;
}

const flame = Object.assign(new PlainTextContent('secret'), { contentObj: { flame: 1 } });

// The thread's body has no name in front, because only a group's messages get one. The last two
// cases are stopped by the decision itself, as `processMessageAttention` doesn't ask
// `isSilentMessage` first.
test.each<[string, Partial<Message>, unknown[]]>([
  ['in a group', {}, ['Bo: hi', 'tone']],
  ['in a thread', { channel: thread('g1____t') }, ['hi', 'tone']],
  ['that burns', { content: flame }, ['Bo: [This is a burn-after-reading message. View it on mobile.]', 'tone']],
  ['without a red dot', { header: { reddot: false, noPersist: false } }, []],
  ['that continues a stream', { streamOn: true, streamSeq: 3, streamFlag: StreamFlag.running }, []],
])('a message %s', async (_name, fields, expected) => {
  expect(await alertsOf(fields)).toEqual(expected);
});

// The first two make the captured session outdated, so each further question goes unanswered. The
// other two leave it current and change the decision that is asked again before the alert.
test.each<[string, () => unknown]>([
  ['a switch of space', () => (ZERuv.shared.currentSpaceId = '')],
  ['a new login', () => (ZERuv.loginInfo.token = 'another')],
  ['switching notifications off', () => (ZERuv.shared.notificationIsClose = true)],
  ['a pause', () => quickMuteStore.applyRemoteCMD({ revision: 1, paused: true })],
])('%s during the wait cancels the alert', async (_name, meanwhile) => {
  expect(await alertsOf({}, meanwhile)).toEqual([]);
});

test('an alert in a group names its sender, also one whom no list knows yet', async () => {
  // The name is requested before the claim and read only when the body is built, so it can arrive
  // during the claim's wait.
  currentImRuntime().config.provider.channelInfoCallback = async (asked) =>
    infoOf(asked, { orgData: { displayName: 'Chen' } });
  expect(await alertsOf({ fromUID: 'chen' })).toEqual(['Chen: hi', 'tone']);
});

test.each<[string, Channel, Partial<ChannelInfo>, unknown[]]>([
  ['a new group', group('new'), { orgData: { space_id: 'A' } }, ['Bo: hi', 'tone']],
  ['another space’s thread', thread('lab____t'), { orgData: { space_id: 'B' } }, []],
  ['a muted person', person('chen'), { mute: true }, []],
])('the first message of %s waits until that is known', async (_name, channel, fields, expected) => {
  const alerts = noteAlerts();
  currentImRuntime().config.provider.channelInfoCallback = async (asked) => infoOf(asked, fields);
  // Goes through the scheduling function because that is what waits for the chat's info. The
  // channel's id as message id keeps the cases' claims apart.
  scheduleMessageAttention(messageOf({ channel, messageID: channel.channelID }), captureAttentionSession());
  await vi.advanceTimersByTimeAsync(1000);
  expect(alerts).toEqual(expected);
});

test('a tab that nobody has touched, which may not sound, leaves the others time to alert', async () => {
  Object.assign(navigator, { userActivation: { hasBeenActive: false } });
  // Without this, later tests would keep the untouched state and its head start.
  onTestFinished(() => void Reflect.deleteProperty(navigator, 'userActivation'));
  const alerts = noteAlerts();
  scheduleMessageAttention(messageOf({ messageID: 'untouched' }), captureAttentionSession());
  // The head start is 2500 ms, so at 2600 the claim isn't settled yet; the alert has come by 3600.
  await vi.advanceTimersByTimeAsync(2600);
  // A copy, because `alerts` goes on growing.
  const early = [...alerts];
  await vi.advanceTimersByTimeAsync(1000);
  expect([early, alerts]).toEqual([[], ['Bo: hi', 'tone']]);
});

test('a window that is hidden just as a message arrives in its open chat does not wait for a frame', async () => {
  const area = document.body.appendChild(document.createElement('div'));
  onTestFinished(() => area.remove());
  Object.assign(area.dataset, { conversationChannelId: 'g1', conversationChannelType: '2' });
  area.getBoundingClientRect = () => new DOMRect(0, 0, 100, 100);
  ZERuv.currentMenuId = 'chat';
  vi.spyOn(document, 'hasFocus').mockReturnValue(true);
  // Never calls back, as in a hidden window. One request and one run together show that a frame
  // was asked for and that the wait ended without it.
  const frames = vi.spyOn(globalThis, 'requestAnimationFrame').mockReturnValue(0);
  const run = vi.fn();
  void whenDrawn(new Message(group('g1'), new PlainTextContent('hi'))).then(run);
  await vi.advanceTimersByTimeAsync(1000);
  expect([frames.mock.calls.length, run.mock.calls.length]).toEqual([1, 1]);
});

test('document pages are told by their path', () => {
  // The first two match, with trailing slashes or behind another segment. The others fail by an id
  // of 129 characters, a further segment or no id at all.
  const paths = ['/d/a_B-1//', '/ppt/d/x', `/d/${'x'.repeat(129)}`, '/d/x/edit', '/d/', '/'];
  expect(paths.filter(isDocumentScenePath)).toEqual(paths.slice(0, 2));
});
