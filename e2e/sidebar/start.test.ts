/*
 * Checks the chat list from its first load to the opening and closing of chats. Each test starts a
 * fresh profile, brings the page to a known list, and then disturbs it with failing or held
 * requests, a stream of messages, a change of space or a step through the history. Requests that
 * are held or made to fail must be set up before the step that sends them. The last tests guard
 * what a user has typed or attached but not sent.
 */
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import type { Request } from 'playwright-core';
import { expect } from 'vitest';
import {
  connected,
  conversations,
  field,
  holdRequests,
  log,
  open,
  row,
  start,
  unreadOf,
  writeToAnn,
} from '../chat/steps';
import { chatWith, openContactList } from '../mainWindow/steps';
import { test } from '../support/journey';
import { chooseInSwitcher, heading, menu, press, shows } from '../support/steps';
import {
  activeTab,
  badgeOf,
  changes,
  choose,
  followedRow,
  namesIn,
  newcomer,
  section,
  sectionHead,
  sidebar,
  startFollowing,
  tab,
} from './steps';

/**
 * Comes from bo, so that each message raises the unread count that ann sees in the group.
 */
const inDesign = (content: string) => ({
  from: 'bo',
  channel_id: 'design',
  channel_type: 2,
  payload: { type: 1, content },
});

test('the first list is what the user follows, and the chosen tab stays', async ({ newProfile }) => {
  const ann = await startFollowing(await newProfile(newcomer()));
  // The text of a tab includes its badge, so only the beginning is matched.
  expect(await activeTab(ann).textContent()).toMatch(/^Following/);
  await expect.poll(() => badgeOf(tab(ann, 'Following'))).toBe(30);
  await expect.poll(() => namesIn(section(ann, 'Product'))).toEqual(['Design', 'Launch', 'Release notes']);
  expect(await sectionHead(ann, 'Later').textContent()).toBe('Later (empty)');

  await tab(ann, 'Recent').click();
  await start(ann);
  expect(await activeTab(ann).textContent()).toMatch(/^Recent/);

  const bo = await newProfile(newcomer('bo'));
  await bo.goto('/');
  await shows(bo, 'Organize your group chats');
});

test('either list that fails to load can be asked for again', async ({ newProfile }) => {
  const ann = await newProfile(newcomer());
  const [followed, recent] = ['**/sidebar/sync*', '**/conversation/sync*'];
  // Both lists fail at first. They are repaired one at a time, so that the first Retry gets past
  // the failure of the whole list and reveals the separate message of the followed one.
  for (const list of [followed, recent]) await ann.route(list, (route) => route.fulfill({ status: 500 }));
  await ann.goto('/');
  await connected(ann);
  await shows(ann, 'Failed to load conversations');
  await ann.unroute(recent);
  await press(ann, 'Retry');
  await shows(ann, 'Couldn’t load. Check your network.');
  await ann.unroute(followed);
  await press(ann, 'Retry');
  await followedRow(ann, 'Design').waitFor();
});

test('an account that never rests gets its list, with exact counts', async ({ newProfile, service }) => {
  const ann = await newProfile({ user: 'ann', storage: { 'zuno:last-space:ann': SAMPLE_SPACES.acme } });
  // An answer takes 800 ms while a message is sent every 100 ms, so about eight messages arrive
  // during a single load. A list that started over at each message would never appear.
  await service.fault({ path: 'conversation/sync', delayMs: 800 });
  const sent: Promise<unknown>[] = [];
  const writing = setInterval(() => sent.push(service.message(inDesign(`Busy ${sent.length}`))), 100);
  try {
    await start(ann);
    await row(ann, 'Design').getByText(/Busy/).waitFor();
  } finally {
    clearInterval(writing);
  }
  // All messages have to be accepted before the last one is written, or "Done" might not be the
  // newest and the count below might be too high for the moment.
  await Promise.all(sent);
  await service.message(inDesign('Done'));
  await row(ann, 'Design').getByText('Done').waitFor();
  // The group starts with 30 unread messages. With 12 sent in the loop and "Done" after them, the
  // badge must say 30 + 12 + 1 = 43.
  await row(ann, 'Design')
    .getByRole('img', { name: `${30 + sent.length + 1} unread` })
    .waitFor();
  // One more is made when the first left before the line was up.
  expect((await service.requests('conversation/sync')).length).toBeLessThanOrEqual(2);
});

