/*
 * Drives a browser through the ways an invite can end: joined at once, given up, waiting for
 * approval, turned away by a full space, or held back until the user has a first space. Every test
 * starts from a profile of its own and acts through the shared step helpers. What counts is then
 * read from the page, from the requests that the service has recorded, or from local and session
 * storage. A pending code is kept in session storage across the sign-in, so two tests also check
 * that it is gone after the join.
 */
import { SAMPLE_GROUPS, SAMPLE_SPACES } from '@service/sample/sampleIds';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { test } from '../support/journey';
import {
  field,
  heading,
  loginForm,
  logOut,
  mainWindow,
  press,
  recordPageLoads,
  signIn,
  storages,
} from '../support/steps';

/**
 * Expects the choice with its "Join with invite code" button on screen, and takes a bare code or a
 * whole join link. It returns after the confirmation without waiting for a result, so callers wait
 * for the heading or window they expect.
 */
async function joinWithCode(page: Page, code: string): Promise<void> {
  await press(page, 'Join with invite code');
  await page.getByRole('textbox', { name: 'Enter invite code' }).fill(code);
  await page.keyboard.press('Enter');
  await press(page, 'Confirm join');
}

test('an invite link leads a visitor through sign-in into the space', async ({ newProfile, service }) => {
  const page = await newProfile();
  await page.goto('/join/acme-open');
  await heading(page, 'Acme').waitFor();
  // The invite is looked up before anybody has signed in, so the request must carry no token.
  const [lookUp] = await service.requests('space/invite/acme-open');
  expect(lookUp?.headers).not.toHaveProperty('token');

  await press(page, 'Log in to join');
  await page.waitForURL('/?invite=acme-open&action=login');
  await signIn(page, 'nora');

  await page.getByText('✅ Joined the "Acme" organization').waitFor();
  await mainWindow(page).waitFor();
  // Comparing the whole list also catches a join that is sent twice.
  expect((await service.requests('space/join')).map(({ body }) => body)).toEqual([{ invite_code: 'acme-open' }]);
  const { local, session } = await storages(page);
  // A code or notice still in session storage here would outlive the join it belongs to.
  expect([local.currentSpaceId, session.pendingInviteCode, session.pendingJoinSuccessNotice]).toEqual([
    SAMPLE_SPACES.acme,
    undefined,
    undefined,
  ]);
});

test('an invitation that was given up joins nobody, in its window or another', async ({ newProfile, service }) => {
  const page = await newProfile();
  await page.goto('/join/blue-ask');
  await press(page, 'Log in to join');
  await page.getByText('You were invited to join').waitFor();

  const other = await page.context().newPage();
  // A new tab shares local storage with the first one but has its own session storage. Running
  // both, and with no invite in the address, shows that neither place still holds the code.
  for (const window of [other, page]) {
    await window.goto('/');
    await signIn(window, 'bo');
    await mainWindow(window).waitFor();
    // The logout has to be complete before the next round, because signIn needs a login form and a
    // tab opened during a login would start signed in.
    await logOut(window);
    await loginForm(window).waitFor();
  }
  expect(await service.requests('space/join')).toEqual([]);
});

test('a newcomer registers on the way into the space', async ({ newProfile, service }) => {
  const page = await newProfile();
  await page.goto('/join/acme-open');
  await press(page, 'Log in to join');
  await press(page, 'Register account');
  await field(page, 'Email').fill('kim@acme.test');
  await press(page, 'Send code');
  // It gets the focus once the code is sent.
  const code = page.locator('input[name=reg-code]:focus');
  // The selector includes :focus, so this ends only when the page has moved on to the code field.
  // Only then is there a code to ask the service for.
  await code.waitFor();
  await code.fill(await service.sentCode('kim@acme.test'));
  await field(page, 'Nickname').fill('Kim');
  await field(page, 'Password').fill('123456');
  await field(page, 'Confirm password').fill('123456');
  await press(page, 'Register');
  await page.getByText('✅ Joined the "Acme" organization').waitFor();
});

test('an invite to a second space leaves the current one, and offers the switch', async ({ newProfile, service }) => {
  const nora = await service.signIn('nora');
  // The second space and its invite are made through the service itself; only bo's side runs in
  // the browser.
  const { space_id } = await service.call(nora, 'POST', 'space/create', { name: 'Annex', join_mode: 0 });
  const { invite_code } = await service.call(nora, 'POST', `space/${space_id}/invite`, {});
  // Names the space bo was in last, so that the checks below start from a known one.
  const page = await newProfile({ storage: { 'zuno:last-space:bo': SAMPLE_SPACES.acme } });
  await page.goto(`/?invite=${invite_code}`);
  await press(page, 'Log in to join');
  await signIn(page, 'bo');

  const switchThere = page.getByRole('button', { name: 'Switch there →' });
  // The toast stays for as long as the pointer is on it.
  await switchThere.hover();
  // Joining alone must not move bo; the space changes only with the click.
  expect((await storages(page)).local.currentSpaceId).toBe(SAMPLE_SPACES.acme);
  await switchThere.click();
  // The click returns before the page has asked for anything, hence the poll. The switch counts
  // once the latest request names the new space in its header.
  await expect.poll(async () => (await service.requests('space/my')).at(-1)?.headers['x-space-id']).toBe(space_id);
  expect((await storages(page)).local.currentSpaceId).toBe(space_id);
});

