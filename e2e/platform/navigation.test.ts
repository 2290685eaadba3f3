/*
 * Follows navigations from both sides: the puppet's notes tell what the shell saw, and the
 * server's `requests` what was really sent. The tests start navigations in the page or through
 * `contents.load`, wait for a note, and then compare the requests, the cookies or the text left in
 * the form. That text works as a marker, because it is lost when the document is replaced.
 */
import { expect } from 'vitest';
import { type Theatre, test } from './theatre';

/** Every path is a page; `/hop` redirects to `/callback`. */
async function serveProvider(theatre: Theatre) {
  const requests: string[] = [];
  const origin = await theatre.serve(({ url = '', headers }, response) => {
    // Browsers ask for the icon by themselves, so it isn't recorded. A request without a cookie is
    // trimmed to its path, such as `/hop`, and one with a cookie reads `/hop user=ann`.
    if (url !== '/favicon.ico') requests.push(`${url} ${headers.cookie ?? ''}`.trim());
    if (url === '/hop') response.writeHead(302, { location: '/callback' });
    else response.writeHead(url === '/broken' ? 500 : 200, { 'content-type': 'text/html', 'set-cookie': 'user=ann' });
    response.end('<h1>Provider</h1>');
  });
  return { origin, requests };
}

test('a cancelled navigation sends nothing and leaves the document; storage survives a trip outside', async ({
  theatre,
}) => {
  const { origin, requests } = await serveProvider(theatre);
  await theatre.start();
  await theatre.run(({ window, note }) => {
    // `/callback` is reached directly in one case and through `/hop` in the other, so cancelling
    // has to work in both events.
    for (const event of ['willNavigate', 'willRedirect'] as const) {
      window.contents.on(event, ({ address, cancel }) => {
        note(`${event} ${new URL(address).pathname}`);
        if (address.endsWith('/callback')) cancel();
      });
    }
  });
  const page = await theatre.page();
  const go = (path: string) => page.evaluate((address) => location.assign(address), origin + path);
  // The typed text shows whether the document stays. The session storage is for the later check,
  // after the tab has been to another origin and back.
  await page.getByLabel('Text').fill('half a sentence');
  await page.evaluate(() => sessionStorage.setItem('pending', 'yes'));

  await go('/callback');
  await theatre.noted(`loadFailed ${origin}/callback -3`);
  await go('/hop');
  await theatre.noted(`loadFailed ${origin}/callback -3`, 2);
  // `/hop` had to be requested to learn of the redirect, but neither attempt may send `/callback`.
  expect(requests).toEqual(['/hop']);
  expect(await page.getByLabel('Text').inputValue()).toBe('half a sentence');

  await go('/broken');
  // An answer with status 500 is still a document, so it counts as a navigation and not as a
  // failed load.
  await theatre.noted(`navigated ${origin}/broken 500`);
  // A failed load is reported twice: the caller's promise rejects, and the event carries the code.
  await expect(theatre.run(({ window }) => window.contents.load('http://127.0.0.1:1/'))).rejects.toThrow();
  await theatre.noted('loadFailed http://127.0.0.1:1/ -2');
  await theatre.run(({ window }) => window.contents.load('https://app.local/index.html'));
  // Session storage belongs to the tab and the origin, so the value is readable again only after
  // the return to the app's page.
  await expect.poll(() => page.evaluate(() => sessionStorage.getItem('pending'))).toBe('yes');
  // The two loads that the shell starts itself are absent here, as these events were noted only
  // for navigations from a page.
  expect(theatre.notes().filter((note) => note.startsWith('will'))).toEqual([
    'willNavigate /callback',
    'willNavigate /hop',
    'willRedirect /callback',
    'willNavigate /broken',
  ]);
});

test('the page may call a service on this machine without a question', async ({ theatre }) => {
  const service = await theatre.serve(({ headers }, response) => {
    // The server answers with the origin it was given, so the text also proves which origin the
    // page's request carried.
    response.writeHead(200, { 'access-control-allow-origin': '*' }).end(headers.origin);
  });
  await theatre.start();
  const page = await theatre.page();
  expect(await page.evaluate(async (address) => (await fetch(address)).text(), service)).toBe('https://app.local');
});

