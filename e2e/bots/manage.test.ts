/*
 * Ivy opens the management of Pilot from its profile and goes through two of its pages, first the
 * replies without an @ and then the cards. The name of a switch includes its state, so a locator
 * with the full name also checks that state. The counts in the heading add up from 1 to 3 over the
 * first page, so its steps can't change places. The table at the end shows that cards are drawn
 * again after the setting was reset.
 */
import { expect } from 'vitest';
import { holdRequests, log, send, topOf } from '../chat/steps';
import { test } from '../support/journey';
import { button, heading, press, shows } from '../support/steps';
import { hasFocus, meetPilot, openPilot, profile } from './botSteps';

test('the creator chooses where a bot answers without an @, and which cards it sends', async ({
  newProfile,
  service,
}) => {
  const ivy = await meetPilot(await newProfile({ user: 'ivy' }), service);
  const manage = ivy.getByRole('dialog', { name: 'Bot Management' });
  const openPage = (name: RegExp) => manage.getByRole('button', { name }).click();
  const switches = manage.getByRole('switch');
  await openPilot(ivy);
  await press(ivy, 'Bot Management');
  expect(await profile(ivy).count()).toBe(0);

  await openPage(/^Reply without @/);
  // The first 30 rows come at once, and scrolling to the last of them brings the other 5.
  await expect.poll(() => switches.count()).toBe(30);
  await switches.last().scrollIntoViewIfNeeded();
  await expect.poll(() => switches.count()).toBe(35);
  const blocked = manage.getByRole('switch', { name: 'Room 02: Group admin disabled reply without @' });
  expect(await blocked.isDisabled()).toBe(true);

  // The answer comes after the page was left and opened again.
  const answer = await holdRequests(ivy, '**/mention_pref');
  await manage.getByRole('switch', { name: 'Ops: Requires @ to reply' }).click();
  await press(ivy, 'Back');
  // The switches of the page that was left must be gone, or the steps after reopening could find
  // the old ones.
  await switches.first().waitFor({ state: 'detached' });
  await openPage(/^Reply without @/);
  answer();
  await heading(ivy, 'Reply-without-@ enabled (1)').waitFor();

  // A switched row moves to the top. Only the keyboard's takes the view along.
  const next = manage.getByRole('switch', { name: /^Room 21/ });
  await next.scrollIntoViewIfNeeded();
  // Room 20 is about to leave its place for the top. Its neighbour must not shift on the screen
  // meanwhile.
  const place = await topOf(next);
  await manage.getByRole('switch', { name: /^Room 20/ }).click();
  await heading(ivy, 'Reply-without-@ enabled (2)').waitFor();
  expect(await topOf(next)).toBe(place);
  // A key press focuses the switch first, so this time the view has to follow the row to the top
  // of the dialog.
  await next.press('Space');
  await heading(ivy, 'Reply-without-@ enabled (3)').waitFor();
  expect(await topOf(next)).toBeGreaterThan((await topOf(manage)) ?? 0);

  await manage.getByRole('searchbox').fill('room 3');
  // A padded name such as Room 03 doesn't contain "room 3", so the five are Room 30 to Room 34.
  await expect.poll(() => switches.count()).toBe(5);
  await manage.getByRole('switch', { name: /^Room 34/ }).press('Space');
  const enabled = manage.getByRole('switch', { name: 'Room 34: Reply without @ is enabled' });
  expect(await hasFocus(enabled)).toBe(true);
  await press(ivy, 'Back');

  await openPage(/^Card messages/);
  const display = manage.getByRole('switch', { name: 'Display cards' });
  await service.fault({ method: 'PUT', path: 'robot/pilot/settings', status: 503, times: 2 });
  await display.click();
  await shows(ivy, 'Service temporarily unavailable, please retry later');
  // After a failed save the switch must still be on, so that the next click turns it off.
  expect(await display.isChecked()).toBe(true);
  await display.click();
  await shows(ivy, 'Has no effect while display cards are off');
  await press(ivy, 'Remove customization');
  await expect.poll(() => display.isChecked()).toBe(true);

  await ivy.keyboard.press('Escape');
  // The first Escape closes the management alone and gives the focus back to the button that
  // opened it.
  expect(await hasFocus(button(ivy, 'Bot Management'))).toBe(true);
  await ivy.keyboard.press('Escape');
  await send(ivy, '/table');
  await log(ivy).getByRole('table').waitFor();
});