test('a service that needs twelve seconds gives its list too', async ({ newProfile, service }) => {
  const ann = await newProfile({ user: 'ann' });
  await service.fault({ path: 'conversation/sync', delayMs: 12_000 });
  await ann.goto('/');
  // Leaves ten seconds beyond the delay of the service.
  await row(ann, 'Design').waitFor({ timeout: 22_000 });
});

test('another space closes the chat, and the late answer for the old one changes nothing', async ({ newProfile }) => {
  const ann = await startFollowing(await newProfile(newcomer()));
  await followedRow(ann, 'Launch').click();
  await log(ann).waitFor();
  await heading(ann, 'Acme').waitFor();

  // The address is the same for every space, so the header has to tell whose list is asked for.
  const isForAcme = (request: Request) =>
    request.url().endsWith('/sidebar/sync') && request.headers()['x-space-id'] === SAMPLE_SPACES.acme;
  const release = await holdRequests(ann, '**/sidebar/sync');
  // Playwright asks the route that was added last first. Requests for Acme fall back to the
  // earlier handler, which holds them, and those of any other space go straight to the service.
  await ann.route('**/sidebar/sync', (route) => (isForAcme(route.request()) ? route.fallback() : route.continue()));
  await menu(ann, 'Contacts').click();
  // Coming back to the chats asks for the list again, and this is the request that stays held. The
  // wait is set up together with the click, so that a quick request isn't missed.
  await Promise.all([ann.waitForRequest(isForAcme), menu(ann, 'Chats').click()]);
  await followedRow(ann, 'Launch').click();
  await log(ann).waitFor();

  await chooseInSwitcher(ann, 'Blue Lab');
  await heading(ann, 'Blue Lab').waitFor();
  await shows(ann, 'No group chats yet');
  // The old answer arrives only now, with Blue Lab already on show. Listening begins before the
  // release, as the request may finish at once.
  await Promise.all([ann.waitForEvent('requestfinished', isForAcme), release()]);
  await tab(ann, 'Recent').click();
  await tab(ann, 'Following').click();
  await shows(ann, 'No group chats yet');
  // The list of Acme would have brought its badge along, so a count of 0 shows that the late
  // answer was dropped.
  expect([await log(ann).count(), await badgeOf(tab(ann, 'Following'))]).toEqual([0, 0]);
});

test('a change of space closes the open chat under any menu', async ({ newProfile }) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  await menu(ann, 'Apps').click();
  await ann.getByRole('button', { name: /^Weather/ }).click();
  await field(ann).waitFor();

  // The chat was opened under Apps, so closing it can't depend on the chat list being on show.
  await chooseInSwitcher(ann, 'Blue Lab');
  await field(ann).waitFor({ state: 'detached' });
});

test('the back button clears away what the last menu showed', async ({ newProfile }) => {
  const ann = await newProfile({ user: 'ann' });
  await ann.goto('/contacts');
  await menu(ann, 'Chats').click();
  await open(ann, 'Launch');
  await ann.goBack();
  await field(ann).waitFor({ state: 'detached' });

  await openContactList(ann, 'New friends');
  await ann.goForward();
  await row(ann, 'Launch').click();
  await field(ann).waitFor();
});

test('a chat opened from outside stands on top, also before the list has come', async ({ newProfile, service }) => {
  const ann = await newProfile(newcomer());
  // Holds the list back, so that the chat is opened while there are no rows to put it among.
  const release = await holdRequests(ann, '**/conversation/sync*');
  await ann.goto('/contacts');
  await chatWith(ann, '李明');
  await expect.poll(() => activeTab(ann).textContent()).toMatch(/^Recent/);
  release();
  await row(ann, 'Design').waitFor();
  await expect.poll(async () => (await namesIn(conversations(ann)))[0]).toBe('李明');
  // The row holds nothing but the name: no last message, no time and no badge.
  expect(await row(ann, '李明').textContent()).toBe('李明');

  await choose(row(ann, '李明'), 'Hide chat');
  await row(ann, '李明').waitFor({ state: 'detached' });
  // Hiding this row must neither change its conversation on the service nor clear its unread count
  // there.
  expect(await changes(service, /^conversations\/liming\/1$|clearUnread/)).toEqual([]);
});

