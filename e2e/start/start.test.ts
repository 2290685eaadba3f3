/*
 * Checks a page start from the first byte to the main window, and the ways in which a session
 * begins, fails and ends. Most tests prepare a profile, then install routes, faults or scripts
 * that run in the page, and only then load it, because these must be in place before the client's
 * own code runs. Held requests fix the order of events that would otherwise race. Recorded page
 * loads and the requests known to the service show what happened behind the visible page.
 */
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { SIGN_IN_SCRIPT_BUDGET_KB, signInScriptKB } from '../bench/pageStart';
import { connected, holdRequests, open, row, start } from '../chat/steps';
import { test } from '../support/journey';
import { loginForm, mainWindow, press, recordPageLoads, signIn, storages } from '../support/steps';

/**
 * Runs in the page ahead of the client. Merely reading one of these names throws, as it does in a
 * browser that denies a site its storage.
 */
function blockStorage(): void {
  for (const name of ['localStorage', 'sessionStorage', 'BroadcastChannel']) {
    Object.defineProperty(window, name, {
      get() {
        throw new DOMException('Access is denied for this document', 'SecurityError');
      },
    });
  }
}

/** Runs in the page: keeps everything that it logs, with every field that can be reached from it. */
function keepConsole(): void {
  const lines: string[] = [];
  Object.assign(window, { consoleLines: lines });
  // Own keys include hidden ones, such as the message and stack of an error, while headers give up
  // their entries only by iteration. The set of seen objects ends cycles. A call with 'a' and { b:
  // 'c' } becomes "a c 2", where the 2 is the length of the argument list.
  function spell(value: unknown, seen: Set<unknown>): string {
    if (typeof value !== 'object' || value === null || seen.has(value)) return String(value);
    seen.add(value);
    const fields = value instanceof Headers ? [...value] : Reflect.ownKeys(value).map((key) => Reflect.get(value, key));
    return fields.map((field) => spell(field, seen)).join(' ');
  }
  for (const level of ['debug', 'log', 'info', 'warn', 'error'] as const) {
    // Each call gets a new set, so an object that is logged twice is spelled out both times.
    console[level] = (...values) => void lines.push(spell(values, new Set()));
  }
}

/** Runs in the page, so that a last request of the page before it is never counted. */
function keepFetches(): void {
  const fetchedPaths: string[] = [];
  const send = window.fetch;
  Object.assign(window, { fetchedPaths });
  window.fetch = (address, options) => {
    // Only the path is kept, so requests that differ merely in their query count as the same.
    fetchedPaths.push(new URL(String(address), location.href).pathname);
    return send(address, options);
  };
}

/** The list is brought up to date once the line is up. */
const OF_THE_LIST = ['/v1/conversation/sync', '/v1/user/pinned', '/v1/message/reminder/sync'];

const storageNotice = (page: Page) => page.getByText('Your browser doesn’t let this site store data');

const consoleText = (page: Page) => page.evaluate(() => Reflect.get(window, 'consoleLines').join('\n'));

test('the first start shows the login page and stores only what belongs to the window', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile({ locale: 'zh-CN' });
  // The session id moves from the address into the session storage, while the language stays in
  // the address.
  await page.goto('/?sid=abc123&lang=en_GB');
  await loginForm(page).waitFor();

  expect(await storageNotice(page).count()).toBe(0);
  expect(page.url()).toBe(`${service.origin}/?lang=en_GB`);
  // The language in the address wins over the Chinese locale of the browser, and en_GB is served
  // by the en-US texts.
  expect([await page.title(), await page.locator('html').getAttribute('lang')]).toEqual(['穗澜', 'en-US']);
  const { local, session } = await storages(page);
  expect(session).toMatchObject({
    'zuno.session.sid': 'abc123',
    deviceId: expect.stringMatching(/^[\da-f-]{36}$/),
    'theme-mode': '0',
  });
  // A language that came with the address is not stored as the user's own choice.
  expect(local).not.toHaveProperty(['zuno:locale']);

  await expect.poll(() => service.requests('common/appconfig')).toHaveLength(1);
  const [{ headers = {} } = {}] = await service.requests('common/appconfig');
  // Before a sign-in there is neither a token nor a space to name, yet the chosen language already
  // leads the list.
  expect([headers['accept-language'], headers.token, headers['x-space-id']]).toEqual([
    'en-US,en;q=0.9,zh-CN;q=0.8,zh;q=0.7',
    undefined,
    undefined,
  ]);
});

