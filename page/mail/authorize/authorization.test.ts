/*
 * Drives AuthorizationVM through the authorization link on a faked clock, with stubbed services in
 * place of the gateway. The helper opened sets the page address, resolves the query as the page
 * would, mounts the view model and hands back the mocks to count calls on. Session storage and the
 * address are shared by the openings within one test, so a second opened plays a reload or a
 * return after sign-in. The count of resolved events tells whether the link was given up or is
 * still needed.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import { setPageAddress } from '@/framework/testing/testWindow';
import type { AgentAuthorization } from '../gateway/records';
import { testAgentMailbox } from '../testing/testMail';
import { AuthorizationVM } from './AuthorizationVM';
import { authorizationPollIntervalMs, isAuthorizationExpired } from './authorizationRules';
import { resolveMailAuthorizeSearch } from './authorizeLink';

// Polls and expiry hang on the clock, so the tests move it by hand and none waits in real time.
beforeEach(() => vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  resetApp();
});

it('waits between a second and a minute, and takes an unreadable end for the past', () => {
  // 0.2 s gives 200 ms and is raised to 1000; 600 s gives 600,000 ms and is cut to 60,000. The
  // string '5', zero and undefined are no usable numbers and fall back to 3000.
  const waits = [0.2, 2.5, 600, '5', 0, undefined].map((seconds) =>
    authorizationPollIntervalMs({ pollIntervalSeconds: seconds }),
  );
  expect(waits).toEqual([1000, 2500, 60_000, 3000, 3000, 3000]);
  // The second end equals now and counts as over, since an end must lie after now. The last two
  // parse to NaN, which compares false with any number, so they count as over as well.
  const ends = ['2026-01-01T00:00:01Z', '2026-01-01T00:00:00Z', '', undefined as never];
  const now = Date.parse('2026-01-01T00:00:00Z');
  expect(ends.map((expiresAt) => isAuthorizationExpired({ expiresAt }, now))).toEqual([false, true, true, true]);
});

/**
 * The capital T differs from the address that the test mailbox has, and the link must still select
 * it.
 */
const LINK = '?code=c1&mailbox=Two@agents.acme.test&space_id=acme';

/**
 * Fields in more come last and so replace the defaults, such as the end one minute from now.
 */
const authorization = (status: string, more = {}): AgentAuthorization => ({
  request: {
    ...{ status, botId: 'bot', userCode: 'c1', outboundMode: 'automatic_send', pollIntervalSeconds: 1 },
    expiresAt: new Date(Date.now() + 60_000).toISOString(),
    ...more,
  },
  mailboxes: [testAgentMailbox('one'), testAgentMailbox('two')],
});

/**
 * The service's time equals the computer's here, so measuring has nothing to correct.
 */
const rightClock = { serverNow: () => Date.now(), measureTime: async () => {} };

/** Opens the link. Each look at the request takes the next of the answers, and the last one again and again. */
async function opened(
  search: string,
  answers: (AgentAuthorization | object)[],
  onSessionExpired?: () => void,
  clock = rightClock,
) {
  setPageAddress(`https://web.test/mail/authorize${search}#top`);
  // The listener is in place before the view model mounts, because a bad link resolves during
  // mounting.
  const resolved = vi.fn();
  window.addEventListener('zuno-mail-authorization-resolved', resolved);
  onTestFinished(() => window.removeEventListener('zuno-mail-authorization-resolved', resolved));
  // Answers are taken off the caller's array until one is left. Whatever has no request field is
  // thrown, so {} plays a failure without a status.
  const getAgentAuthorization = vi.fn(async () => {
    const answer = answers.length > 1 ? answers.shift() : answers[0];
    if (answer && 'request' in answer) return answer as AgentAuthorization;
    throw answer;
  });
  // Echoes the choice, which the view model accepts as a match; a test overrides it to play a
  // different approval.
  const approveAgentAuthorization = vi.fn(async (_code, mailboxId, outboundMode) => ({
    ...{ approved: true, mailboxId, outboundMode },
  }));
  const services = {
    ...{ getAgentAuthorization, approveAgentAuthorization, ...clock },
    getMySpaces: async () => [{ space_id: 'acme', name: 'Acme' }] as never,
    getUserProfile: async () => ({ name: 'Helper' }),
  };
  // Runs before the view model exists: it stores the query while the code is still in the address,
  // and a later opening without the code gets it back from there.
  const given = resolveMailAuthorizeSearch(location.pathname, location.search);
  const vm = new AuthorizationVM(given, onSessionExpired, services);
  vm.didMount();
  onTestFinished(() => vm.didUnMount());
  // Advancing by zero moves no time, but lets the promises started by mounting settle.
  await vi.advanceTimersByTimeAsync(0);
  return { vm, resolved, getAgentAuthorization, approveAgentAuthorization };
}

