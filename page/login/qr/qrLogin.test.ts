/*
 * Runs QrLogin against a scripted service on fake timers. The tests count the codes requested and
 * record which code each poll asked about, which shows when a code is renewed, when polling ends
 * and when the user has to refresh by hand.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import type { QrStatusReply } from '../loginRequests';
import { QrLogin } from './qrLogin';

type Answer = QrStatusReply | 'failure';

beforeEach(() => void vi.useFakeTimers());

/** A service without a long poll: it gives the answers at once and in order, and "waitScan" from then on. */
function start(answers: Answer[], redeem = async (_authCode: string) => {}) {
  const seen = { codes: 0, polls: [] as string[] };
  const qr = new QrLogin({
    requests: {
      // The counter rises before either text is built, so the first code is u1 with "code 1".
      requestUUID: async () => ({ uuid: `u${++seen.codes}`, qrcode: `code ${seen.codes}` }),
      async pullLoginStatus({ uuid }) {
        seen.polls.push(uuid);
        const answer = answers.shift() ?? { status: 'waitScan' };
        if (answer === 'failure') throw new Error('offline');
        return answer;
      },
    },
    redeem,
    notify() {},
  });
  qr.reStartAdvance();
  return { qr, seen };
}

const times = (count: number, answer: Answer) => Array.from({ length: count }, () => answer);

// Each row gives the answers, the codes requested by the end and whether renewal is still
// automatic. Five expiries bring five new codes after the first, six in all; the sixth expiry
// brings none. Ten failures in a row cost a code, but one good answer between two runs of nine
// starts the count again.
it.each<[string, Answer[], number, boolean]>([
  ['five expiries', times(5, { status: 'expired' }), 6, true],
  ['six expiries', times(6, { status: 'expired' }), 6, false],
  ['confirmations without a code', times(6, { status: 'authed' }), 7, true],
  ['twice nine failures', [...times(9, 'failure'), { status: 'waitScan' }, ...times(9, 'failure')], 1, true],
  ['ten failures', times(10, 'failure'), 2, true],
])('after %s', async (_case, answers, codes, autoRefresh) => {
  const { qr, seen } = start(answers);
  await vi.advanceTimersByTimeAsync(60_000);
  expect([seen.codes, qr.qrcode, qr.autoRefresh]).toEqual([codes, `code ${codes}`, autoRefresh]);
  // Ends the polling, which would otherwise go on with "waitScan".
  qr.resetQRCodeState();
});

it('asks at most once a second, for the newest code only, and not after it was left', async () => {
  const { qr, seen } = start([]);
  qr.reStartAdvance();
  await vi.advanceTimersByTimeAsync(2500);
  qr.resetQRCodeState();
  await vi.advanceTimersByTimeAsync(10_000);
  // The second start replaces u1 before it is polled. Polls at 0, 1 and 2 seconds make three.
  expect(seen.polls).toEqual(['u2', 'u2', 'u2']);
});

it('offers a refresh when the confirmation cannot be redeemed, and keeps the code out of the log', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const { qr, seen } = start([{ status: 'authed', auth_code: 'one-time' }], async (authCode) => {
    // The error carries the code in an extra property, which must not reach the log.
    throw Object.assign(new Error('refused'), { url: authCode });
  });
  await vi.advanceTimersByTimeAsync(10_000);
  expect([qr.autoRefresh, seen.polls.length]).toEqual([false, 1]);
  // JSON.stringify skips an Error's own message, so this text needs a plain object with the
  // message alone.
  expect(JSON.stringify(logged.mock.calls)).toBe('[["Login failed:",{"message":"refused"}]]');
});
