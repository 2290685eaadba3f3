/*
 * Drives BindVM through the whole flow with the real BindService on top of a fake HTTP client,
 * under fake timers. `open` saves the pending sign-on, mounts the VM and waits for the info;
 * `linkByPassword` then goes from the choice of a method to the confirmation. The cases compare
 * the state, the error text, the requested paths and the recorded navigations.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import { recordNavigations } from '@/framework/testing/testWindow';
import { i18n } from '@/framework/text/i18n';
import { OidcBindHttpError } from '../oidc/httpClient';
import { savePendingOidcLogin } from '../oidc/pendingLogin';
import { BindVM } from './BindVM';
import { BindService } from './bindService';

/**
 * The empty email passes validation, which asks only for a string.
 */
const INFO = { name: 'Dana', masked_email: '', methods: ['password', 'sms_otp'] };
/**
 * The login response is JSON inside a string, since the service passes it on as text and the VM
 * has it parsed.
 */
const DONE = { status: 'ok', uid: 'bo', login_resp: '{"uid":"bo","token":"secret"}' };

beforeEach(() => void vi.useFakeTimers());
afterEach(() => resetApp());

/** `answers` holds each step's reply, or the status with which it fails. */
async function open(answers: Record<string, unknown> = {}, query = 'provider=acme', providerId = 'acme') {
  // Must be saved before the mount: the VM compares the link's authcode and provider with this
  // record and refuses the link when they differ.
  savePendingOidcLogin({ providerId, authcode: 'A', savedAt: 0 });
  // A step with no answer here, such as the sending of a code, replies undefined, which fails
  // validation.
  const all: typeof answers = { info: INFO, 'verify/password': { status: 'verified' }, confirm: DONE, ...answers };
  const paths: string[] = [];
  async function answer(path: string) {
    paths.push(path);
    // Takes what stands between `bind/` and the query: `/v1/auth/oidc/acme/bind/info?token=T`
    // gives `info`, and a path that ends in `bind/verify/password` gives `verify/password`.
    const reply = all[/bind\/([^?]+)/.exec(path)?.[1] ?? ''];
    if (typeof reply === 'number') throw new OidcBindHttpError(reply);
    return reply;
  }
  // The case's query comes before the default authcode, and `get` returns the first of two equal
  // keys. So `authcode=B` makes `?authcode=B&token=T&authcode=A`, which reads as B.
  const vm = new BindVM(
    `?${query}&token=T&authcode=A`,
    (link) => new BindService(link, () => ({ get: answer, post: answer })),
  );
  vm.didMount();
  // `didMount` does not hand out the promise of the info request; advancing by zero lets it
  // settle.
  await vi.advanceTimersByTimeAsync(0);
  return { vm, paths };
}

/**
 * If the info has already ended the flow, both calls return at once because the state does not
 * match. The failing cases can therefore share this path.
 */
async function linkByPassword(vm: BindVM) {
  await vm.chooseMethod('password');
  await vm.submitPassword('bo', 'sunny');
}

it.each(['authcode=B', 'provider=other'])('asks nothing for a link of another sign-on (%s)', async (query) => {
  const { vm, paths } = await open({}, query);
  expect([vm.state, vm.error, paths]).toEqual(['fatal', 'Invalid link. Start login again.', []]);
  // The VM keeps a function rather than a finished text, so the same error now reads in the new
  // language.
  i18n.setLocale('zh-CN');
  expect(vm.error).toMatch(/链接/);
});

