/*
 * Runs browser windows against a test service and checks which events raise a desktop notification
 * or a tone, and how the space switcher counts unread messages. `recordAlerts` puts a recorder in
 * place of the browser's notification class and gathers the alerts of all windows in one array, so
 * it has to run before the page loads. The tests then send messages through the service and poll
 * that array. Silence can't be waited for, so a message that does alert is sent last: once it is
 * in the array, whatever stands before it is all that the earlier ones caused.
 */
import { SAMPLE_SPACES, SAMPLE_THREADS } from '@service/sample/sampleIds';
import { actAs } from '@service/testing/sampleService';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { duringOutage, log, open, start, writeToAnn } from '../chat/steps';
import { test } from '../support/journey';
import { mainWindow, signIn, switcher } from '../support/steps';
import { say } from './steps';

/** Notes the notifications ("title | body") and tones of all windows of the profile, before any of them starts. */
async function recordAlerts(page: Page): Promise<string[]> {
  // The array lives in the test process and goes on filling after it is returned, so callers poll
  // this very reference.
  const alerts: string[] = [];
  await page.context().exposeFunction('noteAlert', (alert: string) => alerts.push(alert));
  // Set on the context and not on the page, so that it also runs in windows opened later, and
  // again after each navigation.
  await page.context().addInitScript(() => {
    const note = (alert: string) => Reflect.get(window, 'noteAlert')(alert);
    class Recorded {
      static permission = 'granted';
      constructor(title: string, { body }: NotificationOptions) {
        // Each window keeps its own latest notification here, which lets a test call its `onclick`
        // and tell which window raised it.
        Object.assign(window, { lastNotification: this });
        note(`${title} | ${body}`);
      }
      close() {}
    }
    Object.assign(window, { Notification: Recorded });
    // Taken before the replacement below, which would otherwise call itself without end.
    const { play } = HTMLMediaElement.prototype;
    HTMLMediaElement.prototype.play = function () {
      // Noted before playing starts, so the tone counts even if the browser refuses to play it.
      note('tone');
      return play.call(this);
    };
  });
  return alerts;
}

test('the page that follows a sign-in asks once whether notifications are allowed', async ({ newProfile }) => {
  const page = await newProfile();
  // Runs again on reload, in a fresh `window`, so a `hasAsked` from before the reload can't linger
  // and the second check speaks for the new page alone.
  await page.addInitScript(() => {
    const requestPermission = async () => Object.assign(window, { hasAsked: true });
    Object.assign(window, { Notification: { permission: 'default', requestPermission } });
  });
  const hasAsked = async () => {
    // `evaluate` answers at once. Without this wait a "not asked" could merely mean that the page
    // had not got that far.
    await mainWindow(page).waitFor();
    return page.evaluate(() => 'hasAsked' in window);
  };
  await page.goto('/');
  await signIn(page, 'ann');
  expect(await hasAsked()).toBe(true);
  await page.reload();
  expect(await hasAsked()).toBe(false);
});

