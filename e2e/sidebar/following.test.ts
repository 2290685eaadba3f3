/*
 * Drives the Following tab of the sidebar: its categories, the rows in them, their order, their
 * badges and the drawing of a long list. A test brings up the page for a user, acts through menus,
 * keys or dragging, and polls the sidebar until it shows the result. Several also compare the
 * requests that reached the service, or start the page again to see that a change was kept. The
 * fake service provides failures, messages and changes from a second device.
 */
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { expect } from 'vitest';
import { countDrawnAgain } from '../bench/mainThread';
import { row, start } from '../chat/steps';
import { test } from '../support/journey';
import { button, chooseInSwitcher, field, heading, press, shows } from '../support/steps';
import {
  badgeOf,
  bodiesOf,
  changes,
  choose,
  dragOnto,
  followedRow,
  namesIn,
  newcomer,
  section,
  sectionHead,
  sectionNames,
  sidebar,
  startFollowing,
  tab,
} from './steps';

test('a conversation is followed into a new category, also at the second try', async ({ newProfile, service }) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  await expect.poll(() => badgeOf(tab(ann, 'Following'))).toBe(30);
  await choose(row(ann, '全员'), 'Add to Follow', 'New section');
  const name = field(ann, 'Category name');
  // The blanks around the name don't count: it still clashes with the existing Product.
  await name.fill(' Product ');
  await shows(ann, 'A category with this name already exists.');
  expect(await button(ann, 'OK').isDisabled()).toBe(true);

  // Fails once only, so the same dialog can succeed when OK is pressed again.
  await service.fault({ method: 'POST', path: `spaces/${SAMPLE_SPACES.acme}/categories`, status: 500, times: 1 });
  await name.fill('Work');
  await name.press('Enter');
  await shows(ann, 'Failed to create. Please try again.');
  await press(ann, 'OK');
  await ann.getByRole('dialog').waitFor({ state: 'detached' });
  // The pattern leaves out the requests to spaces/…/categories, so what remains is the following
  // itself and then the move into the new category.
  expect(await changes(service, /^follow|\/category$/)).toEqual([
    'POST follow/channel/refollow',
    'PUT groups/everyone/category',
  ]);

  // No category is chosen this time, and the row is expected under Product.
  await choose(row(ann, 'Press kit'), 'Add to Follow');
  await tab(ann, 'Following').click();
  await expect.poll(() => namesIn(section(ann, 'Work'))).toEqual(['全员']);
  await expect.poll(() => namesIn(section(ann, 'Product'))).toContain('Press kit');
  await choose(followedRow(ann, 'Bo Berg'), 'Move to category', 'Work');
  await expect.poll(() => namesIn(section(ann, 'Work'))).toContain('Bo Berg');
});

test('categories are folded, dragged, renamed and deleted, and a failure says so', async ({ newProfile, service }) => {
  const ann = await startFollowing(await newProfile(newcomer()));
  await sectionHead(ann, 'Product').click();
  // Starts again to show that the folding outlasts the page.
  await startFollowing(ann);
  // The text runs together from the name, the number of rows and the unread badge: Product, (3)
  // and 30.
  await expect.poll(() => sectionHead(ann, 'Product').textContent()).toBe('Product (3)30');
  expect(await followedRow(ann, 'Design').count()).toBe(0);

  await dragOnto(sectionHead(ann, 'People'), sectionHead(ann, 'Product'));
  await expect.poll(() => sectionNames(ann)).toEqual(['People', 'Product', 'Later']);
  await expect
    .poll(() => bodiesOf(service, `spaces/${SAMPLE_SPACES.acme}/categories/sort`))
    .toEqual([{ category_ids: ['people', 'product', 'later', expect.any(String)] }]);

  // This fault has no limit of times. The alert it causes is still there further down, where the
  // refused rename brings the count to 2.
  await service.fault({ method: 'DELETE', path: 'follow/dm', status: 500 });
  await choose(followedRow(ann, 'Bo Berg'), 'Unfollow');
  await ann.getByRole('alert').waitFor();
  expect(await namesIn(section(ann, 'People'))).toEqual(['Bo Berg']);

  await choose(sectionHead(ann, 'Later'), 'Rename');
  await ann.keyboard.type('People');
  // Listens for the response while pressing the key, so that a quick answer isn't missed.
  await Promise.all([ann.waitForResponse('**/categories/later'), ann.keyboard.press('Enter')]);
  await expect.poll(() => ann.getByRole('alert').count()).toBe(2);
  await field(ann, 'Category name').fill('Soon');
  await ann.keyboard.press('Enter');
  await sectionHead(ann, 'Soon').and(ann.locator(':focus')).waitFor();

  await choose(sectionHead(ann, 'Product'), 'Delete category');
  await press(ann, 'Delete');
  await expect.poll(() => sectionNames(ann)).toEqual(['People', 'Soon']);
  // The unread messages leave Following with the deleted category but stay in Recent, where Design
  // is found next.
  await expect.poll(() => Promise.all([tab(ann, 'Following'), tab(ann, 'Recent')].map(badgeOf))).toEqual([0, 30]);
  await tab(ann, 'Recent').click();
  await row(ann, 'Design').waitFor();
});