const state = ({ phase, failure }: AuthorizationVM) => [phase, failure?.fallback];

it.each([
  ['?code=c1', 'mail.authorization.missingSpace'],
  ['?space_id=acme', 'mail.authorization.invalidCode'],
  ['?code=..&space_id=acme', 'mail.authorization.invalidCode'],
])('%s asks the gateway nothing', async (search, text) => {
  const { vm, resolved, getAgentAuthorization } = await opened(search, [authorization('pending')]);
  // The one resolved event shows that a link which can't work is dropped at once, without a call.
  expect([vm.failure?.fallback, resolved.mock.calls.length, getAgentAuthorization.mock.calls]).toEqual([text, 1, []]);
});

it('connects the mailbox that the link names, and survives a reload until then', async () => {
  const first = await opened(LINK, [authorization('pending')]);
  // The code has gone from the address, while the other parameters and the hash stay. Writing the
  // parameters back turns @ into %40.
  expect([location.search, location.hash]).toEqual(['?mailbox=Two%40agents.acme.test&space_id=acme', '#top']);
  expect(first.vm).toMatchObject({ selectedId: 'two', botName: 'Helper', targetSpace: 'Acme' });

  // The first answer serves the load. The three empty ones are lost polls, which are still
  // tolerated, then come approved and exchanged: five polls a second apart, six calls in all.
  const answers = [authorization('pending'), {}, {}, {}, authorization('approved'), authorization('exchanged')];
  const { vm, resolved, getAgentAuthorization } = await opened(location.search, answers);
  vm.choose({ outboundMode: 'manual_confirmation' });
  await vm.approve();
  expect([state(vm), resolved.mock.calls.length]).toEqual([['connecting', undefined], 0]);
  await vi.advanceTimersByTimeAsync(5000);
  expect([vm.phase, vm.connectedAddress, getAgentAuthorization.mock.calls.length, resolved.mock.calls.length]).toEqual([
    ...['connected', 'two@agents.acme.test', 6, 1],
  ]);
  // Nothing is stored any more, so the empty search comes back as it was given.
  expect(resolveMailAuthorizeSearch('/mail/authorize', '')).toBe('');
});

// 'soon' can't be parsed and counts as over; denied has no phase of its own and becomes failed.
// The last column is the number of resolved events.
it.each([
  ['a request that has ended', [authorization('pending', { expiresAt: 'soon' })], 'failed', 'expired', 1],
  ['a refusal', [authorization('denied')], 'failed', 'connectionFailed', 1],
  ['an unknown request', [{ status: 404 }], 'approval', 'loadFailed', 1],
  // A reload may find the service again, and still needs the link.
  ['a fourth lost poll', [authorization('approved'), { status: 504 }], 'failed', 'connectionFailed', 0],
  ['a lost connection', [{ status: 504 }], 'approval', 'loadFailed', 0],
])('ends with %s', async (_, answers, phase, text, resolutions) => {
  const { vm, resolved } = await opened('?code=c1&space_id=acme', answers);
  await vi.advanceTimersByTimeAsync(10_000);
  expect([state(vm), resolved.mock.calls.length]).toEqual([[phase, `mail.authorization.${text}`], resolutions]);
  // Nobody has approved a mailbox on this page.
  expect(vm.connectedAddress).toBeUndefined();
});

