/*
 * Plays whole visits through the gate. A test fills the storages, sets the server's answers, opens
 * an address and mounts the gate, then signs in and compares the recorded navigations, the
 * storages and what is on the screen. The address has to be opened before the gate is mounted,
 * because the gate takes its visit once, when it is built. Navigations are recorded as text such
 * as "replace" and the target, so a test can still look at the page that a load would have ended.
 */
import { SHELL_DOCUMENT_URL } from '@shared/shellDocument';
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { reloadApp, resetApp } from '@/framework/testing/testApp';
import { consumeJoinSuccessNotice } from '../space/joinSuccessNotice';
import { persistActiveSpace, readLastSpaceId } from '../space/spacePersistence';
import { showCarriedToasts } from './carriedToast';
import { buildPostLoginRedirectUrl } from './postLoginRedirect';
import {
  ACME,
  answerWith,
  finishSignIn,
  noReply,
  ORIGIN,
  openPage,
  refusal,
  showGate,
  signInAnn,
  storeSession,
} from './testing/gatePage';

afterEach(() => resetApp());

const heading = (name: string | RegExp) => screen.findByRole('heading', { name });

describe('after a sign-in', () => {
  // The rows pin down what is left of the address. The login segment and an API prefix go, but
  // /apiary only begins like one and stays. A standalone page such as /s/T-9 is returned to with
  // its fragment, less the sid. The parameter space is carried on beside doc, but not beside
  // folder alone.
  it.each([
    ['/login', '/'],
    ['/chat/login/?lang=en-US#top', '/chat/'],
    ['/api/v12/login', '/'],
    ['/apiary/index.html', '/apiary/'],
    ['/login?doc=d 1&space=s&other=1', '/?doc=d+1&space=s'],
    ['/login?space=s&folder=f', '/'],
    ['/s/T-9?sp=s2&sid=abc123#top', '/s/T-9?sp=s2#top'],
    ['/mail/authorize?code=x', '/mail/authorize?code=x'],
  ])('%s leads to %s', async (path, target) => {
    const navigations = openPage(path);
    await showGate();
    await finishSignIn();
    expect(navigations[0]?.replace(ORIGIN, '')).toBe(`replace ${target}`);
    // The return path must be used up by now, or a later sign-in in this tab would be led back to
    // it.
    expect(sessionStorage.getItem('zuno.docs.standaloneReturn')).toBeNull();
  });

  it('carries the kept authorisation query when there is no return path', async () => {
    // Of this query the code is trimmed to x, while the empty mailbox and the foreign parameter
    // are dropped, which leaves code=x and space_id=s.
    sessionStorage.setItem('zuno.mail.authorize.pending-search', '?code=+x+&mailbox=&space_id=s&other=1');
    const navigations = openPage('/mail/authorize');
    await showGate();
    // On this address the gate has noted a return path while mounting. The event makes it clear
    // that path, so the sign-in has to fall back on the kept query.
    fireEvent(window, new Event('zuno-mail-authorization-resolved'));
    await finishSignIn();
    expect(navigations).toEqual([`replace ${ORIGIN}/mail/authorize/?code=x&space_id=s`]);
  });

  it('stays in the shell’s document, under the window’s session id', () => {
    reloadApp(`${SHELL_DOCUMENT_URL}?sid=abc123&invite=abc#top`);
    // The query that is handed over replaces the page's own, so invite and the fragment fall away
    // and only sid is carried across.
    expect(buildPostLoginRedirectUrl('?doc=1')).toBe(`${SHELL_DOCUMENT_URL}?doc=1&sid=abc123`);
  });

  it('leaves the login page standing until it has finished', async () => {
    const navigations = openPage('/');
    await showGate();
    // From here on the session exists while the sign-in is still unfinished. Chosen afresh, the
    // screen would now be the main window, so this shows that the gate holds on to the sign-in
    // screen.
    signInAnn();
    await act(async () => ZERuv.shared.notifyListener());
    expect(await heading('Login form')).toBeVisible();
    await finishSignIn();
    expect(navigations).toHaveLength(1);
  });
});