test('a refused name of a category stays in its field, and in nobody’s way to a chat', async ({ newProfile }) => {
  const ann = await startFollowing(await newProfile(newcomer()));
  await choose(sectionHead(ann, 'Later'), 'Rename');
  await ann.keyboard.type('People');
  await Promise.all([ann.waitForResponse('**/categories/later'), ann.keyboard.press('Enter')]);
  // The first click leaves the field, which tries again.
  await Promise.all([ann.waitForResponse('**/categories/later'), followedRow(ann, 'Bo Berg').click()]);
  await ann.getByRole('alert').waitFor();
  await followedRow(ann, 'Design').click();
  await heading(ann, 'Design').waitFor();
  expect(await field(ann, 'Category name').inputValue()).toBe('People');
  // With runBeforeUnload the page may object to being closed. It does so here because the refused
  // name is still unsaved in its field.
  const [question] = await Promise.all([ann.waitForEvent('dialog'), ann.close({ runBeforeUnload: true })]);
  expect(question.type()).toBe('beforeunload');
  await question.accept();
});

test('a group is dragged with its threads, also after a change on another device', async ({ newProfile, service }) => {
  const ann = await startFollowing(await newProfile(newcomer()));
  const phone = { ...(await service.signIn('ann')), spaceId: SAMPLE_SPACES.acme };
  const product = () => namesIn(section(ann, 'Product'));
  await followedRow(ann, 'Release notes').waitFor();
  // Comes from ann's second session while the page is open, so the page sorts a list that has
  // changed elsewhere.
  await service.call(phone, 'POST', 'follow/dm', { peer_uid: 'chen', category_id: 'later' });

  await dragOnto(followedRow(ann, 'Launch'), followedRow(ann, 'Design'));
  // The index becomes the sort value: launch 0, its thread 1, design 2. The thread is listed right
  // behind its group although only the group was dragged.
  const items = ['launch', 'launch____release-notes', 'design'].map((target_id, sort) => ({ target_id, sort }));
  // The one drag is expected to send the same order twice. toMatchObject lets the bodies differ in
  // their other fields.
  await expect.poll(() => bodiesOf(service, 'follow/sort')).toMatchObject([{ items }, { items }]);
  await startFollowing(ann);
  await expect.poll(product).toEqual(['Launch', 'Release notes', 'Design']);

  await button(ann, 'Reorder Design').press('Space');
  await ann.getByText('Picked up Design.').waitFor({ state: 'attached' });
  await expect
    .poll(async () => {
      // Pressed anew at each attempt, until the place of Launch is announced.
      await ann.keyboard.press('ArrowUp');
      return ann.getByText('At the place of Launch.').count();
    })
    .toBe(1);
  await ann.keyboard.press('Space');
  await expect.poll(product).toEqual(['Design', 'Launch', 'Release notes']);
});

