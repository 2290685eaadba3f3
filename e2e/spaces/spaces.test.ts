/*
 * Follows users into spaces by link, code or group invitation, and checks what the page shows,
 * stores and sends afterwards. Most tests found their own space or use a sample one, open the
 * dialog from the switcher and enter an invitation. The last test covers the unread counts of
 * spaces other than the current one. Several tests also check that the focus returns to the
 * switcher, since keyboard users go on from there.
 */
import { SAMPLE_GROUPS } from '@service/sample/sampleIds';
import { expect } from 'vitest';
import { conversations } from '../chat/steps';
import { attach, PDF } from '../composer/steps';
import { test } from '../support/journey';
import {
  chooseInSwitcher,
  heading,
  loginForm,
  press,
  recordPageLoads,
  spacesFlyout,
  storages,
  switcher,
} from '../support/steps';
import { enterInvite, foundSpace, switcherHasFocus } from './steps';

test('a pasted link leads into the space, and later requests name it', async ({ newProfile, service }) => {
  const studio = await foundSpace(service, 'chen', 'Studio');
  const page = await newProfile({ user: 'bo' });
  await page.goto('/');
  await chooseInSwitcher(page, 'Join new organization');

  // The blank makes this code malformed. The next entry replaces it, and the complaint must then
  // be gone.
  await enterInvite(page, 'abc 123');
  await page.getByText('Invite code format is invalid.').waitFor();
  await enterInvite(page, `${service.origin}/?invite=${studio.code}`);
  await heading(page, 'Studio').waitFor();
  expect(await page.getByRole('alert').count()).toBe(0);

  // Listening starts before the key press, because the first request that names the new space may
  // leave before the messages below have been seen.
  const inStudio = page.waitForRequest((request) => request.headers()['x-space-id'] === studio.id);
  await page.keyboard.press('Enter');
  await page.getByText('Joined Studio').waitFor();
  await switcher(page).getByText('Studio').waitFor();
  await inStudio;
  expect(await switcherHasFocus(page)).toBe(true);
});

test('a full space cannot be joined, and one with approval takes a request', async ({ newProfile, service }) => {
  const page = await newProfile({ user: 'bo' });
  await page.goto('/');
  await conversations(page).getByRole('listitem').first().click();
  // The unsent file shows whether a mere request to join disturbs the open chat.
  await attach(page, PDF);
  await chooseInSwitcher(page, 'Join new organization');

  await enterInvite(page, `${service.origin}/join/full-house`);
  expect(await page.getByRole('button', { name: 'Organization full' }).isDisabled()).toBe(true);
  await press(page, 'Enter again');

  await enterInvite(page, 'blue-ask');
  await press(page, 'Join');
  await heading(page, 'Request submitted').waitFor();
  // Space blue-ask only takes a request, so the page must not claim a membership.
  expect(await page.getByText('Joined Blue Lab').count()).toBe(0);
  await press(page, 'Got it');
  // A trial click does nothing but check that the attachment could be clicked: it is still there,
  // and no dialog covers it.
  await page.getByText(PDF.name).click({ trial: true });
});

test('a group’s invitation makes a guest of the group, who stays in their own space', async ({
  newProfile,
  service,
}) => {
  // A member of the group fetches the invitation directly from the service, without a page of her
  // own.
  const { invite_code } = await service.call(
    await service.signIn('ann'),
    'GET',
    `groups/${SAMPLE_GROUPS.design}/qrcode`,
  );
  const studio = await foundSpace(service, 'nora', 'Studio');
  const page = await newProfile({ user: 'nora' });
  await page.goto('/');
  await chooseInSwitcher(page, 'Join new organization');
  await enterInvite(page, String(invite_code));
  await press(page, 'Join');

  await page.getByText('✅ Joined "Design" group chat').waitFor();
  // Joining the group must leave both the shown and the stored space at Studio.
  expect([await switcher(page).textContent(), (await storages(page)).local.currentSpaceId]).toEqual([
    'Studio',
    studio.id,
  ]);
});

