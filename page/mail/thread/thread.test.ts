/*
 * Tests how a mail is loaded with its thread, how its delivery is polled, and what the deeds of
 * MessageVM do when answers come late, fail or get lost. The tests of the view model start from
 * opened(), which holds each getMessage request until the test answers it by its index. That index
 * is the order of the requests, so a change in what MessageVM fetches shifts the numbers.
 */
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { heldRequests } from '@/bots/testing/heldRequests';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import { noteToldFailures } from '@/framework/testing/toldFailures';
import { isDraftMessage } from '../drafts';
import { MailService } from '../gateway/mailService';
import type { DeliveryStatus, MailDelivery, MailMessage } from '../gateway/records';
import { testMessage } from '../testing/testMail';
import { DeliveryPoll } from './DeliveryPoll';
import { loadThreadDetails } from './loadThreadDetails';
import { MessageVM } from './MessageVM';

afterEach(resetApp);

const delivery = (status: DeliveryStatus): MailDelivery => ({ status, total: 1, delivered: 0, recipients: [] });

it('shows the mail and the latest 19 others, five at a time, without those that fail', async () => {
  const ids = Array.from({ length: 30 }, (_, index) => `m${index}`);
  let [running, most] = [0, 0];
  const getMessage = async (id: string) => {
    most = Math.max(most, ++running);
    // Keeps the request open for a turn of the event loop. Without it each call would end before
    // the next began, and the most at once would be 1.
    await new Promise(setImmediate);
    running--;
    if (id === 'm20') throw new Error('Gone');
    return testMessage(id);
  };
  const shown = await loadThreadDetails(testMessage('m29'), [...ids, 'm3'], getMessage);
  // The repeated m3 and the open m29 drop out of the ids, which leaves m0 to m28. The last 19 of
  // these are m10 to m28, and m20 fails, so 18 others follow m29.
  expect([shown.map(({ id }) => id), most]).toEqual([['m29', ...ids.slice(10, 29).filter((id) => id !== 'm20')], 5]);

  const asked = vi.fn(getMessage);
  // Each worker checks whether the result is wanted right before it asks. The five see 0 to 4
  // calls and go ahead; from the fifth call on none takes another id.
  await loadThreadDetails(testMessage('m29'), ids, asked, () => asked.mock.calls.length < 5);
  expect(asked).toHaveBeenCalledTimes(5);
});

// The seconds are counted from the start, so the waits between polls are 1.5, 3, 5, 8, 12 and 15.
// A 404 ends the polling at once, while a 503 is asked again like a delivery under way.
it.each([
  ['stays under way', () => delivery('sending'), [0, 1.5, 4.5, 9.5, 17.5, 29.5, 44.5], 'exhausted'],
  ['can never be told', () => Promise.reject({ status: 404 }), [0], 'failed'],
  ['can’t be told for now', () => Promise.reject({ status: 503 }), [0, 1.5, 4.5, 9.5, 17.5, 29.5, 44.5], 'exhausted'],
  ['has ended', () => delivery('delivered'), [0], 'settled'],
])('follows a delivery that %s', async (_how, answer, seconds, end) => {
  vi.useFakeTimers();
  const refreshed = vi.fn();
  ZERuv.mittBus.on('mail-changed', refreshed);
  const start = Date.now();
  const polls: number[] = [];
  const poll = new DeliveryPoll(async () => {
    polls.push((Date.now() - start) / 1000);
    return answer();
  });
  onTestFinished(() => poll.stop());
  poll.follow('sending');
  // Runs far past the last poll at 44.5 seconds, so that one too many would be seen.
  await vi.advanceTimersByTimeAsync(120_000);
  expect(polls).toEqual(seconds);
  const ended = poll.exhausted ? 'exhausted' : poll.failure ? 'failed' : 'settled';
  expect([ended, refreshed.mock.calls.length]).toEqual([end, end === 'settled' ? 1 : 0]);
  poll.restart();
  await vi.advanceTimersByTimeAsync(120_000);
  // A restart goes through the whole series again, whichever way the first one ended: 7 polls
  // become 14, and 1 becomes 2.
  expect(polls.length).toBe(2 * seconds.length);
});

