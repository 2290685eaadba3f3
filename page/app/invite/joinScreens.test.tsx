/*
 * Drives the invite screens against prepared service answers: the landing that an invite query
 * opens, the join page of a signed-in user without a space, and the space gate rendered by itself.
 * A test registers its answers before it opens and renders a page, then reads the outcome from the
 * screen, the recorded requests and navigations, and the storage. Answers given as functions are
 * asked at request time, which lets a test change what the service says as it goes on.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { getSessionSid } from '@/framework/session/sessionScope';
import { resetApp } from '@/framework/testing/testApp';
import { ConnectStatus } from '@/imClient/connectManager';
import {
  ACME,
  answerWith,
  noReply,
  ORIGIN,
  openPage,
  refusal,
  showGate,
  signInAnn,
  storeSession,
} from '../gate/testing/gatePage';
import { consumeJoinSuccessNotice } from '../space/joinSuccessNotice';
import { SpaceGate } from './SpaceGate';

// This is the only cleanup here: the tests store sessions, write to storage and switch to fake
// timers without undoing any of it themselves.
afterEach(() => resetApp());

const FULL = 'Organization is full and cannot be joined.';
const NEED_SPACE = 'Join an Organization first';

const LINK = `${ORIGIN}/join/abc`;

const heading = (name: string | RegExp) => screen.findByRole('heading', { name });
const press = async (name: string) => fireEvent.click(await screen.findByRole('button', { name }));
const codeField = () => screen.getByRole('textbox', { name: 'Enter invite code' });

/** The user comes back from another program. */
const lookAgain = () =>
  act(async () => {
    ZERuv.mittBus.emit('vz:app-foreground');
    // One turn of the timer queue lets the requests that the event sets off be answered and drawn.
    // Without it, a check that a dialog is still open could pass merely because nothing had
    // happened yet.
    await new Promise((resolve) => setTimeout(resolve));
  });

/**
 * The field is looked up without waiting, so the code input must already be on the screen.
 */
function enterCode(value: string): void {
  fireEvent.change(codeField(), { target: { value } });
  fireEvent.keyDown(codeField(), { key: 'Enter' });
}