test('three windows give one alert, also for a stream, and a message in view gives none', async ({
  service,
  newProfile,
}) => {
  const first = await newProfile({ user: 'ann' });
  const alerts = await recordAlerts(first);
  // All three share the context of the first, and with it one profile and one array of alerts.
  const windows = [first, await first.context().newPage(), await first.context().newPage()];
  for (const page of windows) await open(await start(page), 'Launch');

  await say(service, 'bo', 'everyone', 'hello');
  await expect.poll(() => alerts).toEqual(['全员 | Bo Berg: hello', 'tone']);
  // In a window without a notification the optional call gives undefined, so the first half holds
  // and the `in` check makes it false. Where there is one, its handler runs and the result is
  // true. With an alert in the second window this gives [false, true, false], and `indexOf` below
  // picks window 1.
  const click = () => Reflect.get(window, 'lastNotification')?.onclick() === undefined && 'lastNotification' in window;
  const clicked = await Promise.all(windows.map((page) => page.evaluate(click)));
  const alerter = windows[clicked.indexOf(true)] as Page;
  await log(alerter).getByText('hello', { exact: true }).waitFor();

  // Twenty pieces share one `stream_no`: the first has flag 0, the next eighteen have 1 and the
  // last has 2. Only the first may alert.
  for (let seq = 0; seq < 20; seq++) {
    const chunk = { stream_no: 'answer', stream_seq: seq, stream_flag: seq === 0 ? 0 : seq === 19 ? 2 : 1 };
    const payload = { type: 1, content: `chunk ${seq} `, space_id: SAMPLE_SPACES.acme };
    await service.message({ from: 'helper', channel_id: 'ann', channel_type: 1, payload, ...chunk });
  }
  // Two entries came from "hello" and two are due for the stream. A surplus passes here but fails
  // the exact comparison at the end.
  await expect.poll(() => alerts.length).toBeGreaterThanOrEqual(4);

  // The others would wait only half a second for this window to draw, which a loaded machine can't promise.
  for (const page of windows) if (page !== alerter) await page.close();
  // The list stands still under a pressed mouse.
  await log(alerter).getByText('hello', { exact: true }).hover();
  // The button is never released, so the three messages below arrive while the list is held.
  await alerter.mouse.down();
  for (const content of ['soon', 'to be', 'in view']) await say(service, 'bo', 'everyone', content);
  await log(alerter).getByText('in view').waitFor();
  await writeToAnn(service, 'bo', 'last');
  // "last" goes to another chat than the one in view, so it must alert. Its pair closes the array,
  // and between it and the first pair only the stream's pair may remain: six entries in all.
  await expect.poll(() => alerts.slice(-2)).toEqual(['Bo Berg | last', 'tone']);
  expect(alerts.slice(2, -2)).toEqual([expect.stringMatching(/^Helper \| chunk 0/), 'tone']);
});

test('a chat that an alert opens over a summary in its own tab is read there', async ({ service, newProfile }) => {
  const page = await newProfile({ user: 'ann' });
  const alerts = await recordAlerts(page);
  // Goes straight to the summary's address, so no chat is open when the first message arrives.
  await page.goto(`/s/S1003?sp=${SAMPLE_SPACES.acme}`);
  await page.getByRole('button', { name: 'Accept' }).first().waitFor();
  await say(service, 'bo', 'everyone', 'hello');
  await expect.poll(() => alerts).toEqual(['全员 | Bo Berg: hello', 'tone']);
  await page.evaluate(() => Reflect.get(window, 'lastNotification').onclick());
  await log(page).getByText('hello', { exact: true }).waitFor();

  // The chat now stands open, so this message must leave no trace between the first pair of alerts
  // and that of "last".
  await say(service, 'bo', 'everyone', 'in view');
  await log(page).getByText('in view').waitFor();
  await writeToAnn(service, 'bo', 'last');
  await expect.poll(() => alerts.slice(2)).toEqual(['Bo Berg | last', 'tone']);
  const ann = await actAs(service, 'ann', SAMPLE_SPACES.acme);
  // Polled because the page reports its reading to the service some time after it has drawn the
  // messages.
  await expect.poll(async () => (await ann.conversation('everyone'))?.unread).toBe(0);
});

test('what is muted, a notice, the user’s own, unstored or elsewhere stays quiet', async ({ service, newProfile }) => {
  const ann = await actAs(service, 'ann', SAMPLE_SPACES.acme);
  // Set before the page starts, so the mute is already in force when the page loads its data.
  await ann.put('groups/launch/setting', { mute: 1 });
  const page = await newProfile({
    user: 'ann',
    storage: { 'zuno.quickMute.scope.ann': 'sound', 'zuno.quickMute.scope.version.ann': '2' },
  });
  const alerts = await recordAlerts(page);
  await start(page);

  // Six messages that must stay quiet: a muted group, its thread, a notice, the user's own, one
  // with `no_persist`, and one in another space. As the whole array is compared after "loud", a
  // single alert from them would make the poll fail.
  await say(service, 'bo', 'launch', 'muted');
  await say(service, 'bo', `launch____${SAMPLE_THREADS.pressKit}`, 'in its thread', { channel_type: 5 });
  await say(service, 'bo', 'design', '', { payload: { type: 1500, content: 'a notice' } });
  await say(service, 'ann', 'design', 'my own');
  await say(service, 'bo', 'design', 'unstored', { no_persist: 1 });
  await writeToAnn(service, 'chen', 'elsewhere', SAMPLE_SPACES.blueLab);
  await writeToAnn(service, 'bo', 'loud');
  await expect.poll(() => alerts).toEqual(['Bo Berg | loud', 'tone']);

  await ann.put('user/notification-pause', { duration: '30m' });
  await writeToAnn(service, 'bo', 'during the pause');
  // The first two entries belong to "loud". During the pause a direct message still gives its
  // tone, but no notification.
  await expect.poll(() => alerts.slice(2)).toEqual(['tone']);
  await service.command({ to: 'ann', cmd: 'friendRequest', param: { apply_uid: 'nora' } });
  // The friend request adds one more tone, again without a notification.
  await expect.poll(() => alerts.slice(2)).toEqual(['tone', 'tone']);
});

