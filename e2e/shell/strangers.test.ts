/*
 * Puts foreign content in front of the page, in the desktop window or a plain browser, and checks
 * how far it gets: injected markup, an uploaded script, a link, frames and a development origin.
 * Where a stranger is needed, a small server gets its route first, then the page meets its
 * address, and the test judges by what the page reports or by the requests the server noted. The
 * build test works from outside alone: it replaces the installed program, then looks at the window
 * title, the service's requests and the disk.
 */
import { cpSync, existsSync } from 'node:fs';
import { join } from 'node:path';
import { SHELL_DOCUMENT_URL } from '@shared/shellDocument';
import type { Page } from 'playwright-core';
import { expect, vi } from 'vitest';
import { buildProgram } from '../../scripts/lib/build.js';
import { plays } from '../hostile/steps';
import { card, flow, scrollBackTo } from '../messages/showcaseSteps';
import { test } from '../support/desktop';
import { loginForm } from '../support/steps';
import { installBareShell } from './bareShell';
import { html, startSmallServer } from './smallServer';
import { answerDialog, frontWindow, startSignedIn } from './steps';

/** Puts markup into the page as a hole in a sanitiser would, and gives the rules that stopped it. */
function inject(page: Page, scriptAddress: string): Promise<string[]> {
  // Settles with four stopped directives, or with 'a script ran' as soon as anything calls leak;
  // the first of the two decides. With fewer than four violations and no leak it stays pending
  // until the test times out.
  return page.evaluate(
    (src) =>
      new Promise<string[]>((resolve) => {
        const stopped: string[] = [];
        Object.assign(window, { leak: () => resolve(['a script ran']) });
        addEventListener('securitypolicyviolation', ({ effectiveDirective }) => {
          // push gives the new length, so the fourth violation settles the promise. Sorting makes
          // the result independent of the order in which they are reported.
          if (stopped.push(effectiveDirective) === 4) resolve(stopped.sort());
        });
        const markup = `<script src="${src}"></script><img src="/none" onerror="leak()"><object data="/manifest.json"></object>`;
        // A script parsed by createContextualFragment runs once it is inserted, which one set
        // through innerHTML would not. Otherwise the script tag would prove nothing.
        document.body.append(document.createRange().createContextualFragment(markup));
        document.head.append(Object.assign(document.createElement('base'), { href: 'https://a.example/' }));
      }),
    scriptAddress,
  );
}

function addFrame(page: Page, src: string): Promise<void> {
  return page.evaluate((src) => {
    // The sandbox must be set before the frame is inserted, as it takes effect when the frame
    // loads. Nothing here waits for that load, so callers wait for the frame's content or request
    // themselves.
    const frame = Object.assign(document.createElement('iframe'), { src, sandbox: 'allow-scripts allow-same-origin' });
    document.body.append(frame);
  }, src);
}

test.for(['window', 'browser'])('injected markup runs no script in the %s', async (host, { desktop, newProfile }) => {
  const stranger = await startSmallServer();
  stranger.routes['/leak.js'] = (response) =>
    response.writeHead(200, { 'content-type': 'text/javascript' }).end('leak()');
  const page = host === 'window' ? await desktop.start() : await newProfile();
  if (host === 'browser') await page.goto('/');
  await loginForm(page).waitFor();
  expect(await inject(page, `${stranger.origin}/leak.js`)).toEqual([
    'base-uri',
    'object-src',
    'script-src-attr',
    'script-src-elem',
  ]);
});

test("the policy lets the page's own players, typesetter and clipboard work", async ({ desktop }) => {
  const page = await startSignedIn(desktop, 'sam');
  // Keeps the list on window, where the last line reads it back by its global name. A reload in
  // between would lose it.
  await page.evaluate(() => {
    const stopped: string[] = [];
    Object.assign(window, { stopped });
    addEventListener('securitypolicyviolation', (event) => stopped.push(`${event.blockedURI} in ${event.sourceFile}`));
  });
  await page.getByRole('tab', { name: 'Recent' }).click();
  await page.getByTitle('Showcase', { exact: true }).first().click();

  await plays(await scrollBackTo(page, flow(page).getByRole('img', { name: '[Sticker]' }).locator('canvas')));
  await (await scrollBackTo(page, flow(page).getByRole('button', { name: 'Copy code' }))).click();
  await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toContain('hooks');
  await scrollBackTo(page, flow(page).locator('.katex'));
  const voice = await scrollBackTo(page, card(page, '[Voice]').last());
  await voice.getByLabel('Play voice message').click();
  await voice.getByRole('timer').filter({ hasNotText: '00:02' }).waitFor();
  expect(await page.evaluate('stopped')).toEqual([]);
});