test('a group speaks for its folded threads, but not for a muted one', async ({ newProfile, service }) => {
  const ann = await startFollowing(await newProfile(newcomer()));
  const notes = { from: 'bo', channel_id: 'launch____release-notes', channel_type: 5 };
  // Gives the badge of the group's row, then that of the tab. Unfolded, the thread has its own
  // badge, so one message makes it 0 and 31; folded, the group takes it over, 1 and 31; muted, it
  // counts nowhere, 0 and 30.
  const counts = () => Promise.all([followedRow(ann, 'Launch'), tab(ann, 'Following')].map(badgeOf));
  await service.message({ ...notes, payload: { type: 1, content: 'Draft is up' } });
  await expect.poll(counts).toEqual([0, 31]);
  await press(ann, 'Expand or collapse threads');
  await startFollowing(ann);
  await expect.poll(counts).toEqual([1, 31]);

  // Unfolds the threads, as the row to be muted is only reachable then. The same button folds them
  // again below.
  await press(ann, 'Expand or collapse threads');
  await choose(followedRow(ann, 'Release notes'), 'Mute');
  await press(ann, 'Expand or collapse threads');
  await expect.poll(counts).toEqual([0, 30]);
});

test('a long list draws a message’s own row again and the rest where the user gets to, and is found where it was left', async ({
  newProfile,
  service,
}) => {
  const phone = { ...(await service.signIn('ann')), spaceId: SAMPLE_SPACES.acme };
  const { uids } = await service.populate({ space_id: SAMPLE_SPACES.acme, people: 120, chat_with: 'ann' });
  for (const peer_uid of uids) await service.call(phone, 'POST', 'follow/dm', { peer_uid, category_id: 'people' });
  const ann = await startFollowing(await newProfile(newcomer()));
  await followedRow(ann, 'Person 1').waitFor();
  const drawnAgain = (message: { from: string; channel_id: string; channel_type: number }, name: string) =>
    countDrawnAgain(sidebar(ann), '.vz-followed [data-object-id]', async () => {
      // Read anew at each call, because the polls below may send several messages before exactly
      // one row is drawn again. Waiting for one more than this makes sure that the message has
      // arrived before the counting ends.
      const unread = await badgeOf(followedRow(ann, name));
      await service.message({ ...message, payload: { type: 1, content: 'News', space_id: SAMPLE_SPACES.acme } });
      await expect.poll(() => badgeOf(followedRow(ann, name))).toBe(unread + 1);
    });
  // The first ones may meet names and pictures that are still arriving.
  const toAnn = { from: 'person-1', channel_id: 'ann', channel_type: 1 };
  await expect.poll(() => drawnAgain(toAnn, 'Person 1')).toBe(1);
  const toThread = { from: 'bo', channel_id: 'launch____release-notes', channel_type: 5 };
  await expect.poll(() => drawnAgain(toThread, 'Release notes')).toBe(1);

  // Followed but not in the document: only the rows near the visible part are drawn.
  expect(await followedRow(ann, 'Person 110').count()).toBe(0);
  // Up from the first head goes round to the last one, Later. One more step up reaches Person 120,
  // at the end of the category before it, and the rows nearby get drawn.
  await sectionHead(ann, 'Product').press('ArrowUp');
  await sectionHead(ann, 'Later').and(ann.locator(':focus')).waitFor();
  await ann.keyboard.press('ArrowUp');
  await followedRow(ann, 'Person 120').and(ann.locator(':focus')).waitFor();
  await followedRow(ann, 'Person 110').waitFor();

  const offset = () => ann.locator('.vz-followed__sections').evaluate(({ scrollTop }) => scrollTop);
  const left = await offset();
  expect(left).toBeGreaterThan(0);
  await tab(ann, 'Recent').click();
  await tab(ann, 'Following').click();
  // Changing tabs keeps the place in the list, while going to another space and back, below,
  // starts at the top.
  expect(await offset()).toBe(left);
  for (const space of ['Blue Lab', 'Acme']) await chooseInSwitcher(ann, space);
  await section(ann, 'Product').waitFor();
  expect(await offset()).toBe(0);
});