it('goes on after a failure once the mail itself comes again', async () => {
  const ask = vi.fn(async () => delivery('delivered')).mockRejectedValueOnce({ status: 404 });
  const poll = new DeliveryPoll(ask);
  onTestFinished(() => poll.stop());
  const failures: boolean[] = [];
  for (const _ of [1, 2, 3]) {
    poll.follow('sending');
    await new Promise(setImmediate);
    failures.push(poll.failure !== undefined);
  }
  // The first round fails and the second asks again. The third adds no call, since the delivery
  // has settled by then.
  expect([failures, ask.mock.calls.length]).toEqual([[true, false, false], 2]);
});

it('asks no more of a mail that lags behind its delivery', async () => {
  const refreshed = vi.fn();
  ZERuv.mittBus.on('mail-changed', refreshed);
  const ask = vi.fn(async () => delivery('delivered'));
  const poll = new DeliveryPoll(ask);
  onTestFinished(() => poll.stop());
  // The second "sending" is a mail older than the answer that the poll already has. It must
  // neither start another request nor announce the change twice.
  for (const status of ['sending', 'sending', 'delivered'] as const) {
    poll.follow(status);
    await new Promise(setImmediate);
  }
  expect([ask.mock.calls.length, refreshed.mock.calls.length]).toEqual([1, 1]);
});

/**
 * Mounts a view model on mail "a", unstarred in the list. Gateway methods that a test doesn't pass
 * are those of the real MailService.
 */
function opened(gateway: Partial<typeof MailService>) {
  const messages = heldRequests<MailMessage>();
  const vm = new MessageVM('support', 'a', {
    starred: false,
    gateway: { ...MailService, getMessage: messages.request, ...gateway },
  });
  vm.didMount();
  onTestFinished(() => vm.didUnMount());
  return { vm, messages };
}

it('shows the mail without waiting for its thread, and alone when that fails', async () => {
  const getThread = vi.fn(async () => ({ messages: [{ id: 'a' }, { id: 'b' }] }));
  const { vm, messages } = opened({ getThread });
  const ids = () => vm.messages.map(({ id }) => id);
  await messages.answer(0, testMessage('a', { threadId: 't' }));
  expect([ids(), vm.loading]).toEqual([['a'], false]);
  // Request 1 is for "b" alone, as "a" is already there. The star is set while that is pending,
  // and must survive when the thread is put together.
  vm.showStar(true);
  await messages.answer(1, testMessage('b'));
  expect([ids(), vm.current?.keywords]).toEqual([
    ['a', 'b'],
    ['\\Seen', '\\Flagged'],
  ]);

  // With the thread gone "b" leaves the view, but that counts as no failure. When the mail itself
  // can't be loaded, what was shown stays and the failure is told.
  getThread.mockRejectedValueOnce(new Error('Offline'));
  vm.reload();
  await messages.answer(2, testMessage('a', { threadId: 't' }));
  expect([ids(), vm.failure]).toEqual([['a'], undefined]);
  vm.reload();
  await messages.fail(3, new Error('Offline'));
  expect([ids(), vm.failure?.fallback]).toEqual([['a'], 'mail.error.fallback']);
});

it('forgets why a mail could not be loaded once it comes by itself', async () => {
  const { vm, messages } = opened({});
  await messages.fail(0, new Error('Offline'));
  // renew() does nothing while the mail is loading, so the first request has to fail before this
  // one can go out.
  vm.renew();
  await messages.answer(1, testMessage('a'));
  expect([vm.current?.id, vm.failure]).toEqual(['a', undefined]);
});