test('no document gets a new window or starts another program', async ({ theatre }) => {
  const { origin, requests } = await serveProvider(theatre);
  await theatre.start();
  const page = await theatre.page();

  // The same attempts are made from the app's page and from an outside page. Each round adds one
  // more note per address, hence `index + 1`.
  for (const [index, address] of ['https://app.local/index.html', `${origin}/page`].entries()) {
    await page.goto(address);
    const html = `<a href="${origin}/blank" target="_blank">blank</a> <a href="${origin}/plain">plain</a>
      <a href="mailto:ann@acme.test">mail</a> <form action="${origin}/form" target="_blank"><button>form</button></form>`;
    await page.evaluate((markup) => document.body.insertAdjacentHTML('beforeend', markup), html);
    await page.getByRole('heading').click();
    expect(await page.evaluate((target) => window.open(target), `${origin}/script`)).toBeNull();
    await page.getByText('blank').click();
    await page.getByText('plain').click({ modifiers: ['Control'] });
    await page.getByText('mail').click({ noWaitAfter: true });
    await page.getByText('form').click({ noWaitAfter: true });
    for (const path of ['/script', '/blank', '/plain'])
      await theatre.noted(`windowRequested ${origin}${path}`, index + 1);
    await theatre.noted('windowRequested mailto:ann@acme.test', index + 1);
  }
  // This last load marks the end of the record: a request that slipped out of the attempts above
  // would make the list longer than the two entries expected.
  await theatre.run(({ window }, address) => window.contents.load(address), `${origin}/last`);
  await expect.poll(() => page.context().pages().length).toBe(1);
  expect(requests).toEqual(['/page', '/last user=ann']);
});

test('a hidden page shares the cookies, which the shell can list and remove', async ({ theatre }) => {
  const { origin, requests } = await serveProvider(theatre);
  await theatre.start();
  // The step is sent to the shell as text and can't see the test's variables, so the server's
  // origin is passed in as `provider`.
  const seen = await theatre.run(async ({ platform: { windows, session }, window }, provider) => {
    await window.contents.load(`${provider}/login`);
    const hidden = windows.create({ width: 1, height: 1, offscreen: true });
    const steps: string[] = [];
    hidden.contents.on('willRedirect', ({ address }) => steps.push(`redirect ${address}`));
    hidden.contents.on('navigated', ({ address, status }) => steps.push(`${status} ${address}`));
    // The hidden window has never been to `/login`. A cookie on its requests can only come from
    // the storage shared with the visible window.
    await hidden.contents.load(`${provider}/hop`);
    hidden.destroy();
    const before = await session.cookies({ domain: '127.0.0.1' });
    await session.removeCookie(provider, 'user');
    await session.clearCache();
    return { steps, before, after: await session.cookies({ address: provider }) };
  }, origin);

  expect(requests).toEqual(['/login', '/hop user=ann', '/callback user=ann']);
  expect(seen).toEqual({
    steps: [`redirect ${origin}/callback`, `200 ${origin}/callback`],
    before: [{ name: 'user', domain: '127.0.0.1', path: '/', secure: false }],
    after: [],
  });
});

test('clearing the authentication cache forgets HTTP credentials and keeps the cookies', async ({ theatre }) => {
  const credentials: (string | undefined)[] = [];
  const origin = await theatre.serve(({ url, headers }, response) => {
    // Only `/check` is recorded, once before and once after the clearing, so the list has exactly
    // two entries.
    if (url === '/check') credentials.push(headers.authorization);
    const status = url === '/login' && !headers.authorization ? 401 : 200;
    response.writeHead(status, { 'www-authenticate': 'Basic', 'content-type': 'text/html', 'set-cookie': 'a=b' }).end();
  });
  await theatre.start();
  const cookies = await theatre.run(async ({ platform: { session }, window: { contents } }, server) => {
    await contents.load(`${server.replace('//', '//ann:secret@')}/login`);
    await contents.load(`${server}/check`);
    await session.clearAuthCache();
    const kept = await session.cookies({ address: server });
    await contents.load(`${server}/check`);
    return kept;
  }, origin);
  // The second request carries no credentials, while the cookie set by the server is still listed.
  expect(credentials).toEqual([`Basic ${btoa('ann:secret')}`, undefined]);
  expect(cookies).toHaveLength(1);
});

test('the page stays when an address is unreachable or is a file on another origin', async ({ theatre }) => {
  const { origin } = await serveProvider(theatre);
  await theatre.start();
  await theatre.run(({ platform, note }, path) => {
    platform.session.on('download', (item) => {
      item.setSavePath(path);
      item.on('done', (outcome) => note(`${new URL(item.address).pathname} ${outcome}`));
    });
  }, `${theatre.home}/saved`);
  const page = await theatre.page();
  await page.getByLabel('Text').fill('half a sentence');

  await page.evaluate(() => location.assign('http://127.0.0.1:1/'));
  await theatre.noted('loadFailed http://127.0.0.1:1/ -2');
  // A download link to another origin either saves the file or fails: `/file` answers 200 and
  // completes, `/broken` answers 500 and is interrupted. Neither may replace the page.
  for (const [path, outcome] of [
    ['/file', 'completed'],
    ['/broken', 'interrupted'],
  ]) {
    await page.evaluate(
      (href) => Object.assign(document.createElement('a'), { href, download: '' }).click(),
      origin + path,
    );
    await theatre.noted(`${path} ${outcome}`);
  }
  expect(await page.getByLabel('Text').inputValue()).toBe('half a sentence');
});