test("an uploaded script doesn't run as the page's own, and no site can frame the page", async ({
  newProfile,
  service,
}) => {
  const code = 'document.title = "taken"';
  // The length counts as the size in bytes because the script is plain ASCII: 24 characters, so
  // fileSize=24.
  const query = `type=chat&path=a.js&contentType=text/javascript&fileSize=${code.length}`;
  const file = await service.call(await service.signIn('bo'), 'GET', `file/upload/credentials?${query}`);
  await fetch(String(file.uploadUrl), { method: 'PUT', body: code });

  const page = await newProfile();
  await page.goto('/');
  await expect(page.addScriptTag({ url: String(file.downloadUrl) })).rejects.toThrow();

  const stranger = await startSmallServer();
  stranger.routes['/'] = (response) => html(response, `<iframe src="${service.origin}/login"></iframe>`);
  await page.goto(stranger.origin);
  expect(page.frames()[1]?.url()).not.toContain(service.origin);
});

test('a plain link is asked about like any other, and leaves the page in its window', async ({ display }) => {
  const { desktop } = await installBareShell(display);
  const stranger = await startSmallServer();
  stranger.routes['/plan'] = (response) => html(response, '<h1>Foreign</h1>');
  const page = await desktop.start();
  const start = page.url();
  // The link never enters the document, yet click() follows it. Having no target, it would replace
  // the page itself.
  await page.evaluate(
    (href) => Object.assign(document.createElement('a'), { href }).click(),
    `${stranger.origin}/plan`,
  );

  await answerDialog(desktop, 'Open this link in the browser?', 'Open');
  await expect.poll(() => desktop.opened()).toEqual([`${stranger.origin}/plan`]);
  // The unchanged address shows that the page stayed, and the empty list that the window didn't
  // even fetch the link.
  expect([page.url(), stranger.requests]).toEqual([start, []]);
});

test("a frame shows the service's invitation, but can't load the shell's page", async ({ desktop, service }) => {
  const stranger = await startSmallServer();
  const forged = `${SHELL_DOCUMENT_URL}?sid=zzzzzz`;
  stranger.routes['/'] = (response) => html(response, `<script>location.replace('${forged}')</script>`);
  const page = await desktop.start();
  await loginForm(page).waitFor();
  await addFrame(page, `${service.origin}/web/join_org.html?code=acme-open`);
  await page.frameLocator('iframe').getByRole('heading', { name: 'Acme' }).waitFor();

  // Waits for the request before the frame exists, or a quick one could be missed.
  const asked = page.waitForRequest(forged);
  await addFrame(page, stranger.origin);
  // A request that failed has null for its response.
  expect(await (await asked).response()).toBeNull();
  expect(await page.evaluate(() => sessionStorage.getItem('zuno.session.sid'))).not.toBe('zzzzzz');
});

test('a build for a real service obeys neither a development origin nor a debugging port', async ({ display }) => {
  const { desktop, service } = await installBareShell(display);
  service.routes['/'] = (response) => html(response, '<title>Development</title><h1>Development</h1>');
  // Has to be set before the build, which runs with this environment.
  vi.stubEnv('BUILD_API_URL', service.origin);
  cpSync(await buildProgram('shell', 'main/index.ts', { outDir: join(desktop.home, 'release') }), desktop.program);
  desktop.env.ZUNO_DEV_ORIGIN = service.origin;

  void desktop.launch();
  // Either title ends the wait, so a window with the development page fails at the next check and
  // not by a timeout.
  await expect.poll(() => frontWindow(desktop), { timeout: 30_000 }).toMatch(/穗澜|Development/);
  expect(service.requests.map(({ path }) => path)).not.toContain('/');
  // Chromium writes this file into its profile when it opens a debugging port.
  expect(existsSync(join(desktop.userData, 'Browser/DevToolsActivePort'))).toBe(false);
});
