/*
 * Checks how the shell's window goes to a sign-on provider and returns, and what pages may do
 * along the way. Small local servers play the service and the provider, and their routes decide
 * where the window is sent. A test first announces the sign-on over the bridge, which lets the
 * window leave, then steers it away and waits for the heading of the shell page. What came back is
 * judged by the window's address, by the requests the servers noted and by the files and cookies
 * that remain.
 */
import { existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import {
  IPC_KEEP_AWAKE_GET,
  IPC_KEEP_AWAKE_SET,
  IPC_OIDC_AUTHORIZE_START,
  IPC_OIDC_CLEAR_AUTH_SESSION,
  IPC_OIDC_HTTP_REQUEST,
  IPC_OIDC_OPEN_EXTERNAL,
  IPC_UPDATE_CHECK,
} from '@shared/channels';
import { SHELL_DOCUMENT_URL } from '@shared/shellDocument';
import { expect } from 'vitest';
import { findChromium } from '../../scripts/lib/install.js';
import { test } from '../support/desktop';
import { installBareShell, invoke, leaveFor, startSignOn } from './bareShell';
import { DISTANT_HOST, html, redirect, startProxy, startSmallServer } from './smallServer';

const OUTSIDE = 'IPC unavailable outside app shell';

test('a sign-on leaves for the provider and comes back with the allowed parameters only', async ({ display }) => {
  const { desktop, service } = await installBareShell(display);
  const provider = await startSmallServer();
  service.routes['/v1/user/thirdlogin/authcode'] = (response) => response.end('{"authcode":"c1"}');
  service.routes['/authorize'] = (response) => redirect(response, `${provider.origin}/ask`);
  // The callback adds a sid and another parameter that must not get through. No sid of the shell
  // looks like “zzzzzz”, because there the first, third and fifth characters are digits from 0 to
  // 7.
  service.routes['/callback'] = (response, { search }) => redirect(response, `/login${search}&sid=zzzzzz&extra=1`);
  // The three links stand for an answer that names another provider, a server that can't be
  // reached and the proper answer.
  provider.routes['/ask'] = (response) =>
    html(
      response,
      `<a href="${service.origin}/callback?authcode=c1&provider=other">Stray</a>
       <a href="http://127.0.0.1:1/">Broken</a>
       <a href="${service.origin}/callback?authcode=c1&provider=corp">Allow</a>`,
    );

  const page = await desktop.start();
  const start = page.url();
  const authorize = `${service.origin}/authorize`;
  const request = { url: `${service.origin}/v1/user/thirdlogin/authcode`, method: 'GET' } as const;
  expect(await invoke(page, IPC_OIDC_HTTP_REQUEST, request)).toMatchObject({ status: 200, body: { authcode: 'c1' } });
  expect(await invoke(page, IPC_OIDC_AUTHORIZE_START, service.origin, 'c1', 'corp', authorize)).toEqual({ ok: true });
  // The page keeps its state in the session storage during a sign-on, so this entry must outlast
  // the three trips below.
  await page.evaluate(() => sessionStorage.setItem('pending', 'c1'));

  async function choose(name: string): Promise<string> {
    await leaveFor(page, authorize);
    // The click must not wait for the navigation it starts, since one of the links leads nowhere.
    // The heading shows when the window is back.
    await page.getByRole('link', { name }).click({ noWaitAfter: true });
    await page.getByRole('heading', { name: 'Shell page' }).waitFor();
    return page.url();
  }

  expect(await choose('Stray')).toBe(start);
  expect(await choose('Broken')).toBe(start);
  // With a start address that ends in “?sid=0a1b2c”, the window returns to
  // “?authcode=c1&provider=corp&sid=0a1b2c”. The window keeps its own sid, and the extra parameter
  // is gone.
  expect(await choose('Allow')).toBe(start.replace('?', '?authcode=c1&provider=corp&'));
  expect(await page.evaluate(() => sessionStorage.getItem('pending'))).toBe('c1');
  expect(await invoke(page, IPC_KEEP_AWAKE_GET)).toBe(false);
  // The way back ends in the shell: the service's own login page was not asked for even once.
  expect(service.requests.map(({ path }) => path)).not.toContain('/login');
});

test('sign-on and updater reach a service that only a proxy leads to', async ({ display }) => {
  const { desktop } = await installBareShell(display);
  // This server stands for the distant host. No name server knows that name, so a request can
  // arrive only through the proxy's tunnel, which leads here whatever host it names.
  const service = await startSmallServer('https');
  const proxy = await startProxy(service);
  const origin = `https://${DISTANT_HOST}`;
  const config = { oidcApiOrigin: origin, desktopUpdaterApiUrl: `${origin}/updater/` };
  writeFileSync(join(desktop.pageFolder, 'desktop-config.json'), JSON.stringify(config));
  writeFileSync(join(desktop.home, 'certificate'), String(service.pem));
  // The certificate is self-signed, and without this variable Node would refuse the connection. It
  // is read when a process starts, so it has to be set before the program runs.
  desktop.env.NODE_EXTRA_CA_CERTS = join(desktop.home, 'certificate');
  desktop.env.HTTPS_PROXY = `http://lin:s3cret@${proxy.address}`;
  service.routes['/v1/user/thirdlogin/authcode'] = (response) => response.end('{"authcode":"c1"}');

  const page = await desktop.start();
  const request = { url: `${origin}/v1/user/thirdlogin/authcode`, method: 'GET' } as const;
  expect(await invoke(page, IPC_OIDC_HTTP_REQUEST, request)).toMatchObject({ status: 200, body: { authcode: 'c1' } });
  await page.evaluate(`ipc.send('${IPC_UPDATE_CHECK}')`);
  // Sending gives no answer back, so the check is recognised by the request that reaches the
  // server.
  await expect
    .poll(() => service.requests.map(({ path }) => path))
    .toContainEqual(expect.stringMatching(/^\/updater\//));
  // The updater's path has no route. The 404 in the log shows that the answer, too, came back
  // through the tunnel.
  await expect.poll(() => desktop.log).toContain('Updater check failed with status 404');
  // The name and password from the proxy's address must arrive as a Basic login, while the log
  // must not show the password.
  expect(proxy.asked).toContainEqual({ to: `${DISTANT_HOST}:443`, login: `Basic ${btoa('lin:s3cret')}` });
  expect(desktop.log).not.toContain('s3cret');
});

test('a page of a foreign origin reaches nothing, and the way back stays open', async ({ display }) => {
  const { desktop, service } = await installBareShell(display);
  service.routes['/index.html'] = (response) => html(response, '<h1>Foreign</h1>');
  const page = await desktop.start();

  // The foreign page is first placed in a frame of the shell page, and later it fills the window
  // itself.
  await page.evaluate(
    (src) => document.body.append(Object.assign(document.createElement('iframe'), { src })),
    `${service.origin}/index.html`,
  );
  const framed = page.frameLocator('iframe').getByRole('heading');
  expect(await framed.evaluate(() => typeof window.ipc)).toBe('undefined');
  // A click gives the frame the user activation with which browsers usually let it steer the top
  // window. The refusal below therefore doesn't rest on a missing gesture.
  await framed.click();
  const steerWindow = (_: Element, address: string) => top?.location.replace(address);
  await expect(framed.evaluate(steerWindow, `${SHELL_DOCUMENT_URL}?sid=zzzzzz`)).rejects.toThrow('SecurityError');

  await startSignOn(page, service.origin);
  await leaveFor(page, `${service.origin}/index.html`);
  await page.getByRole('heading', { name: 'Foreign' }).waitFor();
  // If this call had an effect, the program would end and the steps after it would fail.
  await page.evaluate(() => window.zunoDesktop?.system.quitApp());
  await expect(invoke(page, IPC_KEEP_AWAKE_SET, true)).rejects.toThrow(OUTSIDE);
  await expect(
    page.evaluate(() => fetch('https://app.local/desktop-config.json').then((reply) => reply.text())),
  ).rejects.toThrow();
  expect(await page.evaluate(() => open('mailto:a@b.example'))).toBeNull();

  await leaveFor(page, `${service.origin}/login`);
  await page.getByRole('heading', { name: 'Shell page' }).waitFor();
  // The bridge has to work after a reload as well, on the shell document without a query.
  await page.keyboard.press('Control+r');
  await page.waitForURL(SHELL_DOCUMENT_URL);
  expect(await invoke(page, IPC_KEEP_AWAKE_GET)).toBe(false);
  // The foreign page's attempt to keep the computer awake has left no file, and its mail link has
  // opened nothing.
  expect([existsSync(join(desktop.userData, 'keep-awake.json')), desktop.opened()]).toEqual([false, []]);
});

test("a sign-out runs unseen with the provider's cookies, which are cleared afterwards", async ({ display }) => {
  const { desktop, service } = await installBareShell(display);
  // The provider needs https because its cookie is marked as Secure.
  const provider = await startSmallServer('https');
  const config = { oidcApiOrigin: service.origin, oidcEndSessionOrigins: [provider.origin] };
  writeFileSync(join(desktop.pageFolder, 'desktop-config.json'), JSON.stringify(config));
  // The wrapper starts the real browser with the arguments it was given, and makes it accept the
  // provider's self-signed certificate.
  desktop.env.ZUNO_BROWSER = desktop.installCommand(
    'browser',
    `exec '${findChromium()}' --ignore-certificate-errors "$@"`,
  );
  const goOn = (address: string) => `<script>location.replace('${address}')</script>`;
  provider.routes['/ask'] = (response) => html(response, '<h1>Signed in</h1>', { 'set-cookie': 'user=lin; Secure' });
  provider.routes['/logout'] = (response) => html(response, goOn(`${service.origin}/bye`));
  // This sign-out moves on to a port where nobody answers, so it does not reach the address it was
  // to return to.
  provider.routes['/astray/logout'] = (response) => html(response, goOn('http://127.0.0.1:1/'));
  service.routes['/bye'] = (response) => html(response, 'Bye');

  const page = await desktop.start();
  const start = page.url();
  await startSignOn(page, service.origin);
  await leaveFor(page, `${provider.origin}/ask`);
  await page.getByRole('heading', { name: 'Signed in' }).waitFor();
  await leaveFor(page, `${service.origin}/login`);
  await page.getByRole('heading', { name: 'Shell page' }).waitFor();

  const signOut = (path: string) => invoke(page, IPC_OIDC_OPEN_EXTERNAL, provider.origin + path);
  const target = `?post_logout_redirect_uri=${service.origin}/bye`;
  expect(await signOut(`/logout${target}`)).toEqual({ ok: true });
  expect(await signOut(`/astray/logout${target}`)).toEqual({ ok: false });
  // Without a route the provider answers with 404, which counts as a failed sign-out.
  expect(await signOut('/unknown/logout')).toEqual({ ok: false });
  // The one cookie is the one that the provider set while the window showed its page.
  expect(await invoke(page, IPC_OIDC_CLEAR_AUTH_SESSION)).toEqual({ ok: true, cleared: 1 });
  expect(await signOut('/logout')).toEqual({ ok: true });

  const logouts = provider.requests.filter(({ path }) => path === '/logout');
  // Two requests went to exactly this path, one before the clearing and one after it. The first
  // carried the cookie, the second had none.
  expect(logouts.map(({ cookie }) => cookie)).toEqual(['user=lin', undefined]);
  expect(page.url()).toBe(start);
});

test("neither a foreign page nor a redirect chooses the shell page's query", async ({ display }) => {
  const { desktop, service } = await installBareShell(display);
  // The forged query would give the page a foreign sid, a route and a token.
  const forged = `${SHELL_DOCUMENT_URL}?sid=zzzzzz&__zuno_route=/oidc/bind&token=theirs`;
  service.routes['/foreign'] = (response) => html(response, '<h1>Foreign</h1>');
  service.routes['/hop'] = (response) => redirect(response, forged);
  const page = await desktop.start();
  const start = page.url();
  await startSignOn(page, service.origin);

  // The shell page is approached directly, over a redirect and by way of a missing page of the
  // service. The sign-on was started once, and that has to do for the three rounds.
  for (const address of [forged, `${service.origin}/hop`, `${service.origin}/missing`]) {
    await leaveFor(page, `${service.origin}/foreign`);
    // Without this wait, the heading of the shell page that is still showing could pass for the
    // return.
    await page.getByRole('heading', { name: 'Foreign' }).waitFor();
    await leaveFor(page, address);
    await page.getByRole('heading', { name: 'Shell page' }).waitFor();
    expect(page.url()).toBe(start);
  }
});