// A 409 means different things by step: on the password check the account counts as proven and the
// flow goes on, on the confirmation it is final. The rows with a wrong status word or an
// incomplete login response show that a reply without an HTTP error can fail too.
it.each<[Record<string, unknown>, string, string]>([
  [{ info: 503 }, 'fatal', 'Binding service is unavailable'],
  [{ info: { ...INFO, methods: ['face'], support_contact: 'it@acme.test' } }, 'fatal', 'Contact it@acme.test'],
  [{ info: { ...INFO, methods: [], allow_create: true, create_blocked: 'consumed' } }, 'fatal', 'already been used'],
  [{ 'verify/password': 409 }, 'success', ''],
  [{ 'verify/password': 429 }, 'verify_password', 'Too many attempts. Please try again later'],
  [{ 'verify/password': { status: 'sent' } }, 'verify_password', 'Network error'],
  [{ 'verify/password': 410 }, 'fatal', 'The link has expired'],
  [{ confirm: 409 }, 'fatal', 'already linked'],
  [{ confirm: 503 }, 'fatal', 'Binding failed'],
  [{ confirm: { ...DONE, login_resp: '{"uid":"bo"}' } }, 'fatal', 'Binding failed'],
])('the answers %j lead to %s', async (answers, state, text) => {
  const { vm } = await open(answers);
  await linkByPassword(vm);
  expect([vm.state, vm.error]).toEqual([state, expect.stringContaining(text)]);
  expect(ZERuv.loginInfo.isLogined()).toBe(state === 'success');
});

it('cannot be left while a code is being sent, and checks no short code', async () => {
  // Held back by hand, so that `back` is called while the sending still runs.
  let arrive = (_reply: unknown) => {};
  const reply = new Promise((resolve) => {
    arrive = resolve;
  });
  const { vm, paths } = await open({ 'verify/otp/send': reply });
  const sending = vm.chooseMethod('sms_otp');
  vm.back();
  arrive({ status: 'sent' });
  await sending;
  await vm.submitOtp('12345');
  // The two paths are the info and the sending: `back` changed nothing, and the five digits were
  // turned down before any request.
  expect([vm.state, vm.error, paths.length]).toEqual(['verify_otp', 'Enter the 6-digit code', 2]);
});

it('stores the provider that it really spoke to', async () => {
  // `a/b` equals the pending sign-on's provider, so the link is accepted, but its slash does not
  // fit a provider id and the fallback is used for the requests and the stored login.
  const { vm, paths } = await open({}, 'provider=a/b', 'a/b');
  await linkByPassword(vm);
  expect([ZERuv.loginInfo.loginProvider, paths.at(-1)]).toEqual(['veyra', '/v1/auth/oidc/veyra/bind/confirm']);
  expect(window.__bindProviderFallback).toBe('invalid');
  delete window.__bindProviderFallback;
});

describe('once linked', () => {
  // Each refusal has its own rule: the login page is replaced after parsing, the double slash and
  // the encoded backslash fail the test for a plain path, and the address with a tab resolves to
  // another origin because URL parsing drops the tab.
  it.each([
    ['/contacts?tab=1', '/contacts?tab=1'],
    ['/login/again', '/'],
    ['//evil.test', '/'],
    ['/\t/evil.test', '/'],
    ['/%5Cevil.test', '/'],
    ['https://evil.test/', '/'],
  ])('the return address %j leads to %s', async (returnTo, address) => {
    const navigations = recordNavigations();
    await linkByPassword((await open({}, `return_to=${encodeURIComponent(returnTo)}`)).vm);
    // Equals the VM's delay before it leaves the page.
    vi.advanceTimersByTime(200);
    expect(navigations).toEqual([`replace ${address}`]);
  });

  // With a stored key the VM does not schedule its own leaving. The stubbed fetch answers the list
  // of spaces: a stored return address with an empty list leads to joining one, while an
  // invitation goes on to the login even then.
  it.each([
    ['pendingInviteCode', 'acme-open', [], 'on login'],
    ['zuno.docs.standaloneReturn', '/s/T-9', [{ space_id: 'acme' }], 'on login'],
    ['zuno.docs.standaloneReturn', '/s/T-9', [], 'join a space'],
  ])('leaves what the user came for to the gate: %s %s %j', async (key, value, spaces, next) => {
    sessionStorage.setItem(key, value);
    vi.stubGlobal('fetch', async () => Response.json(spaces));
    const navigations = recordNavigations();
    ZERuv.endpoints.addOnLogin(() => navigations.push('on login'));
    ZERuv.endpoints.addOnNeedJoinSpace(() => navigations.push('join a space'));
    await linkByPassword((await open()).vm);
    // Runs through the leaving delay as well, so a navigation by the VM itself would show up as a
    // second entry.
    await vi.advanceTimersByTimeAsync(200);
    expect(navigations).toEqual([next]);
  });
});