it('shows a star that was set while the mail came', async () => {
  const { vm, messages } = opened({});
  // There is no mail to mark yet, so the star is only remembered. It differs from the one at the
  // time of the request and is put on the answer.
  vm.showStar(true);
  await messages.answer(0, testMessage('a'));
  expect(vm.current?.keywords).toContain('\\Flagged');
  // This time the star was set before the request, so the answer is the newer word and its missing
  // flag wins.
  vm.reload();
  await messages.answer(1, testMessage('a'));
  expect(vm.current?.keywords).not.toContain('\\Flagged');
});

it('does one thing at a time, and tells of a failure also after the mail was left', async () => {
  const sending = heldRequests();
  const { vm, messages } = opened({ sendDraft: sending.request as typeof MailService.sendDraft });
  const draft = testMessage('a', { policy: { draftId: 'd', draftVersion: 4, source: '', reasons: [] } });
  await messages.answer(0, draft);
  void vm.sendDraft(draft);
  void vm.sendDraft(draft);
  // The version 4 spares sendDraft a look at the stored draft, so the gateway is called at once.
  // The second call finds the view model busy and returns.
  expect([sending.calls, vm.busy]).toEqual([[['support', 'd', 4]], true]);
  // Once unmounted, the view model has no page to show the failure on and has to tell it through
  // the complaint begun with the deed.
  vm.didUnMount();
  const told = noteToldFailures();
  await sending.fail(0, { msg: 'The draft has changed' });
  expect(told).toEqual(['The draft has changed']);
});

it('sends no draft a second time that has gone out, though nobody here has heard of it', async () => {
  const sendDraft = vi.fn(() => Promise.reject({ code: 'ERR_NETWORK' }));
  const { vm, messages } = opened({ sendDraft });
  const events: string[] = [];
  ZERuv.mittBus.on('*', (name) => void events.push(name));
  const draft = testMessage('a');
  const sent = { ...draft, receivedAt: '2026-03-01T10:05:00Z', delivery: delivery('sending') };
  await messages.answer(0, draft);
  void vm.sendDraft(draft);
  // Without a version, sendDraft first fetches the draft to compare it with what is shown. It is
  // unchanged, so it is sent, and only the answer is lost.
  await messages.answer(1, draft);
  expect([vm.failure?.error, vm.busy]).toEqual([{ code: 'ERR_NETWORK' }, false]);
  void vm.sendDraft(draft);
  // The stored mail now has a delivery, so the second try skips the sending and still announces
  // the deed. The first try announced nothing.
  await messages.answer(2, sent);
  expect([sendDraft.mock.calls.length, vm.failure, events]).toEqual([1, undefined, ['mail-changed', 'mail-open-sent']]);
  expect([draft, sent].map((mail) => isDraftMessage(mail, 'drafts'))).toEqual([true, false]);
});

it.each<[string, (vm: MessageVM, mail: MailMessage) => Promise<void>]>([
  ['is starred', (vm, mail) => vm.toggleStar(mail)],
  ['is sent', (vm, mail) => vm.sendDraft(mail)],
  ['is deleted', (vm) => vm.deleteMessage(() => {})],
  ['is no junk', (vm) => vm.restoreNotJunk(() => {})],
])('takes no list from view when a mail %s', async (_deed, act) => {
  const done = async () => undefined;
  const deeds = { updateKeywords: done, sendDraft: done, deleteMessage: done, restoreNotJunk: done };
  const { vm, messages } = opened(deeds as unknown as Partial<typeof MailService>);
  // The version matters here: without it sendDraft would wait for a held request that the test
  // never answers.
  const mail = testMessage('a', { policy: { draftId: 'd', draftVersion: 4, source: '', reasons: [] } });
  await messages.answer(0, mail);
  const events: string[] = [];
  ZERuv.mittBus.on('*', (name) => void events.push(name));
  await act(vm, mail);
  // Sending also emits "mail-open-sent", which the pattern leaves out.
  expect(events.filter((name) => /changed|refresh/.test(name))).toEqual(['mail-changed']);
});
