/*
 * Creates groups from the New menu, from a direct chat and from a sidebar category, and compares
 * the requests sent with what the page shows. The small helpers keep clicks inside one dialog,
 * because several can be open at once: the avatar dialog lies over the form and the crop dialog
 * over that. The tests also cover failed requests, a double click, a late member list and text
 * still being composed.
 */
import { encodePng } from '@service/sample/png';
import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';
import { holdRequests, open, row, start } from '../chat/steps';
import { choose, namesIn, newcomer, section, sectionHead, startFollowing } from '../sidebar/steps';
import { test } from '../support/journey';
import type { Service } from '../support/profile';
import { field, press, shows } from '../support/steps';

const dialog = (page: Page, name: string) => page.getByRole('dialog', { name, exact: true });
const pressIn = (scope: Locator, name: string) => scope.getByRole('button', { name, exact: true }).click();
/**
 * Filters by method because one path can receive both the upload of a picture and the change of a
 * text avatar.
 */
const bodies = async (service: Service, path: string, method = 'POST') =>
  (await service.requests(path)).filter((request) => request.method === method).map(({ body }) => body);

async function startGroupChat(page: Page): Promise<Locator> {
  await press(page, 'New');
  await page.getByRole('menuitem', { name: 'Start group chat' }).click();
  return dialog(page, 'New group chat');
}

/**
 * Needs the "Group avatar" dialog to be open and leaves it open, with the picture cropped but not
 * yet saved.
 */
async function pickPicture(page: Page): Promise<void> {
  const file = { name: 'boat.png', mimeType: 'image/png', buffer: encodePng(300, 300, () => 0x2266aa) };
  await dialog(page, 'Group avatar').locator('input[type=file]').setInputFiles(file);
  // Save does nothing until the picture is drawn.
  await expect
    .poll(async () => {
      // When the crop dialog is still there after a second, `waitFor` throws and the poll presses
      // Save again. Once it is hidden the call yields undefined, which is the value expected.
      await pressIn(dialog(page, 'Crop avatar'), 'Save');
      return dialog(page, 'Crop avatar').waitFor({ state: 'hidden', timeout: 1000 });
    })
    .toBeUndefined();
}

test('a group is made with its name, members and avatar in one request', async ({ newProfile, service }) => {
  const mia = await start(await newProfile({ user: 'mia' }));
  const form = await startGroupChat(mia);
  await pressIn(form, 'Confirm');
  await shows(mia, 'Please enter a group name');
  await field(mia, 'Group name').fill('  Trip ');
  await pressIn(form, 'Confirm');
  await shows(mia, 'Select contacts');

  await form.getByRole('checkbox', { name: 'Omar Reed' }).click();
  // The search ignores case and finds 张三 by the Latin spelling. Omar, ticked before it, must stay
  // chosen although the list now hides him.
  await form.getByRole('searchbox').fill('ZHANG');
  await form.getByRole('checkbox', { name: '张三' }).click();
  await pressIn(form, 'Customize group avatar');
  // Five characters go in and four are sent: 研发中心组 becomes 研发中心.
  await field(mia, 'Custom avatar text').fill('研发中心组');
  await press(mia, 'avatar-color-3');
  await pressIn(dialog(mia, 'Group avatar'), 'Save');

  await service.fault({ path: 'group/create', status: 500, times: 1 });
  await pressIn(form, 'Confirm');
  await mia.getByRole('alert').waitFor();
  // The delay keeps the request under way while the second click of the double click arrives.
  await service.fault({ path: 'group/create', delayMs: 300, times: 1 });
  await form.getByRole('button', { name: 'Confirm' }).dblclick();
  await mia.getByRole('region', { name: 'Trip', exact: true }).waitFor();
  expect(await mia.getByRole('alert').count()).toBe(0);
  const sent = { members: ['omar', 'zhang'], name: 'Trip', avatar_text: '研发中心', avatar_color: 3 };
  // One body from the failed attempt and one from the successful one; a third would mean that the
  // double click created the group twice. The name arrives without its outer spaces.
  expect(await bodies(service, 'group/create')).toMatchObject([sent, sent]);
  const picture = await mia.request.get((await row(mia, 'Trip').locator('img').first().getAttribute('src')) ?? '');
  // The avatar can be read as text, so the colour picked above can be looked up in it.
  expect(await picture.text()).toContain('#B3D600');
});