test('a session that expires during a join ends on the sign-in page', async ({ newProfile, service }) => {
  const page = await newProfile({ user: 'bo' });
  await page.goto('/');
  await chooseInSwitcher(page, 'Join new organization');
  await enterInvite(page, 'blue-ask');

  // Recording starts after the first load, so the list holds only what the expired session causes.
  const loads = recordPageLoads(page);
  await service.fault({ path: 'space/join', status: 401 });
  await press(page, 'Join');
  // Waiting for a quiet network gives a second, unwanted load the time to show up in the list.
  await page.waitForURL('/login', { waitUntil: 'networkidle' });
  await loginForm(page).waitFor();

  expect(Object.keys((await storages(page)).local).filter((key) => /^(token|uid)/.test(key))).toEqual([]);
  expect(loads).toEqual(['/login']);
});

test('a new space becomes the current one, and its link invites others', async ({ newProfile }) => {
  // The page copies the link and the test reads it back, and the browser allows this only with
  // both permissions.
  const page = await newProfile({ user: 'bo', permissions: ['clipboard-read', 'clipboard-write'] });
  await page.goto('/');
  await chooseInSwitcher(page, 'Create organization');
  await page.getByRole('dialog', { name: 'Create organization' }).waitFor();
  // Typing without a click relies on the dialog having put the focus into its field. The line
  // break submits the name.
  await page.keyboard.type('Studio\n');

  await press(page, 'Copy link');
  await page.getByText('Invite link copied').waitFor();
  const link = await page.evaluate(() => navigator.clipboard.readText());
  await page.keyboard.press('Escape');
  await switcher(page).getByText('Studio').waitFor();
  expect(await switcherHasFocus(page)).toBe(true);

  const guest = await newProfile({ user: 'nora' });
  await guest.goto(link);
  await heading(guest, 'Studio').waitFor();
});

test('messages in other spaces count as new until the user has looked', async ({ newProfile, service }) => {
  const ann = await service.signIn('ann');
  const [studio, workshop] = [await foundSpace(service, 'bo', 'Studio'), await foundSpace(service, 'bo', 'Workshop')];
  for (const { code } of [studio, workshop]) await service.call(ann, 'POST', 'space/join', { invite_code: code });
  const write = (space_id: string, count: number) =>
    service.seedMessages({
      from: 'bo',
      channel_id: 'ann',
      channel_type: 1,
      count,
      // All these messages run through the same direct chat, and only the space named in the
      // payload tells them apart.
      payload: (number) => ({ type: 1, content: `Note ${number}`, space_id }),
    });

  const page = await newProfile({ user: 'ann' });
  await page.goto('/');
  // A message counts only once the page knows whether its sender is muted.
  await page.getByText('Bo Berg').first().waitFor();
  write(studio.id, 3);
  write(workshop.id, 120);
  // The two spaces add up to 3 + 120 = 123. The label gives the exact number while the badge stops
  // at 99+, and the click waits until both batches have been counted.
  await page.getByRole('button', { name: 'Switch organization, 123 new unread messages' }).getByText('99+').click();

  const badge = (name: string) => spacesFlyout(page).getByRole('img', { name, exact: true }).textContent();
  expect([await badge('3 new unread messages'), await badge('120 new unread messages')]).toEqual(['3', '99+']);
  expect(await spacesFlyout(page).locator('[aria-current]').textContent()).toContain('Acme');

  await page.keyboard.press('Escape');
  // Once the list of spaces has been looked at, the switcher shows its name alone, without a
  // badge.
  await expect.poll(() => switcher(page).textContent()).toBe('Acme');
  expect(await switcherHasFocus(page)).toBe(true);

  // Enter reaches the switcher because it has the focus. The counts are still there, but their
  // labels no longer call them new.
  await page.keyboard.press('Enter');
  expect([await badge('3 unread messages'), await badge('120 unread messages')]).toEqual(['3', '99+']);
});
