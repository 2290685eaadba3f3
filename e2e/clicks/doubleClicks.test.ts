/*
 * Runs journeys in which two quick clicks fall on one spot and the first may change what lies
 * there. Each test brings a profile made with unhurried to some state, calls clickTwice, and then
 * checks the page or the list of requests that the service has received. Where the first click has
 * to take effect before the second falls, clickTwice gets a callback that waits for it in between.
 * The zoom at the end is the counterpart, as both clicks have to count there.
 */
import { expect } from 'vitest';
import { question, setting, startInSettings, toggle } from '../channelSettings/steps';
import { conversations, log, open, row, start, field as writing } from '../chat/steps';
import { attach, PDF, PNG } from '../composer/steps';
import { openContacts, rowsIn } from '../contacts/directorySteps';
import { keywordField, openSearch, segment } from '../globalSearch/steps';
import { openContactList } from '../mainWindow/steps';
import { openMine } from '../market/steps';
import { button as inProfile, LAB_MODE, openPersonas } from '../me/steps';
import { openShowcase, scrollBackTo } from '../messages/showcaseSteps';
import { control, openFile, openReference, preview, reads } from '../preview/steps';
import { changes } from '../sidebar/steps';
import { test } from '../support/journey';
import { button, field, press } from '../support/steps';
import { clickTwice, unhurried } from './steps';

test('a hit of the search opens its own chat, not the one that lies beneath', async ({ newProfile }) => {
  const page = await openSearch(await newProfile(unhurried('ann')));
  await keywordField(page).fill('berg');
  await clickTwice(segment(page, 'Contacts').getByText('Bo Berg'));
  await page.getByRole('region', { name: 'Bo Berg', exact: true }).waitFor();
  // Collects the names of all rows marked as current, so the exact list below fails both when
  // another chat was opened and when two rows are marked.
  const current = conversations(page).locator('[aria-current] .vz-row-name');
  expect(await current.allTextContents()).toEqual(['Bo Berg']);
});

test('who double-clicks a chat can write at once', async ({ newProfile }) => {
  const page = await start(await newProfile(unhurried('ann')));
  await clickTwice(row(page, 'Bo Berg'));
  // No locator is named, so the keys go to whatever has the focus. The text turns up in the
  // composer only if the double click has left the focus there.
  await page.keyboard.type('hello');
  expect(await writing(page).innerText()).toBe('hello');
});

test('the answer to a question reaches nothing beneath it', async ({ newProfile, service }) => {
  const page = await start(await newProfile(unhurried('mia')));
  await open(page, 'Crew');
  await log(page).getByRole('button', { name: 'Olive Hart' }).last().click();
  await press(page, 'Add to blacklist');
  const block = page
    .getByRole('dialog', { name: 'Add to blacklist' })
    .getByRole('button', { name: 'Add to blacklist' });
  // The second click must come once the dialog is gone. Otherwise it would meet the same button
  // again and tell nothing about what lies beneath.
  await clickTwice(block, () => block.waitFor({ state: 'detached' }));
  await button(page, 'Remove from blacklist').waitFor();
  // The list is exact, so a second click that reached the button for removal and sent its request
  // would show up here as a further entry.
  expect(await changes(service, /blacklist/)).toEqual(['POST user/blacklist/olive']);

  // The size of the window is part of the case, since it decides what lies under the button of the
  // question.
  const small = await startInSettings(await newProfile({ ...unhurried('mia'), viewport: { width: 960, height: 600 } }));
  await setting(small, 'Clear chat history').click();
  const clear = question(small).getByRole('button', { name: 'Clear chat history' });
  await clickTwice(clear, () => clear.waitFor({ state: 'detached' }));
  await toggle(small, 'Mute notifications', false).waitFor();
  expect(await changes(service, /crew.setting/)).toEqual([]);
});

test('an item of a chat’s menu doesn’t open the chat beneath', async ({ newProfile, service }) => {
  const page = await start(await newProfile(unhurried('ann')));
  await row(page, 'Design').click({ button: 'right' });
  await clickTwice(page.getByRole('menuitem', { name: 'Mute' }));
  // The request goes out some time after the click, hence the poll. Once it has arrived, the count
  // below can be taken at once.
  await expect.poll(() => changes(service, /setting/)).toEqual(['PUT groups/design/setting']);
  expect(await conversations(page).locator('[aria-current]').count()).toBe(0);
});