test('a request for approval stands until it is dismissed, and then leads on', async ({ newProfile }) => {
  const page = await newProfile();
  await page.goto('/?invite=blue-ask&action=login');
  // Recording starts after the first load, so the one entry expected below is the load that
  // follows the sign-in, at an address without the invite.
  const loads = recordPageLoads(page);
  await signIn(page, 'bo');
  await heading(page, 'Request submitted').waitFor();
  await press(page, 'Got it');
  await mainWindow(page).waitFor();
  expect(loads).toEqual(['/']);

  // Bo is signed in now and his request still stands, so the same code leads to "pending" instead
  // of "submitted".
  await page.goto('/?invite=blue-ask');
  await press(page, 'Join Organization');
  await heading(page, 'Request pending').waitFor();
  await press(page, 'Got it');
  await mainWindow(page).waitFor();
});

test('a user without a space who asks to join one is back at the choice afterwards', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile({ user: 'nora' });
  await page.goto('/');
  const loads = recordPageLoads(page);
  // Here the field gets a complete link instead of the code alone.
  await joinWithCode(page, `${service.origin}/join/blue-ask`);
  await heading(page, 'Request submitted').waitFor();
  await press(page, 'Got it');
  await page.getByRole('button', { name: 'Join with invite code' }).waitFor();
  expect(loads).toEqual(['/']);
});

for (const start of ['signed in', 'signed out']) {
  test(`a group invite waits for the first space of a user who is ${start}`, async ({ newProfile, service }) => {
    const ann = await service.signIn('ann');
    const { invite_code } = await service.call(ann, 'GET', `groups/${SAMPLE_GROUPS.design}/qrcode`);
    // Without a user in the options the profile starts signed out, and the invite page offers the
    // login instead of the join.
    const page = await newProfile(start === 'signed in' ? { user: 'nora' } : {});
    await page.goto(`/?invite=${invite_code}`);
    await page.getByText('invited you to join Design').waitFor();
    if (start === 'signed in') {
      await press(page, 'Join Organization');
      await heading(page, 'Join an Organization first').waitFor();
      await press(page, 'Enter invite code');
    } else {
      await press(page, 'Log in to join');
      await signIn(page, 'nora');
      await heading(page, 'Join an Organization first').waitFor();
      // The notice has to return after a reload, so the waiting invite cannot live in the page's
      // memory alone.
      await page.reload();
      await heading(page, 'Join an Organization first').waitFor();
    }

    await joinWithCode(page, 'acme-open');
    await mainWindow(page).waitFor();
    // Nothing was pressed for the group after the space was joined; the waiting invite must have
    // been redeemed by itself. Ann asks, as the group's list is read with her login.
    const members = await service.call<{ uid: string }[]>(ann, 'GET', `groups/${SAMPLE_GROUPS.design}/members`);
    expect(members.map(({ uid }) => uid)).toContain('nora');
    expect((await storages(page)).session).not.toHaveProperty('pendingInviteCode');
  });
}

test('a full space is told of on the page after the sign-in', async ({ newProfile }) => {
  const page = await newProfile();
  await page.goto('/?invite=full-house&action=login');
  await signIn(page, 'bo');
  // The refusal does not keep bo out: the main window opens and the message appears on it.
  await mainWindow(page).waitFor();
  await page.getByText('Organization is full and cannot be joined.').waitFor();
});

test('a user without a space can create one, gets its invite link and is in it', async ({ newProfile, service }) => {
  const page = await newProfile();
  await page.goto('/');
  await signIn(page, 'nora');
  await press(page, 'Create new organization');
  await page.getByRole('dialog').getByRole('textbox').first().fill('Annex');
  await page.keyboard.press('Enter');
  await press(page, 'Copy link');
  await page.getByText('Invite link copied').waitFor();
  await page.keyboard.press('Escape');
  await mainWindow(page).waitFor();
  const spaces = await service.call(await service.signIn('nora'), 'GET', 'space/my');
  // An array in toMatchObject must match in length too, so nora has exactly this one space, and
  // the page is in it.
  expect(spaces).toMatchObject([{ name: 'Annex', space_id: (await storages(page)).local.currentSpaceId }]);
});