describe('a pending invite', () => {
  const FAILED = 'Failed to join';
  const FULL = 'Organization is full and cannot be joined.';

  // Signs ann in on /login with an invite code waiting in the tab. By default the code is for
  // acme, and her list of spaces holds both home and acme.
  async function signInWith(joinAnswer: unknown, code = 'abc', mine = ['home', 'acme']) {
    sessionStorage.setItem('pendingInviteCode', code);
    const requests = answerWith({
      'space/invite/': ACME,
      'space/join': joinAnswer,
      'space/my': mine.map((space_id) => ({ space_id })),
    });
    const navigations = openPage('/login');
    await showGate();
    await finishSignIn();
    return { navigations, requests };
  }

  // With home as the last space, a fresh join leaves the user there and notes that acme is another
  // space, whereas the answer that they are a member already moves them to acme without a notice.
  // The code is kept where a later try may succeed, as after a 503, no reply or a full
  // organization, and dropped after the 404.
  it.each([
    { answer: {}, last: '', space: 'acme', kept: null, notice: { spaceName: 'Acme', crossSpace: false } },
    { answer: {}, last: 'home', space: 'home', kept: null, notice: { spaceId: 'acme', crossSpace: true } },
    { answer: refusal(400, { msg: '你已是成员' }), last: 'home', space: 'acme', kept: null, notice: null },
    { answer: refusal(404, { msg: 'expired' }), last: 'home', space: 'home', kept: null, notice: null, told: FAILED },
    { answer: refusal(503), last: 'home', space: 'home', kept: 'abc', notice: null, told: FAILED },
    { answer: noReply, last: 'home', space: 'home', kept: 'abc', notice: null, told: FAILED },
    { answer: refusal(400, { msg: '组织成员已满' }), last: '', space: null, kept: 'abc', notice: null, told: FULL },
  ])('case %# ends in the application, in the space $space', async ({ answer, last, space, kept, notice, told }) => {
    persistActiveSpace('ann', last);
    const { navigations } = await signInWith(answer);
    await vi.waitFor(() => expect(navigations).toEqual([`replace ${ORIGIN}/`]));
    expect([readLastSpaceId('ann'), localStorage.getItem('zuno:kept-invite:ann')]).toEqual([space, kept]);
    expect(consumeJoinSuccessNotice()).toEqual(notice && expect.objectContaining(notice));
    // The page load is only recorded, so the test plays the next page itself, which shows what was
    // carried over in session storage.
    act(showCarriedToasts);
    expect(screen.queryByRole('alert')?.textContent).toBe(told);
  });

  it('that may still succeed is tried again at its user’s next sign-in only', async () => {
    await signInWith(noReply);
    await vi.waitFor(() => expect(localStorage.getItem('zuno:kept-invite:ann')).toBe('abc'));
    await ZERuv.shared.logoutUserInitiated();
    // The first gate has to be unmounted, or its login listener would answer the second sign-in as
    // well.
    cleanup();

    const { navigations, requests } = await signInWith({}, '');
    await vi.waitFor(() => expect(navigations).toHaveLength(1));
    // The code was kept under ann's own key, so it is sent again at her sign-in, and the
    // successful answer then removes it.
    expect(requests.find(({ path }) => path === 'space/join')?.body).toEqual({ invite_code: 'abc' });
    expect(localStorage.getItem('zuno:kept-invite:ann')).toBeNull();
  });

  it('that was kept is told of no more', async () => {
    localStorage.setItem('zuno:kept-invite:ann', 'abc');
    const { navigations } = await signInWith(refusal(400, { msg: '组织成员已满' }), '');
    await vi.waitFor(() => expect(navigations).toHaveLength(1));
    act(showCarriedToasts);
    expect([screen.queryByRole('alert'), localStorage.getItem('zuno:kept-invite:ann')]).toEqual([null, 'abc']);
  });

  it('that was kept moves nobody who has become a member since', async () => {
    localStorage.setItem('zuno:kept-invite:ann', 'abc');
    // With a code fresh from the tab, the same answer would lead from home to acme, as the third
    // case of the table above does.
    persistActiveSpace('ann', 'home');
    const { navigations } = await signInWith(refusal(400, { msg: '你已是成员' }), '');
    await vi.waitFor(() => expect(navigations).toHaveLength(1));
    expect([readLastSpaceId('ann'), localStorage.getItem('zuno:kept-invite:ann')]).toEqual(['home', null]);
  });

  it.each([
    [{}, ['Invitation accepted']],
    [refusal(400, { msg: 'It was already used' }), []],
  ])('leads into no space that the user’s list lacks, case %#', async (answer, toasts) => {
    // The invite is for acme but the list holds home alone, so the next page opens home. A
    // successful join is then told by a toast instead of the notice.
    const { navigations } = await signInWith(answer, 'abc', ['home']);
    await vi.waitFor(() => expect(navigations).toHaveLength(1));
    expect([readLastSpaceId('ann'), consumeJoinSuccessNotice()]).toEqual(['home', null]);
    await act(async () => showCarriedToasts());
    expect(screen.queryAllByRole('status').map(({ textContent }) => textContent)).toEqual(toasts);
  });

  // The status may come with a success or with a 400, and both have to lead to the join page with
  // the code still waiting.
  it.each([{ status: 'need_space' }, refusal(400, { status: 'need_space' })])(
    'waits for a first space',
    async (answer) => {
      const { navigations } = await signInWith(answer);
      await heading('Join an Organization first');
      expect([sessionStorage.getItem('pendingInviteCode'), consumeJoinSuccessNotice()]).toEqual(['abc', null]);
      // The address has changed from /login to / in place, without a page load.
      expect([navigations, location.pathname]).toEqual([[], '/']);
    },
  );

  it.each([
    ['NEED_APPROVAL', 'Request submitted'],
    ['PENDING', 'Request pending'],
  ])('answered %s shows "%s", from which the way leads on', async (status, title) => {
    const { navigations } = await signInWith({ status });
    await heading(title);
    // A reload must not show the login form.
    expect([navigations, location.pathname]).toEqual([[], '/']);
    fireEvent.click(screen.getByRole('button', { name: 'Got it' }));
    // The gate judges by the address it was opened on, which was /login. Closing the result
    // therefore loads the application, although the address bar already reads /.
    expect(navigations).toEqual([`replace ${ORIGIN}/`]);
    expect(screen.queryByRole('heading')).toBeNull();
  });

  it('that is no code is left alone', async () => {
    // Appended to space/invite/, this value would lead to space/my instead, so no request may go
    // out at all.
    const { navigations, requests } = await signInWith({}, '../my');
    expect([navigations.length, requests, sessionStorage.getItem('pendingInviteCode')]).toEqual([1, [], '../my']);
  });
});

