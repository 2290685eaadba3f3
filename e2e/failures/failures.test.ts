import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { open, send } from '../chat/steps';
import { attach, expectStored, openShowcase, PDF, PNG } from '../composer/steps';
import { openContacts, profile } from '../contacts/directorySteps';
import { openContactList } from '../mainWindow/steps';
import { button, dialog, openMePanel, panel, sees } from '../me/steps';
import { openTask } from '../summary/detailSteps';
import { test } from '../support/journey';
import { field, menu, press, shows } from '../support/steps';

const told = (page: Page) => page.locator('.vz-toasts').getByRole('alert').allInnerTexts();
const tells = (page: Page, text: string | RegExp) =>
  expect.poll(() => told(page)).toEqual([expect.stringMatching(text)]);

test('a search for a person takes the last one’s failure back, and so does leaving its page', async ({
  newProfile,
}) => {
  const page = await openContacts(await newProfile({ user: 'mia' }));
  async function openSearch() {
    await openContactList(page, 'New friends');
    await press(page, 'Add friend');
  }
  const search = page.getByRole('region', { name: 'Add friend' }).getByRole('searchbox');
  async function find(id: string) {
    await search.fill(id);
    await search.press('Enter');
  }
  await openSearch();
  await find('nobody');
  await tells(page, 'User not found.');
  await find('13800000000');
  await profile(page).getByRole('heading', { name: '张三' }).waitFor();
  expect(await told(page)).toEqual([]);

  await page.keyboard.press('Escape');
  await find('nobody');
  await tells(page, 'User not found.');
  await menu(page, 'Chats').click();
  expect(await told(page)).toEqual([]);
  await page.goBack();
  await openSearch();
  await find('nobody');
  await tells(page, 'User not found.');
  await page.goForward();
  await search.waitFor({ state: 'hidden' });
  expect(await told(page)).toEqual([]);
});

test('a file that has gone out at last leaves no failure over its chat, and another chat shows none', async ({
  newProfile,
  service,
}) => {
  const payload = { type: 1, content: 'psst', space_id: SAMPLE_SPACES.showroom };
  await service.message({ from: 'tess', channel_id: 'sam', channel_type: 1, payload });
  const sam = await openShowcase(await newProfile({ user: 'sam' }), service);
  const refuse = () =>
    service.fault({ path: 'file/upload/credentials', status: 400, body: { msg: 'is late' }, times: 1 });
  await refuse();
  await attach(sam, PDF);
  await sam.keyboard.press('Enter');
  await tells(sam, 'File "plan.pdf" is late');
  await sam.keyboard.press('Enter');
  await expectStored(service, { type: 8, name: 'plan.pdf' });
  expect(await told(sam)).toEqual([]);

  await refuse();
  await attach(sam, PNG);
  await sam.keyboard.press('Enter');
  await tells(sam, 'Image "a.png" is late');
  // Another deed is none of its business.
  await send(sam, 'meanwhile');
  await open(sam, 'Tess Vale');
  expect(await told(sam)).toEqual([]);
});

test('a picture that will do takes the complaint about the last one back', async ({ newProfile }) => {
  const page = await newProfile({ user: 'ann' });
  await openMePanel(page);
  async function pick(file: { name: string; mimeType: string; buffer: Buffer }) {
    const chooser = page.waitForEvent('filechooser');
    await button(page, 'Change avatar').click();
    await (await chooser).setFiles(file);
  }
  await pick({ ...PNG, buffer: Buffer.from('no picture') });
  await tells(page, 'Failed to process image. Please try again.');
  await pick(PNG);
  await dialog(page, 'Crop avatar').getByRole('button', { name: 'Save' }).click();
  await sees(page, 'Avatar updated.');
  expect(await told(page)).toEqual([]);

  await pick({ ...PNG, buffer: Buffer.from('no picture') });
  await tells(page, 'Failed to process image. Please try again.');
  await page.keyboard.press('Escape');
  await panel(page).waitFor({ state: 'detached' });
  expect(await told(page)).toEqual([]);
});

test('a summary that is refined at last has no failure beside it', async ({ newProfile, service }) => {
  const ann = await newProfile({ user: 'ann' });
  await openTask(ann, 'Launch status');
  async function refine(feedback: string) {
    await press(ann, 'Regenerate');
    await field(ann, 'Feedback').fill(feedback);
    await press(ann, 'Apply feedback');
  }
  await service.summary({ cutStreamAfter: 3 });
  await refine('The store first');
  await tells(ann, 'Operation failed');
  await service.summary({ cutStreamAfter: undefined });
  await refine('shorter');
  await shows(ann, 'Refinement successful, updated to version 2');
  expect(await told(ann)).toEqual([]);
});