describe('the invite landing', () => {
  // The given answers are spread last, so a test can replace the default invitation with a refusal
  // or a changed space.
  async function land(answers: Record<string, unknown>, query = '?invite=abc') {
    const requests = answerWith({ 'space/invite/': ACME, ...answers });
    const navigations = openPage(`/${query}`);
    await showGate();
    return { requests, navigations };
  }

  // The service's own message wins over the general text. The status need_space gives the same
  // heading whether it comes in a successful answer or in a refusal.
  it.each([
    [refusal(404, { msg: 'It has expired' }), 'It has expired'],
    [refusal(404), 'Invalid invite code'],
    [{ status: 'need_space' }, NEED_SPACE],
    [refusal(403, { status: 'need_space' }), NEED_SPACE],
  ])('says why there is no invitation, case %#', async (answer, text) => {
    await land({ 'space/invite/': answer });
    expect(await heading(text)).toBeVisible();
  });

  it.each([refusal(502), noReply])(
    'blames no code for an outage, and shows its invitation afterwards',
    async (answer) => {
      // Only timeouts are faked, and the fake clock also moves along with real time, so that the
      // waiting queries still make progress while the test can jump ahead.
      vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
      // The queue is used up one request at a time: two failures, then the invitation. A fourth
      // request would get undefined.
      const answers = [answer, answer, () => ACME];
      await land({ 'space/invite/': () => answers.shift()?.() });
      expect(await heading('Network error')).toBeVisible();
      await act(() => vi.advanceTimersByTimeAsync(3000));
      expect(await heading('Acme')).toBeVisible();
      // No further retry may stay scheduled once the invitation has arrived.
      expect(vi.getTimerCount()).toBe(0);
    },
  );

  it('keeps a hostile code in its path segment, and goes back without it', async () => {
    const { requests, navigations } = await land({ 'space/invite/': refusal(404) }, '?invite=../my%3Fx&lang=en-US');
    await press('Back');
    // The query decodes to ../my?x. Encoded again, the slash becomes %2F and the question mark
    // %3F, so the code can neither climb to another path nor start a query.
    expect(requests[0]?.path).toBe('space/invite/..%2Fmy%3Fx');
    expect(navigations).toEqual([`assign ${ORIGIN}/?lang=en-US`]);
  });

  it('offers no join into a full space, but the way on', async () => {
    storeSession('one', 'ann');
    // The limit equals the member count of ACME, which is why the text reads 5/5 and the join
    // button is disabled.
    const { navigations } = await land({ 'space/invite/': { ...ACME, max_users: 5 } });
    expect(await screen.findByRole('button', { name: 'Organization is full' })).toBeDisabled();
    expect(screen.getByText('5/5 people')).toBeVisible();
    await press('Back');
    expect(navigations).toEqual([`assign ${ORIGIN}/`]);
  });

  // A sid that names a stored session selects it, so second joins as bo. The unknown zzzzzz gives
  // way to the stored session first, and the window carries that id from then on.
  it.each([
    { sessions: { first: 'ann', second: 'bo' }, sid: 'second', after: 'second', token: 'token-of-bo' },
    { sessions: { first: 'ann' }, sid: 'zzzzzz', after: 'first', token: 'token-of-ann' },
  ])('joins once, and the window $sid goes on as $after', async ({ sessions, sid, after, token }) => {
    for (const [id, uid] of Object.entries(sessions)) storeSession(id, uid);
    const group = { ...ACME, group_name: 'Design' };
    const answers = { 'space/join': {}, 'space/invite/': group, 'space/my': [{ space_id: 'acme' }] };
    const { requests, navigations } = await land(answers, `?invite=abc&sid=${sid}`);
    await screen.findByText(`You are logged in as ${token.replace('token-of-', '').toUpperCase()}`);
    await press('Join Organization');
    // The second click comes while the first join is under way and must not send another request.
    // The list of requests with a body, expected to hold exactly one entry, proves it.
    await press('Join Organization');
    await vi.waitFor(() => expect(navigations).toEqual([`replace ${ORIGIN}/`]));
    expect(requests.filter(({ body }) => body)).toEqual([{ path: 'space/join', token, body: { invite_code: 'abc' } }]);
    expect([getSessionSid(), localStorage.getItem('currentSpaceId')]).toEqual([after, 'acme']);
    expect(consumeJoinSuccessNotice()).toMatchObject({ spaceName: 'Acme', entityName: 'Design' });
  });

  // The invited space becomes the current one only if the user's own list contains it: with acme
  // in the list acme is stored, with home alone nothing is. None of the three cases leaves a
  // success notice.
  it.each([
    { answer: refusal(400, { msg: 'You are already a member.' }), mine: 'acme', space: 'acme' },
    { answer: refusal(400, { msg: 'You are already a member.' }), mine: 'home', space: null, group: 'Design' },
    { answer: {}, mine: 'home', space: null },
  ])('leads a member of $mine into the application, in the space $space', async ({ answer, mine, space, group }) => {
    storeSession('one', 'ann');
    sessionStorage.setItem('pendingInviteCode', 'abc');
    const invite = { ...ACME, group_name: group };
    const answers = { 'space/join': answer, 'space/my': [{ space_id: mine }], 'space/invite/': invite };
    const { navigations } = await land(answers);
    await press('Join Organization');
    await vi.waitFor(() => expect(navigations).toEqual([`replace ${ORIGIN}/`]));
    expect([localStorage.getItem('currentSpaceId'), consumeJoinSuccessNotice()]).toEqual([space, null]);
    expect(sessionStorage.getItem('pendingInviteCode')).toBeNull();
  });

  // Only the 401 ends the stored session. A 403, or a 400 whose message speaks of the login or the
  // token, in whatever case, leads through sign-in too but leaves the user logged in.
  it.each([
    [refusal(401), false],
    [refusal(403), true],
    [refusal(400, { msg: '请先登录' }), true],
    [refusal(400, { msg: 'Bad TOKEN' }), true],
  ])('takes a refused login through sign-in with its code, case %#', async (answer, staysSignedIn) => {
    storeSession('one', 'ann');
    const { navigations } = await land({ 'space/join': answer });
    await screen.findByRole('button', { name: 'Join Organization' });
    // The clock is faked after the page has loaded but before the click, so that the delay ahead
    // of the redirect runs on it and 600 ms can be skipped.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
    await press('Join Organization');
    await screen.findByText('Your login has expired. Please log in again to join.');
    await act(() => vi.advanceTimersByTimeAsync(600));
    expect(navigations).toEqual([`assign ${ORIGIN}/?invite=abc&action=login`]);
    expect([sessionStorage.getItem('pendingInviteCode'), ZERuv.shared.isLogined()]).toEqual(['abc', staysSignedIn]);
  });

  // The full space and the missing reply get texts of the application's own, while other refusals
  // show the service's message unchanged.
  it.each([
    [FULL, refusal(400, { msg: 'SPACE_FULL' })],
    ['No guests', refusal(400, { msg: 'No guests' })],
    ['Failed to join', noReply],
    ['It was already used', refusal(400, { msg: 'It was already used' })],
  ])('says "%s" and lets the user try again', async (text, answer) => {
    storeSession('one', 'ann');
    await land({ 'space/join': answer, 'space/invite/': { ...ACME, group_name: 'Design' } });
    await press('Join Organization');
    expect(await screen.findByRole('alert')).toHaveTextContent(text);
    expect(screen.getByRole('button', { name: 'Join Organization' })).toBeEnabled();
  });
});