test('a picture that fails leaves the group made, and is set later in its settings', async ({
  newProfile,
  service,
}) => {
  const mia = await start(await newProfile({ user: 'mia' }));
  // The keyword is typed while the member list is still on its way, and must apply to the list
  // when it arrives.
  const release = await holdRequests(mia, '**/space/*/members*');
  const form = await startGroupChat(mia);
  await field(mia, 'Group name').fill('Regatta');
  await form.getByRole('searchbox').fill('omar');
  release();
  await form.getByRole('checkbox', { name: 'Omar Reed' }).click();
  expect(await form.getByRole('checkbox').count()).toBe(1);
  await pressIn(form, 'Customize group avatar');
  await pickPicture(mia);
  await pressIn(dialog(mia, 'Group avatar'), 'Save');
  // Hits the upload of the picture but not `group/create`, so the group exists by the time its
  // avatar fails.
  await service.fault({ method: 'POST', path: 'groups/', status: 500, times: 1 });
  await pressIn(form, 'Confirm');
  await shows(mia, 'The group was created, but its avatar could not be uploaded. Try again in group settings.');

  const avatarRow = mia.getByRole('button', { name: /^Group avatar/ });
  await press(mia, 'Chat info');
  await avatarRow.click();
  await pickPicture(mia);
  await pressIn(dialog(mia, 'Group avatar'), 'Save');
  await dialog(mia, 'Group avatar').waitFor({ state: 'hidden' });
  await avatarRow.click();
  await field(mia, 'Custom avatar text').fill('RG');
  await pressIn(dialog(mia, 'Group avatar'), 'Save');
  // The only PUT so far, as the pictures went by POST. Going back to a text avatar has to clear
  // the uploaded picture explicitly.
  await expect
    .poll(() => bodies(service, 'groups/', 'PUT'))
    .toEqual([{ avatar_text: 'RG', avatar_color: '', clear_uploaded_avatar: '1' }]);
});

test('the add tile of a direct chat turns it into a group', async ({ newProfile, service }) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  await open(ann, 'Bo Berg');
  await press(ann, 'Chat info');
  await ann.getByTestId('group-member-add-btn').click();
  const form = dialog(ann, 'Create group');
  await form.getByRole('checkbox', { name: '李明' }).click();
  // Bo is part of the chat already, so he is not offered, yet he is among the members sent.
  expect(await form.getByRole('checkbox', { name: 'Bo Berg' }).count()).toBe(0);
  await pressIn(form, 'Confirm');
  // No name was entered, so the group is called after its members.
  await ann.getByRole('region', { name: 'Ann Lee, Bo Berg, 李明', exact: true }).waitFor();
  expect(await bodies(service, 'group/create')).toMatchObject([{ members: ['ann', 'bo', 'liming'] }]);
});

test('a click that ends a composition hits the row it was aimed at', async ({ newProfile }) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  const form = await startGroupChat(ann);
  await form.getByRole('checkbox', { name: 'Bo Berg' }).waitFor();
  await form.getByRole('searchbox').focus();
  // Ordinary typing does not pass through an input method, so the composition is started over the
  // browser's debugging protocol.
  const inputMethod = await ann.context().newCDPSession(ann);
  await inputMethod.send('Input.imeSetComposition', { text: 'chen', selectionStart: 4, selectionEnd: 4 });
  // Pressing the mouse ends the composition, and the list may then shrink to the matches for
  // "chen". The 200 ms before the release leave time for that, and the click must still select Bo
  // Berg, who was under the pointer.
  await form.getByRole('checkbox', { name: 'Bo Berg' }).click({ delay: 200 });
  await form.getByRole('region', { name: '1 selected' }).getByText('Bo Berg').waitFor();
  // The filter does take effect, but only after the click has reached its row.
  await expect.poll(() => form.getByRole('checkbox').count()).toBe(1);
  expect(await form.getByRole('searchbox').inputValue()).toBe('chen');
});

test('a group that is started in a category stands there', async ({ newProfile }) => {
  const ann = await startFollowing(await newProfile(newcomer()));
  // Started from the category's own menu, the form has to carry the category along until the group
  // exists.
  await choose(sectionHead(ann, 'Later'), 'New group chat in this section');
  await field(ann, 'Group name').fill('Someday');
  await ann.getByRole('checkbox', { name: 'Bo Berg' }).click();
  await press(ann, 'Confirm');
  await ann.getByRole('region', { name: 'Someday', exact: true }).waitFor();
  await expect.poll(() => namesIn(section(ann, 'Later'))).toEqual(['Someday']);
});
