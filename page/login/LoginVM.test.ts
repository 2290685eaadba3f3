import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { APIClient } from '@/framework/rest/apiClient';
import { connectApp, resetApp, signInApp } from '@/framework/testing/testApp';
import { LoginModule } from './LoginModule';
import { LoginVM } from './LoginVM';
import { LoginRequests } from './loginRequests';

let posted: string[];
let vm: LoginVM;

beforeEach(() => {
  posted = [];
  const fetch = async (url: string) => {
    posted.push(url);
    return Response.json({ uid: 'ann', token: 'secret' });
  };
  connectApp('http://service.test/v1/');
  vm = new LoginVM(new LoginRequests(new APIClient({ fetch })));
  vm.didMount();
});

afterEach(() => {
  vm.didUnMount();
  resetApp();
});

it.each([
  { spaces: Response.json([{ space_id: 's' }]), invite: '', next: 'login' },
  { spaces: Response.json({ data: [] }), invite: '', next: 'join' },
  { spaces: new Response(null, { status: 500 }), invite: '', next: 'login' },
  { spaces: Response.json([]), invite: 'ab_C-9', next: 'login' },
  { spaces: Response.json([]), invite: '../x', next: 'join' },
])('signs in once and goes on to $next (case %#)', async ({ spaces, invite, next }) => {
  vi.stubGlobal('fetch', async () => spaces);
  sessionStorage.setItem('pendingInviteCode', invite);
  const called: string[] = [];
  ZERuv.endpoints.addOnLogin(() => called.push('login'));
  ZERuv.endpoints.addOnNeedJoinSpace(() => called.push('join'));

  vm.edit({ username: 'ann', password: 'sunny' });
  await Promise.all([vm.logIn(), vm.logIn()]);
  await vi.waitUntil(() => called.length > 0, { interval: 1 });
  expect(vm.form.password).toBe('');

  // The gate may be joining an invitation now, and Enter must not sign in a second time.
  vm.edit({ password: 'sunny' });
  await vm.logIn();
  expect([posted, called]).toEqual([['user/login'], [next]]);
});

it('says that the session has ended by itself, until somebody signs in', async () => {
  new LoginModule().init();
  await ZERuv.shared.logout();
  expect(new LoginVM().hasSessionEnded).toBe(true);
  signInApp({ uid: 'ann', token: 'secret' });
  expect(new LoginVM().hasSessionEnded).toBe(false);
});

it('goes on as whoever was signed in first', async () => {
  vi.stubGlobal('fetch', async () => Response.json([{ space_id: 's' }]));
  vm.edit({ username: 'ann', password: 'sunny' });
  const byPassword = vm.logIn();
  vm.loginSuccess({ uid: 'bo', token: 'by-phone' });
  await byPassword;
  expect(ZERuv.loginInfo).toMatchObject({ uid: 'bo', token: 'by-phone' });
});

it('counts down for each pane apart, from the moment that the code is sent', async () => {
  vi.useFakeTimers();
  vm.edit({ registerEmail: 'a@b.c' });
  await vm.sendRegisterCode();
  expect([vm.registerCodeCountdown.seconds, vm.emailCodeCountdown.seconds]).toEqual([60, 0]);
  vi.advanceTimersByTime(59_000);
  expect(vm.registerCodeCountdown.seconds).toBe(1);
  vi.advanceTimersByTime(1000);
  expect([vm.registerCodeCountdown.seconds, vi.getTimerCount()]).toEqual([0, 0]);
});