test.for(['en-US', 'zh-CN'])(
  'the login page in %s keeps its script budget',
  async (locale, { newProfile, service }) => {
    const page = await newProfile({ locale });
    expect(await signInScriptKB(page, service.origin)).toBeLessThanOrEqual(SIGN_IN_SCRIPT_BUDGET_KB);
  },
);

test('what comes after the sign-in is downloaded when its form is there, and not beside its texts', async ({
  newProfile,
}) => {
  const page = await newProfile();
  // Without its texts the form can't appear, so nothing that waits for the form may be requested
  // yet.
  const release = await holdRequests(page, '**/assets/en-US-*.js');
  const mainWindowScript = page.waitForRequest('**/assets/MainWindow-*.js');
  await page.goto('/');
  const untilIdle = page.evaluate(() => new Promise<IdleDeadline>((resolve) => requestIdleCallback(resolve)));
  // The page becoming idle wins the race only if the main window has not been asked for by then.
  expect(await Promise.race([mainWindowScript, untilIdle.then(() => 'idle')])).toBe('idle');
  release();
  await mainWindowScript;
  await loginForm(page).waitFor();
});

test('a sign-in leads into the first space, which later requests name', async ({ newProfile, service }) => {
  const page = await newProfile();
  await page.goto('/login');
  await signIn(page, 'ann');
  await mainWindow(page).waitFor();

  expect(page.url()).toBe(`${service.origin}/`);
  const { acme } = SAMPLE_SPACES;
  expect((await storages(page)).local).toMatchObject({ currentSpaceId: acme, 'zuno:last-space:ann': acme });
  // The last request counts, since the list may be asked for more than once.
  await expect.poll(async () => (await service.requests('conversation/sync')).at(-1)?.headers['x-space-id']).toBe(acme);
});

test('a start asks for nothing twice, but for the list of chats once more when the line is up', async ({
  newProfile,
}) => {
  const page = await newProfile();
  // What has just been answered counts as fresh, however slow the machine is.
  await page.clock.setFixedTime(Date.now());
  // Runs again at each load, so the reload in the loop starts with an empty record.
  await page.addInitScript(keepFetches);

  await page.goto('/login');
  for (const load of [() => signIn(page, 'ann'), () => page.reload()]) {
    // The configuration is held until the line is up, so its late answer must not set off a second
    // round of requests.
    const answerLate = await holdRequests(page, '**/common/appconfig');
    await load();
    await connected(page);
    answerLate();
    await page.getByText('Bo Berg').first().waitFor();
    const asked = await page.evaluate<string[]>('fetchedPaths');
    // Makes sure that the record has been filled, or the search for repeats would pass on an empty
    // list.
    expect(asked).toEqual(expect.arrayContaining(['/v1/space/my', '/v1/user/notification-pause']));
    // Keeps each path that has occurred before: in /a, /b, /a the third entry is first found at 0,
    // which is less than 2. The list requests are exempt, as they may repeat.
    const again = asked.filter((path, index) => asked.indexOf(path) < index && !OF_THE_LIST.includes(path));
    expect(again).toEqual([]);
  }
});

test('the data of the list comes beside its code, and all that can wait after it', async ({ newProfile, service }) => {
  const page = await newProfile({ user: 'ann', storage: { 'zuno:last-space:ann': SAMPLE_SPACES.acme } });
  // With the code of the main window held back, requests for its data can only come from what
  // loads before it.
  const release = await holdRequests(page, '**/assets/MainWindow*.js');
  await page.goto('/');
  const asked = async () => (await service.requests()).map(({ path }) => path);
  await expect.poll(asked).toEqual(expect.arrayContaining(['conversation/sync', 'sidebar/sync']));
  release();
  await row(page, 'Design').waitFor();
  const members = `space/${SAMPLE_SPACES.acme}/members`;
  await expect.poll(asked).toContain(members);
  const paths = await asked();
  // The members can wait, so they must not compete with the list for the first requests.
  expect(paths.indexOf('conversation/sync')).toBeLessThan(paths.indexOf(members));
});

test('what a session needs, down to its first chat, comes in a few files', async ({ newProfile }) => {
  const page = await start(await newProfile({ user: 'ann' }));
  // Names the scripts that the browser has loaded; other resources don't match the pattern and
  // drop out.
  const scripts = () =>
    page.evaluate(() =>
      performance.getEntriesByType('resource').flatMap(({ name }) => /\/assets\/(.*)\.js$/.exec(name)?.[1] ?? []),
    );
  // The code of the chat must have arrived before the files are counted, or the total would be too
  // low.
  await expect.poll(scripts).toContainEqual(expect.stringMatching(/^conversationCode/));
  expect((await scripts()).length).toBeLessThanOrEqual(25);
});