describe('the join page', () => {
  async function openCodeInput(answers: Record<string, unknown> = {}) {
    // The invitation carries the code other on purpose: a join request with abc then shows that
    // the typed code is sent, not the one in the answer.
    const requests = answerWith({ 'space/my': [], 'space/invite/': { ...ACME, invite_code: 'other' }, ...answers });
    const navigations = openPage('/');
    signInAnn();
    await showGate();
    await press('Join with invite code');
    return { requests, navigations };
  }

  async function confirmJoin(answer: unknown, spacesAfterwards: unknown[] = []) {
    // The first list is empty, which brings up the join page, and the second is what the service
    // reports after the join.
    const lists = [[], spacesAfterwards];
    const page = await openCodeInput({ 'space/join': answer, 'space/my': () => lists.shift() });
    // The blanks around the code must be gone by the time it is sent as abc.
    enterCode(' abc ');
    await press('Confirm join');
    return page;
  }

  it('sends neither a blank nor a malformed code, reads a link, and forgets it on the way home', async () => {
    const { requests } = await openCodeInput();
    enterCode(' ');
    await screen.findByText('Enter an invite code or invite link.');
    enterCode('a b');
    await screen.findByText('Invite code format is invalid.');
    // The list of spaces is still the only request, so both bad inputs were stopped before they
    // reached the service.
    expect(requests.map(({ path }) => path)).toEqual(['space/my']);

    enterCode(LINK);
    await press('Re-enter invite code');
    // The request uses the abc taken from the link, but the field gives back the whole link as it
    // was typed.
    expect(codeField()).toHaveValue(LINK);
    expect(requests.at(-1)?.path).toBe('space/invite/abc');
    await press('Back');
    await press('Join with invite code');
    expect(codeField()).toHaveValue('');
  });

  it('says that the service doesn’t answer, and keeps the code', async () => {
    await openCodeInput({ 'space/invite/': noReply });
    enterCode('abc');
    expect(await screen.findByRole('alert')).toHaveTextContent('Network error');
    expect(codeField()).toHaveValue('abc');
  });

  it('takes creating away, open dialog included, when the service forbids it', async () => {
    await openCodeInput({ 'common/appconfig': { disable_user_create_space: 1 } });
    await press('Back');
    await press('Create new organization');
    await screen.findByRole('dialog');
    // The ban is among the answers from the start but takes effect only with this request, by
    // which time the dialog is open.
    await act(() => ZERuv.remoteConfig.requestConfig());
    await vi.waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());
    expect(screen.queryByRole('button', { name: 'Create new organization' })).toBeNull();
  });

  // Being a member already counts as success here, just like a fresh join.
  it.each([{}, refusal(400, { msg: 'You are already a member.' })])('enters the space, case %#', async (answer) => {
    const { requests, navigations } = await confirmJoin(answer, [ACME]);
    await vi.waitFor(() => expect(navigations).toEqual([`replace ${ORIGIN}/`]));
    expect(requests.find(({ body }) => body)?.body).toEqual({ invite_code: 'abc' });
    expect(localStorage.getItem('zuno:last-space:ann')).toBe('acme');
  });

  it.each([
    [NEED_SPACE, { status: 'need_space' }],
    [FULL, refusal(400, { msg: '已满' })],
    ['It was already used', refusal(400, { msg: 'It was already used' })],
    ['No guests', refusal(400, { msg: 'No guests' })],
  ])('says "%s" and stays', async (text, answer) => {
    const { navigations } = await confirmJoin(answer);
    expect(await screen.findByRole('alert')).toHaveTextContent(text);
    expect([navigations, ZERuv.shared.currentSpaceId]).toEqual([[], '']);
  });

  // The list stays empty after the join, so there is no space to enter and the user returns to the
  // welcome page.
  it('still asks for a space after a join that brought none', async () => {
    const { navigations } = await confirmJoin({});
    await screen.findByText('Invitation accepted');
    await heading(/^Welcome to/);
    expect([navigations, ZERuv.shared.currentSpaceId]).toEqual([[], '']);
  });

  it('goes on when an administrator has let the user in meanwhile, but closes no dialog', async () => {
    // The answer reads this variable at each request, so assigning it later plays the
    // administrator's approval.
    let spaces: unknown[] = [];
    const { navigations } = await openCodeInput({ 'space/my': () => spaces });
    await press('Back');
    await press('Create new organization');
    await screen.findByRole('dialog');
    spaces = [ACME];
    await lookAgain();
    expect(screen.getByRole('dialog')).toBeVisible();

    await press('Cancel');
    await lookAgain();
    await vi.waitFor(() => expect(navigations).toEqual([`replace ${ORIGIN}/`]));
    expect(localStorage.getItem('currentSpaceId')).toBe('acme');
  });

  it('goes on only when the approval result is dismissed', async () => {
    const { navigations } = await confirmJoin({ status: 'NEED_APPROVAL' });
    await heading('Request submitted');
    // The result must stay readable, so nothing may navigate before it is dismissed.
    expect(navigations).toEqual([]);
    await press('Got it');
    await vi.waitFor(() => expect(navigations).toEqual([`replace ${ORIGIN}/`]));
  });
});