test('an open chat that is asked for again comes to the front as it is, and takes what is typed', async ({
  newProfile,
  service,
}) => {
  // The text that is searched for comes first, so the hit is not the newest message of the chat.
  for (const text of ['needle', 'hay']) await writeToAnn(service, 'bo', text);
  const ann = await start(await newProfile({ user: 'ann' }));
  await open(ann, 'Bo Berg');
  const chat = ann.getByRole('region', { name: 'Bo Berg', exact: true });
  const file = { name: 'plan.txt', mimeType: 'text/plain', buffer: Buffer.from('plan') };
  // The unsent file marks this very instance of the chat. It would be gone if opening the chat
  // again built a new one.
  await chat.locator('input[type=file]').first().setInputFiles(file);
  await chat.getByText('plan').waitFor();

  await press(ann, 'Chat info');
  await ann.getByRole('dialog', { name: 'Chat info' }).getByRole('button', { name: 'Bo Berg' }).click();
  await press(ann, 'Send message');
  // Keys go to whatever has the focus, so typing waits until no dialog is visible. Hidden ones may
  // remain in the document and are filtered out.
  await expect.poll(() => ann.getByRole('dialog').filter({ visible: true }).count()).toBe(0);
  await ann.keyboard.type('Here ');

  await press(ann, 'Search');
  await ann.getByRole('tab', { name: 'Chat', exact: true }).click();
  await ann.getByRole('dialog', { name: 'Search' }).getByRole('searchbox').fill('needle');
  await press(ann, 'Locate in chat');
  await expect.poll(() => ann.getByRole('dialog').filter({ visible: true }).count()).toBe(0);
  await ann.keyboard.type('it is');
  // Both halves of the text are typed without a click into the field. "Here it is" therefore
  // proves that the focus came back twice and that the draft survived, as the attachment did.
  expect([await field(ann).innerText(), await chat.getByText('plan').count()]).toEqual(['Here it is', 1]);
});

test('whatever would discard an attachment asks first', async ({ newProfile }) => {
  const ann = await newProfile({ user: 'ann' });
  await ann.goto('/contacts');
  await menu(ann, 'Chats').click();
  await open(ann, 'Press kit');
  const chat = ann.getByRole('region', { name: 'Press kit', exact: true });
  const file = { name: 'plan.txt', mimeType: 'text/plain', buffer: Buffer.from('plan') };
  await chat.locator('input[type=file]').first().setInputFiles(file);
  await chat.getByText('plan').waitFor();
  const question = ann.getByRole('dialog', { name: 'Unsent attachments' });

  // Its own row replaces nothing.
  await row(ann, 'Press kit').click();
  await row(ann, 'Design').click();
  await question.getByRole('button', { name: 'Cancel' }).click();
  await chat.getByText('plan').waitFor();
  // The start on the contacts page left an entry to go back to, so the history is tried as a
  // second way out of the chat.
  await ann.evaluate(() => history.back());
  await question.getByRole('button', { name: 'Cancel' }).click();
  await chat.getByText('plan').waitFor();
  // A cancelled switch must not count as a visit: the old row stays current and Design keeps its
  // 30 unread messages.
  expect([await row(ann, 'Press kit').getAttribute('aria-current'), await unreadOf(ann, 'Design')]).toEqual([
    'true',
    30,
  ]);

  // The third way out is a button inside the chat itself, and this time the loss is accepted.
  await chat.getByRole('button', { name: 'Launch' }).click();
  await question.getByRole('button', { name: 'Switch anyway' }).click();
  await ann.getByRole('region', { name: 'Launch', exact: true }).waitFor();
  expect(await sidebar(ann).locator('[aria-current]').getByTitle('Launch', { exact: true }).count()).toBe(1);
});