test('a list whose code comes after the line shows what was asked for ahead, and then what it lacks', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile({ user: 'ann', storage: { 'zuno:last-space:ann': SAMPLE_SPACES.acme } });
  const releaseCode = await holdRequests(page, '**/assets/MainWindow*.js');
  // A first frame from the service shows that the line is up. The wait is set up before the page
  // is opened, so that the frame can't be missed.
  const isUp = page.waitForEvent('websocket').then((line) => line.waitForEvent('framereceived'));
  await Promise.all([page.waitForResponse(/conversation\/sync/), isUp, page.goto('/')]);
  // Sent after the early answer and before the list's code, so the early answer lacks this message
  // and no list is there to receive it.
  await service.message({ from: 'bo', channel_id: 'design', channel_type: 2, payload: { type: 1, content: 'Since' } });
  // Holds the second request for the list. The row of Launch below can therefore only come from
  // the answer that was fetched ahead.
  const releaseList = await holdRequests(page, '**/conversation/sync*');
  releaseCode();
  await row(page, 'Launch').waitFor();
  releaseList();
  await row(page, 'Design').getByText('Since').waitFor();
  expect(await service.requests('conversation/sync')).toHaveLength(2);
});

test('a dark window is dark before any script has arrived', async ({ newProfile }) => {
  const page = await newProfile();
  await page.addInitScript(() => sessionStorage.setItem('theme-mode', '1'));
  // With every script cut off, the colour has to come from the page itself and its styles.
  await page.route('**/assets/*.js', (route) => route.abort());
  await page.goto('/');
  expect(await page.evaluate(() => getComputedStyle(document.body).backgroundColor)).toBe('rgb(27, 27, 34)');
});

test('the main window downloads beside the texts, and can be fetched again after a failure', async ({ newProfile }) => {
  const page = await newProfile({ user: 'ann' });
  const mainWindowScript = '**/assets/MainWindow-*.js';
  const askedFor = page.waitForRequest(mainWindowScript);
  // The texts are let through only once the main window has been requested. If its download waited
  // for the texts, neither would ever arrive and the test would time out.
  await page.route('**/assets/en-US-*.js', (route) => askedFor.then(() => route.continue()));
  await page.route(mainWindowScript, (route) => route.abort());
  await page.goto('/');
  await page.getByRole('alert').waitFor();
  await page.unroute(mainWindowScript);
  await press(page, 'Retry');
  await mainWindow(page).waitFor();
});

for (const ending of ['expires', 'is kicked']) {
  test(`a session that ${ending} leads to the login page once and leaves nothing behind`, async ({
    newProfile,
    service,
  }) => {
    const page = await newProfile({
      user: 'ann',
      storage: { 'zuno:locale': 'en-US', currentSpaceId: SAMPLE_SPACES.acme },
    });
    // Recording starts before the session ends in either way, so that a second trip to the login
    // page would be noticed.
    const loads = recordPageLoads(page);
    if (ending === 'expires') {
      const body = { error: { code: 'err.shared.auth.token_expired', http_status: 401 } };
      // A start sends several of these at once.
      for (const path of ['user', 'friend', 'space']) await service.fault({ path, status: 401, body });
      // Waits only for the first response, because the expired session soon replaces this page
      // with another.
      await page.goto('/', { waitUntil: 'commit' });
    } else {
      await start(page);
      await service.im('kick', 'ann');
    }
    await loginForm(page).waitFor();
    await page.getByText('Session expired. Please log in again.').waitFor();

    expect(loads.filter((path) => path === '/login')).toHaveLength(1);
    const { local, session } = await storages(page);
    // Token, user and space are cleared from both storages, but the chosen language outlives the
    // session.
    expect(Object.keys({ ...local, ...session }).filter((key) => /^(token|uid|currentSpaceId)/.test(key))).toEqual([]);
    expect(local['zuno:locale']).toBe('en-US');
  });
}

test('who types while their session ends writes nothing into the sign-in form', async ({ newProfile, service }) => {
  const page = await start(await newProfile({ user: 'ann' }));
  await open(page, 'Design');
  await page.keyboard.type('Dear');
  await service.im('kick', 'ann');
  const account = page.locator('input[autocomplete=username]');
  const inputMethod = await page.context().newCDPSession(page);
  // Types on without a pause until the form is visible, so that some keys fall on either side of
  // the change.
  while (!(await account.isVisible())) await page.keyboard.type(' all');
  await inputMethod.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', windowsVirtualKeyCode: 229 });
  // An input method composes text in its own way, not as plain key presses, so it is tried
  // separately.
  await inputMethod.send('Input.imeSetComposition', { text: '们', selectionStart: 1, selectionEnd: 1 });
  await page.keyboard.type(' of you');
  expect(await account.inputValue()).toBe('');
  // After a deliberate click the field must take keys again, so the protection doesn't lock the
  // user out.
  await account.click();
  await page.keyboard.type('ann');
  expect(await account.inputValue()).toBe('ann');
});