it.each([
  ['a fresh link', 1, ['approval', undefined]],
  ['one that is over', 12, ['failed', 'mail.authorization.expired']],
])('tells %s by the service’s time, on a computer that is 11 minutes ahead', async (_, minutesAgo, expected) => {
  // The offset stays zero until measureTime has run, so a check made before the measuring would
  // call both links over.
  let offset = 0;
  const measureTime = async () => {
    offset = -11 * 60_000;
  };
  // By the computer's clock both ends are past. The service is 11 minutes behind it, so an end 1
  // minute ago still has 10 minutes left, and one 12 minutes ago ended a minute before.
  const expiresAt = new Date(Date.now() - minutesAgo * 60_000).toISOString();
  const { vm } = await opened(LINK, [authorization('pending', { expiresAt })], undefined, {
    serverNow: () => Date.now() + offset,
    measureTime,
  });
  expect(state(vm)).toEqual(expected);
});

it.each([LINK, '?code=c1&space_id=acme'])('%s finds a mailbox that was made in another window', async (link) => {
  const without = { ...authorization('pending'), mailboxes: [] };
  const { vm, getAgentAuthorization } = await opened(link, [without, { status: 504 }, authorization('pending')]);
  // Plays the user going to another window and returning; the return is what triggers a new look.
  const comeBack = async () => {
    for (const event of ['blur', 'focus']) window.dispatchEvent(new Event(event));
    await vi.advanceTimersByTimeAsync(0);
    return [vm.canApprove, vm.failure?.fallback];
  };
  // A mailbox is reported as not found only when the link names one.
  const missing = link === LINK ? 'mail.authorization.targetNotFound' : undefined;
  expect([vm.canApprove, vm.failure?.fallback]).toEqual([false, missing]);
  expect(await comeBack()).toEqual([false, missing]);
  // The first return met the 504 and changed nothing. The second finds the mailbox, and the third
  // asks no more, which makes three calls with the first load.
  for (const _ of [1, 2]) expect(await comeBack()).toEqual([true, undefined]);
  expect(getAgentAuthorization).toHaveBeenCalledTimes(3);
});

it('connects nothing when the gateway approves something else, and lets the user try again after a time-out', async () => {
  // The user is in another space than the link's acme, so approving sends nothing until that is
  // confirmed.
  ZERuv.shared.currentSpaceId = 'lab';
  const { vm, resolved, approveAgentAuthorization } = await opened(LINK, [authorization('pending')]);
  await vm.approve();
  expect(approveAgentAuthorization).not.toHaveBeenCalled();
  vm.choose({ hasConfirmedSpace: true });
  approveAgentAuthorization.mockRejectedValueOnce({ status: 504 });
  await vm.approve();
  expect([state(vm), resolved.mock.calls.length]).toEqual([['approval', 'mail.authorization.approveFailed'], 0]);
  // The mailbox asked for is 'two', so an approval of 'one' must not count as connected.
  approveAgentAuthorization.mockResolvedValueOnce({ approved: true, mailboxId: 'one', outboundMode: 'automatic_send' });
  await vm.approve();
  expect(state(vm)).toEqual(['approval', 'mail.authorization.approvalMismatch']);
  expect(approveAgentAuthorization.mock.calls.at(-1)).toEqual(['c1', 'two', 'automatic_send', 'acme']);
});

it('asks for one new sign-in for each code', async () => {
  const expired = { status: 401, code: 'err.shared.auth.token_expired' };
  const signIn = vi.fn();
  const first = await opened(LINK, [expired], signIn);
  first.vm.didUnMount();
  await vi.advanceTimersByTimeAsync(0);
  // The link isn't resolved yet, because the user needs it again after signing in.
  expect([signIn.mock.calls.length, first.resolved.mock.calls.length]).toEqual([1, 0]);
  // The same code has used up its one attempt, so the second refusal becomes an ordinary load
  // failure and resolves the link.
  const { vm, resolved } = await opened(location.search, [expired], signIn);
  expect([signIn.mock.calls.length, state(vm), resolved.mock.calls.length]).toEqual([
    ...[1, ['approval', 'mail.authorization.loadFailed'], 1],
  ]);
});
