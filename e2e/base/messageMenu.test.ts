/*
 * Checks the menu of a message: which actions it offers for which message and user, and what
 * copying, recalling and making a thread from it do. The first test has two users look at the same
 * group, so that their rights can be compared and a recall by one be seen by the other. The second
 * follows the form for a new thread through an empty name and a refusal by the service to success.
 */
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { log, open, send, start, writeToAnn, field as writing } from '../chat/steps';
import { test } from '../support/journey';
import { field, press, shows } from '../support/steps';
import { chooseInMenu, menuItem, openMenu, say } from './steps';

/**
 * The actions come in the order shown. Escape closes the menu again, so the function can be
 * repeated in a poll or called for the next message.
 */
async function actionsOf(page: Page, text: string): Promise<string[]> {
  await openMenu(page, text);
  const actions = await page.getByRole('menuitem').allTextContents();
  await page.keyboard.press('Escape');
  return actions;
}

test('the menu fits the message and the user’s rights', async ({ service, newProfile }) => {
  // Without these permissions the page could not read the clipboard back for the checks below.
  const ann = await start(await newProfile({ user: 'ann', permissions: ['clipboard-read', 'clipboard-write'] }));
  const liming = await start(await newProfile({ user: 'liming' }));
  await say(service, 'bo', 'everyone', 'Violet is a signal');
  // Found below by "burn-after-reading" and not by its content, which the list keeps hidden.
  await say(service, 'bo', 'everyone', '', { payload: { type: 1, content: 'The secret', flame: 1 } });
  await writeToAnn(service, 'bo', 'Between us');
  const file = { type: 8, name: 'plan.pdf', size: 10, url: 'file/preview/chat/plan.pdf', space_id: SAMPLE_SPACES.acme };
  await service.message({ from: 'bo', channel_id: 'ann', channel_type: 1, payload: file });

  // The full menu in its order; the other expectations are derived from it. Ann may recall bo's
  // message in this group and liming may not.
  const all = ['Reply', 'Copy', 'React', 'Forward', 'Multi-select', 'Recall', 'Create thread'];
  await open(ann, '全员');
  await expect.poll(() => actionsOf(ann, 'Violet is a signal')).toEqual(all);
  expect(await actionsOf(ann, 'burn-after-reading')).toEqual(['Recall']);
  await open(liming, '全员');
  expect(await actionsOf(liming, 'Violet is a signal')).toEqual(all.filter((action) => action !== 'Recall'));

  // A point near the upper left corner of the text lies in its first word, so the double click
  // selects "Violet". The right click at the same point keeps that selection, and Copy has to take
  // it instead of the whole message.
  const word = { position: { x: 8, y: 8 } };
  await log(ann).getByText('Violet is a signal').dblclick(word);
  await log(ann)
    .getByText('Violet is a signal')
    .click({ ...word, button: 'right' });
  await menuItem(ann, 'Copy').click();
  const copied = () => ann.evaluate(() => navigator.clipboard.readText());
  await expect.poll(copied).toBe('Violet');
  await chooseInMenu(ann, 'Violet is a signal', 'Recall');
  await log(liming).getByText('Violet is a signal').waitFor({ state: 'detached' });

  await open(ann, 'Bo Berg');
  // The first five actions, which leaves out Recall and Create thread: in a direct chat ann can't
  // recall what bo wrote.
  expect(await actionsOf(ann, 'Between us')).toEqual(all.slice(0, 5));
  expect(await actionsOf(ann, 'plan')).toEqual(['Reply', 'Forward', 'Multi-select', 'Save As']);

  // Sending first leaves the writing field empty, so that it holds just the pasted text
  // afterwards.
  await send(ann, 'Sure');
  await chooseInMenu(ann, 'Between us', 'Copy');
  await expect.poll(copied).toBe('Between us');
  // Nothing clicks into the field before this, so the paste arrives only if the focus is back
  // there once the menu has closed.
  await ann.keyboard.press('ControlOrMeta+V');
  expect(await writing(ann).innerText()).toBe('Between us');
});

test('a thread is made from a message, and no refusal costs the typed name', async ({ service, newProfile }) => {
  const page = await start(await newProfile({ user: 'ann' }));
  const { message_id } = await say(service, 'bo', 'launch', 'Which colours go on the cover?');
  await open(page, 'Launch');
  await chooseInMenu(page, 'Which colours go', 'Create thread');
  const name = field(page, 'Topic name');
  // The proposed name is the first 20 characters of the message, with the space at the end kept.
  expect(await name.inputValue()).toBe('Which colours go on ');

  // In place of the proposed name, which is selected.
  await page.keyboard.type('   ');
  await page.keyboard.press('Enter');
  await shows(page, 'Topic name is required');

  await name.fill('Colours');
  // Applies to one request only, so the second press of Create reaches the service.
  const failure = { status: 400, body: { msg: 'Not now' }, times: 1 };
  await service.fault({ method: 'POST', path: 'groups/launch/threads', ...failure });
  await press(page, 'Create');
  await shows(page, 'Not now');
  expect(await name.inputValue()).toBe('Colours');

  // Set up before the press, or the request could be gone before anyone waits for it.
  const request = page.waitForRequest((each) => each.method() === 'POST' && each.url().endsWith('/threads'));
  await press(page, 'Create');
  // Compared as raw text, since parsing would round an id above 2^53. The comma at the end makes
  // sure that the whole number matches.
  expect((await request).postData()).toContain(`"source_message_id":${message_id},`);
  await shows(page, 'Thread created');
  // Both conditions hold for one element: the writing field of the new thread is open and has the
  // focus.
  await page
    .getByRole('textbox', { name: /^Send to.*Colours/ })
    .and(page.locator(':focus'))
    .waitFor();
});