test('a busy, failing or silent service is reported and ends no session', async ({ newProfile, service }) => {
  const page = await newProfile({ user: 'nora' });
  // The page gets a clock that the test can move, which saves waiting for real time-outs.
  await page.clock.install();
  await page.goto('/');
  await press(page, 'Join with invite code');
  await page.getByRole('textbox').fill('acme-open');
  await press(page, 'Verify invite code');

  // The fault applies once, so each attempt below meets only the trouble that was prepared for it.
  await service.fault({ path: 'space/join', status: 503, body: { msg: 'the database is gone' }, times: 1 });
  await press(page, 'Confirm join');
  await page.getByText('Failed to join. Please try again.').waitFor();

  // A press that follows at once would be the second half of a double click.
  await page.clock.fastForward(1000);
  await service.fault({ path: 'space/join', status: 429, times: 1 });
  await press(page, 'Confirm join');
  await page.getByText('Too many requests. Please try again later.').waitFor();

  await page.clock.fastForward(1000);
  await service.fault({ path: 'space/join', status: 200, delayMs: 60_000, times: 1 });
  // The request has to leave before the clock is moved, as the time-out runs from then on.
  await Promise.all([page.waitForRequest('**/space/join'), press(page, 'Confirm join')]);
  // The service would answer after 60 seconds, but the page gives up within 20 by its own clock.
  await page.clock.fastForward(20_000);
  await page.getByText('Request timed out. Please check your network and retry.').waitFor();

  // No fault is left, so the same button now succeeds, and the session has survived all three
  // failures.
  await press(page, 'Confirm join');
  await mainWindow(page).waitFor();
});

test('no console line holds the token when every request fails', async ({ newProfile, service }) => {
  const page = await newProfile({ user: 'ann' });
  await page.addInitScript(keepConsole);
  await page.goto('/');
  await mainWindow(page).waitFor();
  // The token is read while requests still succeed, to be searched for in the console later.
  const token = Object.entries((await storages(page)).local).find(([key]) => key.startsWith('token'))?.[1] ?? '';

  await service.fault({ path: '', status: 500 });
  await page.reload();
  await mainWindow(page).waitFor();
  // Waits for failures that are known to be logged, so that the last check looks at a console that
  // has seen them.
  for (const line of ['space/my check failed', 'requestConfig failed', 'Failed to clear friend apply count']) {
    await expect.poll(() => consoleText(page)).toContain(line);
  }
  expect(await consoleText(page)).not.toContain(token);
});

test('with blocked storage the page starts, signs in and logs out', async ({ newProfile }) => {
  const page = await newProfile();
  await page.addInitScript(blockStorage);
  await page.goto('/');
  // Starts after the first load. The single entry expected below belongs to the logout, so the
  // sign-in must not have loaded a page.
  const loads = recordPageLoads(page);
  await storageNotice(page).waitFor();
  // She has no space, so the page stays after the sign-in and holds her session in memory.
  await signIn(page, 'nora');
  await press(page, 'Log out');
  await loginForm(page).waitFor();
  expect(loads).toEqual(['/login']);
});

test('a sign-in on a standalone address loads that address again, fragment and all', async ({ newProfile }) => {
  const page = await newProfile();
  await page.goto('/s/T-9?sp=s2#notes');
  const loads = recordPageLoads(page);
  await signIn(page, 'ann');
  // The record shows path and query without the fragment, and exactly one load.
  await expect.poll(() => loads).toEqual(['/s/T-9?sp=s2']);
  // The form goes away only if the session is in force after that load.
  await loginForm(page).waitFor({ state: 'detached' });
});

test('a browser that is too old gets one line, and the client does not start', async ({ newProfile }) => {
  const page = await newProfile();
  // Removes a function that older browsers lack, before the page can look for it.
  await page.addInitScript(() => Reflect.deleteProperty(URL, 'parse'));
  await page.goto('/');
  expect(await page.locator('body').innerText()).toMatch(/^[^\n]*This browser is too old[^\n]*$/);
  // A client that starts stores its theme for the window, so a missing entry shows that it never
  // ran.
  expect(await page.evaluate(() => sessionStorage.getItem('theme-mode'))).toBeNull();
});
