/*
 * Checks experts and squads in the market: looking into them, installing them in Skein and
 * publishing one's own. The first two journeys start from the loaded list of experts, the last
 * from the table of publications. Dialogs are found by their titles, and the requests that reached
 * the service show what was counted or stored.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { test } from '../support/journey';
import { button, chooseInSwitcher, press, shows } from '../support/steps';
import { card, cards, MARKET, marketEntry, marketPage, openMarkets } from './steps';

async function openExperts(page: Page): Promise<Page> {
  await openMarkets(page);
  await marketEntry(page, 'Experts').click();
  await card(page, 'Trip Planner').waitFor();
  return page;
}

const dialog = (page: Page, name: string) => page.getByRole('dialog', { name });

test('a squad shows its members, and their skills file by file', async ({ newProfile, service }) => {
  // Switched off before the page is opened. Then the market must neither offer the installation
  // nor send a single request to convoy.
  await service.appconfig({ pmskein_on: 0 });
  const chen = await openExperts(await newProfile({ user: 'chen' }));
  expect(await service.requests('convoy/')).toEqual([]);
  expect(await button(chen, 'Add to Skein').count()).toBe(0);
  await chen.getByRole('tab', { name: 'Squads' }).click();
  await service.fault({ path: `${MARKET}plugins/detail`, status: 500, times: 1 });
  // The press that opens the dialog ends on its edge, which must not close it.
  await card(chen, 'Launch Crew').getByText('trail').click();
  const squad = dialog(chen, 'Launch Crew');
  // The detail failed once, so the dialog is open but empty of members until the retry.
  await squad.getByRole('button', { name: 'Retry' }).click();
  await squad.getByText('3 experts').waitFor();
  // There are five items for three experts because two descriptions stand before the members. The
  // order is checked too, as is the mark of the leader.
  expect(await squad.getByRole('listitem').allInnerTexts()).toEqual([
    expect.stringContaining('The planner fixes route and date'),
    expect.stringContaining('Gear and texts'),
    expect.stringMatching(/Trip Planner\s+Leader/),
    expect.stringContaining('Copy Editor'),
    expect.stringContaining('Gear Advisor'),
  ]);

  await squad.getByRole('button', { name: 'Trip Planner' }).click();
  // The name of the variable may be seen, its value just as dots.
  await squad.getByText('"MAPS_TOKEN": "••••••"').waitFor();
  await squad.getByRole('button', { name: 'GPX tools' }).click();
  await squad.getByRole('heading', { name: 'GPX tools' }).waitFor();
  expect(await squad.getByRole('tab').allInnerTexts()).toEqual(['SKILL.md', 'big.txt', 'logo.png']);
  // The head of SKILL.md is left out of what is displayed.
  expect(await squad.innerText()).not.toContain('name: gpx-tools');
  // Files that can't be displayed still have their tabs; choosing one gives the reason in place of
  // the content.
  await squad.getByRole('tab', { name: 'logo.png' }).click();
  await shows(chen, 'Binary file — cannot be previewed.');
  await squad.getByRole('tab', { name: 'big.txt' }).click();
  await shows(chen, 'File is too large to preview.');
  await squad.getByRole('button', { name: 'Trail grades' }).click();
  await squad.getByRole('heading', { name: 'Trail grades' }).waitFor();
  // The tabs of the skill opened before must not remain here.
  expect(await squad.getByRole('tab').count()).toBe(0);
  // Going on to a member and to its skills happens within the squad's dialog and adds no views of
  // their own.
  const views = await service.requests(`${MARKET}metrics/track`);
  expect(views.map(({ body }) => body)).toEqual([
    { resource_type: 'plugin', resource_id: 'launch-crew', event_type: 'view' },
  ]);
});

test('an expert is installed once, and another space has its own places', async ({ newProfile }) => {
  const ann = await openExperts(await newProfile({ user: 'ann' }));
  // Returns the dialog without waiting for it; whoever uses the locator does the waiting.
  const install = async (name: string) => {
    await card(ann, name).getByRole('button', { name: 'Add to Skein' }).click();
    return dialog(ann, 'Add to Skein');
  };
  const form = await install('Trip Planner');
  // Locators are resolved anew at each use. That is why these two, taken from the first dialog,
  // also serve for the one opened in the other space at the end.
  const [workspace, runtime] = [form.getByLabel('Workspace'), form.getByLabel('Runtime')];
  // Polled, as the choice is made after the dialog appears. Once the runtime is set, the workspace
  // can be read directly.
  await expect.poll(() => runtime.inputValue()).toBe('build-box');
  expect(await workspace.inputValue()).toBe('product');
  expect(await runtime.getByRole('option').allInnerTexts()).toContain('Old box (Offline)');
  const add = form.getByRole('button', { name: 'Add', exact: true });
  // Sandbox can't be installed into, which must disable the button. Going back to Product has to
  // enable it again, or the click below would wait in vain.
  await workspace.selectOption('Sandbox');
  await expect.poll(() => add.isDisabled()).toBe(true);
  await workspace.selectOption('Product');
  await add.click();
  await shows(ann, 'Added to Skein');
  // The second try is sent like the first and refused, since the agent's name is taken in that
  // workspace.
  await (await install('Trip Planner')).getByRole('button', { name: 'Add', exact: true }).click();
  await shows(ann, 'An agent with this name already exists in this workspace');

  await ann.keyboard.press('Escape');
  const search = ann.getByRole('searchbox', { name: 'Search experts' });
  await search.fill('t');
  await chooseInSwitcher(ann, 'Blue Lab');
  // Unlike the search for connectors, this one is emptied by the change of space.
  await expect.poll(() => search.inputValue()).toBe('');
  await expect.poll(() => cards(ann).count()).toBe(1);
  await install('Copy Editor');
  await expect.poll(() => workspace.innerText()).toContain('No workspaces available');
});

test('a failed publication keeps what was stored, and the next one follows the choice', async ({
  newProfile,
  service,
}) => {
  const ann = await openMarkets(await newProfile({ user: 'ann' }));
  await marketEntry(ann, 'My publications').click();
  await marketPage(ann, 'My publications').getByRole('tab', { name: 'Expert', exact: true }).click();
  await press(ann, 'Edit Packing Coach');
  const edit = dialog(ann, 'Edit Packing Coach');
  // The fault meets the publish request and not the upsert before it, so the choice of the
  // organization is already stored when the alert appears.
  await service.fault({
    path: `${MARKET}plugins/publish`,
    status: 500,
    body: { error: { code: 'X', message: 'No reviewer' } },
    times: 1,
  });
  await edit.getByLabel('My organization').click();
  await edit.getByRole('button', { name: 'Publish' }).click();
  await edit.getByRole('alert').getByText('No reviewer').waitFor();
  // The dialog stays open after the failure, and the new choice has to win over the one that was
  // stored.
  await edit.getByLabel('Only me').click();
  await edit.getByRole('button', { name: 'Publish' }).click();
  await ann.getByRole('status').getByText('Published').waitFor();
  // Reading requests go to the same paths, so the method separates them from those that change
  // something.
  const sent = (await service.requests(`${MARKET}plugins/`)).filter(({ method }) => method === 'POST');
  // Each try saves first and then publishes. The third request is the second save, and must say
  // private; publishing alone would have gone by the earlier audience.
  expect(sent.map(({ path }) => path.split('/').at(-1))).toEqual(['upsert', 'publish', 'upsert', 'publish']);
  expect(sent[2]?.body).toMatchObject({ plugin: { visibility: 'private' } });
  const row = ann.getByRole('row', { name: 'Packing Coach' });
  await row.getByText('Only me').waitFor();
  // With the audience Only me there is no review, and so nothing to withdraw.
  expect(await row.getByRole('button', { name: 'Withdraw review' }).count()).toBe(0);
});