describe('the login page of a tab whose login has ended', () => {
  // A login is taken up only if the same user has signed in elsewhere, the tab's own session was
  // not ended by hand, the address does not itself ask for a login and the page can be reached. A
  // further session of bo does not get in the way.
  it.each([
    { users: ['ann'], leads: true },
    { users: ['bo', 'ann'], leads: true },
    { users: ['bo'], leads: false },
    { users: [], leads: false },
    { users: ['ann'], byHand: true, leads: false },
    { users: ['ann'], path: '/?invite=abc&action=login', leads: false },
    { users: ['ann'], page: noReply, leads: false },
  ])('goes on with a new login of $users: $leads', async ({ users, byHand, path = '/login', page = {}, leads }) => {
    const requests = answerWith({ [ORIGIN]: page });
    sessionStorage.setItem('zuno.session.uid', 'ann');
    if (!byHand) sessionStorage.setItem('zuno.session.ended', '1');
    const navigations = openPage(path);
    await showGate();
    // The sessions are stored only once the gate is up, as another tab would do it, so it is the
    // foreground event that makes the gate look again.
    for (const [index, user] of users.entries()) storeSession(`other${index}`, user);
    await act(async () => ZERuv.mittBus.emit('vz:app-foreground'));
    await vi.waitFor(() => expect(navigations).toEqual(leads ? [`replace ${ORIGIN}/`] : []));
    expect([ZERuv.loginInfo.uid, requests.some(({ token }) => token)]).toEqual([leads ? 'ann' : '', false]);
  });
});

describe('a signed-in user without a space', () => {
  it('gets the join page, from one request', async () => {
    // A reload has cut off the way into a space, which needs no other first.
    sessionStorage.setItem('pendingInviteCode', 'abc');
    const requests = answerWith({ 'space/my': { data: [] } });
    openPage('/');
    signInAnn();
    await showGate();
    expect(await screen.findByRole('button', { name: 'Join with invite code' })).toBeVisible();
    expect(await heading(/^Welcome to/)).toBeVisible();
    // The single request is the one for the list of spaces. The pending code is not tried, since
    // that follows a sign-in and this user had a session before the gate was mounted.
    expect(requests).toHaveLength(1);
  });

  it('gets no login form on the page that their logout is about to replace', async () => {
    answerWith({ 'space/my': [] });
    const navigations = openPage('/');
    signInAnn();
    await showGate();
    await screen.findByRole('button', { name: 'Join with invite code' });
    // While a logout is under way the gate looks once a second whether it still is, so the clock
    // has to be in the test's hands before the logout begins.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
    await act(async () => {
      await ZERuv.shared.logout();
      ZERuv.shared.notifyListener();
    });
    expect([navigations, screen.queryByRole('heading')]).toEqual([['replace /login'], null]);

    // The user has stopped that.
    act(() => void vi.advanceTimersByTime(11_000));
    expect(screen.getByRole('heading')).toHaveTextContent('Login form');
  });

  it('keeps the landing of an invite link', async () => {
    const requests = answerWith({ 'space/my': [], 'space/invite/': ACME });
    openPage('/?invite=abc');
    signInAnn();
    await showGate();
    await heading('Acme');
    // The check for spaces is skipped on the landing. With an empty list it would put the join
    // page in the landing's place.
    expect(requests.map(({ path }) => path)).not.toContain('space/my');
  });
});