describe('the space gate', () => {
  async function joinFromGate(answer: unknown) {
    // The queue hands out finished answers, so the function that refusal makes is called on the
    // spot. The failed first list is what leaves the gate standing.
    const lists = [refusal(500)(), [{ space_id: 'acme' }]];
    const requests = answerWith({ 'space/my': () => lists.shift(), 'space/join': answer });
    const navigations = openPage('/');
    signInAnn();
    render(<SpaceGate />);
    await press('Join organization with invite code');
    // Enter joins at once here, whereas the join page first shows the invitation and waits for a
    // confirmation.
    enterCode(LINK);
    return { navigations, requests };
  }

  it('lets a user whose list had failed in once the service is back', async () => {
    const lists = [refusal(500)(), [{ space_id: 'acme' }]];
    answerWith({ 'space/my': () => lists.shift() });
    openPage('/');
    signInAnn();
    // The spy must be in place before the gate renders, because the test later calls the listener
    // that the gate registers, as if the connection had come back.
    const listen = vi.spyOn(currentImRuntime().connectManager, 'addConnectStatusListener');
    render(<SpaceGate />);
    await screen.findByRole('button', { name: 'Join organization with invite code' });
    act(() => listen.mock.lastCall?.[0](ConnectStatus.connected));
    await vi.waitFor(() => expect(ZERuv.shared.currentSpaceId).toBe('acme'));
  });

  it('enters the space that an administrator has let the user into meanwhile, but closes no dialog', async () => {
    let spaces: unknown[] = [];
    answerWith({ 'space/my': () => spaces });
    openPage('/');
    signInAnn();
    render(<SpaceGate />);
    await press('Create new organization');
    await screen.findByRole('dialog');
    spaces = [{ space_id: 'acme' }];
    await lookAgain();
    // The space is already in the list, but entering it now would take the open dialog away from
    // the user.
    expect(ZERuv.shared.currentSpaceId).toBe('');

    await press('Cancel');
    await lookAgain();
    await vi.waitFor(() => expect(ZERuv.shared.currentSpaceId).toBe('acme'));
  });

  it('enters the space that it joined, and reloads if the root gate leaves it standing', async () => {
    const { navigations, requests } = await joinFromGate({});
    await screen.findByText('Joined Organization');
    expect(requests.find(({ body }) => body)?.body).toEqual({ invite_code: 'abc' });
    // No root gate surrounds the gate in this test, so nothing replaces it after the join and the
    // reload has to follow.
    await vi.waitFor(() => expect(navigations).toEqual([`replace ${ORIGIN}/`]));
    expect(ZERuv.shared).toMatchObject({ currentSpaceId: 'acme', spaceChecked: true });
  });

  it.each([
    [NEED_SPACE, { status: 'need_space' }],
    [FULL, refusal(400, { msg: '已满' })],
    ['The invite code is invalid or expired.', refusal(404)],
    ['Failed to join. Please try again.', refusal(503)],
  ])('says "%s" and keeps the code', async (text, answer) => {
    await joinFromGate(answer);
    expect(await screen.findByRole('alert')).toHaveTextContent(text);
    await press('Back');
    await press('Join organization with invite code');
    // Going back keeps the typed link here, unlike on the join page, which forgets it.
    expect([codeField().getAttribute('value'), ZERuv.shared.currentSpaceId]).toEqual([LINK, '']);
  });
});