test('what was written during an outage gives one alert a chat, but for the one in view', async ({
  service,
  newProfile,
}) => {
  const page = await newProfile({ user: 'ann' });
  const alerts = await recordAlerts(page);
  const windows = [page, await page.context().newPage()];
  for (const each of windows) await start(each);
  // Only the first window shows this chat; the second has none opened by the test. The chat still
  // must not alert, since one window has it in view.
  await open(page, '全员');

  await duringOutage(service, windows, async () => {
    await writeToAnn(service, 'liming', 'the first ever');
    // Two messages in one chat, of which only the later may appear in the alert.
    for (const content of ['pump 7 is down', 'pump 8, too']) await writeToAnn(service, 'bo', content);
    await say(service, 'bo', 'launch', 'pump 9');
    // Its notice is the last message there.
    await (await actAs(service, 'bo', SAMPLE_SPACES.acme)).post('groups/launch/threads', { name: 'Pump 9' });
    await say(service, 'bo', 'everyone', 'in view');
  });
  await log(page).getByText('in view').waitFor();
  // Notifications are counted without their tones, so this check doesn't depend on how many tones
  // go with three alerts.
  await expect.poll(() => alerts.filter((alert) => alert !== 'tone').length).toBe(3);
  await writeToAnn(service, 'chen', 'last');
  await expect.poll(() => alerts.slice(-2)).toEqual(['陈晨 | last', 'tone']);
  const missed = alerts.slice(0, -2).filter((alert) => alert !== 'tone');
  // Sorted because the order in which the chats alert isn't part of the check. The default sort
  // compares character codes, which puts the Latin names before the Chinese one.
  expect(missed.sort()).toEqual(['Bo Berg | pump 8, too', 'Launch | Bo Berg: pump 9', '李明 | the first ever']);
});

test('the switcher counts the first message of a group in another space', async ({ service, newProfile }) => {
  const chen = await actAs(service, 'chen', SAMPLE_SPACES.blueLab);
  const create = async (name: string) =>
    (await chen.post<{ group_no: string }>('group/create', { name, members: ['ann'], space_id: SAMPLE_SPACES.blueLab }))
      .group_no;
  const [loud, muted] = [await create('Loud'), await create('Muted')];
  // Muted in advance, so that the page can learn of it only by asking for the group when its first
  // message comes.
  await (await actAs(service, 'ann', SAMPLE_SPACES.blueLab)).put(`groups/${muted}/setting`, { mute: 1 });
  // Without a stored space the first sync may be that of all spaces, which makes both groups known.
  const page = await start(await newProfile({ user: 'ann', storage: { currentSpaceId: SAMPLE_SPACES.acme } }));
  // A missing label or one without a number gives NaN, which equals no expected count, so the poll
  // goes on.
  const count = async () =>
    Number(/(\d+) new unread/.exec((await switcher(page).getAttribute('aria-label')) ?? '')?.[1]);

  // The wait is set up before the message is sent, as the response could otherwise pass unseen.
  const mutedKnown = page.waitForResponse((response) => response.url().includes(`channels/${muted}/`));
  await say(service, 'chen', muted, 'quiet');
  // Once the page has the muted group's data, a count of 1 after the next message shows that
  // "quiet" was left out.
  await (await mutedKnown).finished();
  await say(service, 'chen', loud, 'first');
  await expect.poll(count).toBe(1);
  await say(service, 'chen', loud, 'second');
  await expect.poll(count).toBe(2);
});
