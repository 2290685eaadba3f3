/*
 * Tests what follows a press in a card: the submissions of `CardSubmitVM` and the links that
 * `runCardAction` opens. The submission tests hold the answers of the service and of the reason
 * dialog open and settle them by hand, so that timer, failure and disposal come in a chosen order.
 * The link test sends several addresses through and compares where each ended up.
 */
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { toastStack } from '@/framework/controls/toastStack';
import { Channel } from '@/imClient/records';
import { InteractiveCardContent } from '@/messages/cards/interactiveCardContent';
import { startCellPage } from '@/messages/testing/cellPage';
import { fakeContext, fakeMessage } from '@/messages/testing/fakeContext';
import { CardSubmitVM } from './CardSubmitVM';
import { runCardAction } from './runCardAction';

/**
 * Matches what `deniedRequestOf` looks for. The dialog still opens only if the inputs have a
 * `deny_reason` key, so a bare `press()` sends at once.
 */
const DENY = { owner: 'docs', action_type: 'access_request.decision', decision: 'deny' };

afterEach(() => void vi.useRealTimers());

/**
 * Each call of `send` or `askForReason` adds its settling function to a list, so index 0 belongs
 * to the first call and 1 to the second.
 */
function startForm() {
  vi.useFakeTimers();
  const failures: ((error: unknown) => void)[] = [];
  const reasons: ((reason: string) => void)[] = [];
  const send = vi.fn(() => new Promise<never>((_, reject) => failures.push(reject)));
  const askForReason = vi.fn((..._asked: unknown[]) => new Promise<string>((resolve) => reasons.push(resolve)));
  const message = { messageID: '1', channel: new Channel('ops', 2), fromUID: 'pilot' };
  const form = new CardSubmitVM(message, { send, askForReason });
  const press = (inputs = {}) => form.submit({ id: 'deny', data: DENY, readInputs: () => inputs });
  return { form, press, send, failures, askForReason, reasons };
}

it('shows a failure that comes after the timer, unless a newer submission has started', async () => {
  const { form, press, send, failures } = startForm();
  const first = press();
  // This one returns early, since the first press has already set `submitting`; hence the single
  // call.
  await press();
  expect(send).toHaveBeenCalledOnce();

  // As long as the submit timeout: the timer clears `submitting`, and the next press is accepted
  // while the first request is still pending.
  vi.advanceTimersByTime(10_000);
  const second = press();
  // The second submission has replaced the first, so this late failure must neither end it nor
  // show an error.
  failures[0]?.({ status: 400 });
  await first;
  expect(form).toMatchObject({ submitting: true, error: undefined });

  // No newer submission follows this time, so the failure counts although the timer has run out.
  vi.advanceTimersByTime(10_000);
  failures[1]?.({ status: 409 });
  await second;
  expect(form).toMatchObject({ submitting: false, error: 'submitRetry' });
});

it('tells that a reason for a card that was drawn anew meanwhile isn’t sent, and keeps it for the new one', async () => {
  const complained = vi.spyOn(toastStack, 'show');
  const { form, press, send, reasons } = startForm();
  // An empty value is enough, because the key's presence is what asks for the reason.
  const asking = press({ deny_reason: '' });
  // Makes the open question outdated. `submit` stores the answer before it checks for that, which
  // is why the reason survives while nothing is sent.
  form.dispose();
  reasons[0]?.('too late');
  await asking;
  expect([send.mock.calls.length, complained.mock.calls.length]).toEqual([0, 1]);
  expect([...form.reasons.values()]).toEqual(['too late']);
});

it('keeps a reason that has not got through', async () => {
  const { press, askForReason, failures, reasons } = startForm();
  const denying = press({ deny_reason: '' });
  reasons[0]?.('Not yours');
  // `submit` goes on only after the awaited reason, so the request isn't there yet right after the
  // answer.
  await vi.waitUntil(() => failures.length > 0);
  failures[0]?.({ status: 409 });
  await denying;
  // Not awaited, since nobody answers this second question; only the text it was opened with
  // matters.
  void press({ deny_reason: '' });
  expect(askForReason.mock.lastCall?.[1]).toBe('Not yours');
});

it('opens a summary and a webhook’s issue inside the client, and other links in a window', () => {
  startCellPage();
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  onTestFinished(() => open.mockRestore());
  const context = fakeContext({ openWebhookPreview: vi.fn() });
  const follow = (url: string, fromUID = 'iwh_1') => {
    const message = fakeMessage(new InteractiveCardContent(), { fromUID });
    runCardAction({ type: 'open', url }, new CardSubmitVM(message), { message, context });
  };
  ZERuv.openSummaryDetail = vi.fn();
  const issue = 'http://service.test/convoy/w/issues/T-1';
  // Near misses: a summary address with a further path segment, and the issue's path on another
  // host.
  const others = ['https://a.test/s/abc/extra', 'https://a.test/convoy/w/issues/T-1'];

  // The `mailto:` address is expected in none of the three places. The issue opens inside for the
  // default sender but in a window for `pilot`, so it comes last in the list of windows.
  for (const url of ['https://a.test/s/abc_1-2/?sp=&space=lab', 'mailto:a@a.test', issue, ...others]) follow(url);
  follow(issue, 'pilot');

  expect(ZERuv.openSummaryDetail).toHaveBeenCalledExactlyOnceWith('abc_1-2', 'lab');
  expect(context.openWebhookPreview).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ sourceUrl: issue }));
  expect(open.mock.calls.map(([url]) => url)).toEqual([...others, issue]);
});