test('one of two friend requests is accepted, though the other moves up', async ({ newProfile, service }) => {
  // A second request is needed, so that one is left to move up when the first is accepted.
  await service.friend('omar', 'mia', 'ask', 'Ahoy');
  const page = await openContacts(await newProfile(unhurried('mia')));
  const requests = await openContactList(page, 'New friends');
  const rows = requests.getByRole('listitem');
  await rows.nth(1).waitFor();
  // Once the second row is gone, the request that was left has moved up to the first place, and
  // its own button may lie where the second click falls.
  await clickTwice(rows.first().getByRole('button', { name: 'Confirm' }), () =>
    rows.nth(1).waitFor({ state: 'detached' }),
  );
  // The row that is left still offers its button, which shows that this request is unanswered.
  expect(await rowsIn(requests)).toEqual(['Nora New Hello Confirm']);
  expect(await changes(service, /friend.sure/)).toHaveLength(1);
});

test('a form goes one step further, and a question that stands on its own button is asked', async ({
  newProfile,
  service,
}) => {
  const page = await openMine(await newProfile(unhurried('ann', LAB_MODE)), 'mcp');
  await press(page, 'Publish MCP');
  await page.getByTestId('mcp-publish-method-manual').click();
  await field(page, 'Name').fill('Notes Demo');
  // The next step may have a button of the same name in the same place. If both clicks counted,
  // the form would be past the step expected below.
  await clickTwice(button(page, 'Next'));
  expect(await page.locator('[aria-current=step]').innerText()).toMatch(/Connection/);

  await openPersonas(page);
  await inProfile(page, '+ New persona').click();
  await inProfile(page, 'Helper helper').click();
  await inProfile(page, 'Create persona').click();
  // The first click turns this button into the question. The second must not answer it, so the
  // list below holds the creation and no removal.
  await clickTwice(inProfile(page, 'Delete persona'));
  await inProfile(page, 'Click again to confirm deletion').waitFor();
  expect(await changes(service, /obo.grants/)).toEqual(['POST obo/grants']);
});

test('a file that moves up stays attached', async ({ newProfile }) => {
  const page = await start(await newProfile(unhurried('ann')));
  await open(page, 'Design');
  await attach(page, PNG, PDF);
  const removals = page.getByRole('button', { name: /^Remove/ });
  // Two files are attached. After the first click the other one moves up with its own button for
  // removal, and one must remain.
  await clickTwice(removals.first());
  expect(await removals.count()).toBe(1);
});

test('a file is downloaded once', async ({ newProfile }) => {
  const page = await openShowcase(await newProfile(unhurried('sam')));
  const downloads: string[] = [];
  // Listens before the clicks, as a download that began earlier would be missed.
  page.on('download', (download) => downloads.push(download.suggestedFilename()));
  const file = await scrollBackTo(page, log(page).getByRole('article').filter({ hasText: 'wall-texts.md' }));
  await clickTwice(file.getByLabel('Download'));
  // Behind all that the clicks have begun.
  await page.evaluate(() =>
    Object.assign(document.createElement('a'), { href: '/v1/health', download: 'last' }).click(),
  );
  // The marker comes last on purpose. Without it a list with one name would match at once, before
  // a second download had time to appear; with it, a repeated name would stand between the two.
  await expect.poll(() => downloads).toEqual(['wall-texts.md', 'last.json']);
});

test('quick clicks on a zoom count', async ({ newProfile }) => {
  const page = await openReference(await newProfile(unhurried('ann')));
  await openFile(page, 'handbook.pdf');
  await reads(page, 'of 12');
  // Reads the leading digits of the label, so that a text like 125% gives 125.
  const scale = async () => Number.parseInt(await preview(page).locator('output').innerText(), 10);
  const steps = [await scale()];
  for (const _ of [1, 2]) {
    await control(page, 'Zoom in').press('Enter');
    steps.push(await scale());
  }
  // Two steps in by keyboard need two steps out. If the second click were held back, the scale
  // would stay at steps[1] instead of returning to steps[0].
  await clickTwice(control(page, 'Zoom out'));
  expect(await scale()).toBe(steps[0]);
});
