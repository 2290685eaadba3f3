/*
 * Exercises the pages for personas in the profile panel: creating, editing and deleting one,
 * answers that come after the user has gone back, lists that fail, and the way back through the
 * stacked pages. Texts and button names show where the user is, and the bodies that the service
 * received show what was really sent. Timing is controlled, not waited for: one test moves the
 * page's clock, another holds requests back until the user has left.
 */
import type { Route } from 'playwright-core';
import { expect } from 'vitest';
import { test } from '../support/journey';
import { bodiesSent, button, LAB_MODE, openPersonas, panel, sees } from './steps';

const ann = { user: 'ann', storage: LAB_MODE };

test('a persona is created, edited and deleted', async ({ newProfile, service }) => {
  const page = await newProfile(ann);
  // Has to come before the page loads, so that the page's timers run on this clock and can be
  // moved forward below.
  await page.clock.install();
  await openPersonas(page);
  await sees(page, 'No personas created yet');

  await button(page, '+ New persona').click();
  await button(page, 'Helper helper').click();
  // A prompt of blanks counts as none: the body below has no persona_prompt. The real prompt later
  // keeps its outer spaces when it is sent.
  await page.getByLabel('Reply style prompt (optional)').fill('  ');
  await button(page, 'Create persona').click();
  await sees(page, 'Enabled conversations (0)');
  expect(await bodiesSent(service, 'POST', 'obo/grants')).toEqual([
    { grantee_bot_uid: 'helper', mode: 'auto', global_enabled: false },
  ]);

  await page.getByLabel('Reply style prompt').fill(' Be brief. ');
  // With unsaved text, both ways out ask first. After "Stay" the text must still be there, as the
  // save that follows proves.
  for (const way of [() => button(page, 'Back').click(), () => page.keyboard.press('Escape')]) {
    await way();
    await page.getByRole('button', { name: 'Stay' }).click();
  }
  await button(page, 'Save').click();
  await sees(page, 'Saved');
  const session = await service.signIn('ann');
  // The conversations are set up through the service, since the page only displays them. One is
  // enabled and one isn't, so bo's lands among the excluded ones until its replies are restored.
  await service.call(session, 'POST', 'obo/scopes', { grant_id: 1, channel_id: 'design', channel_type: 2 });
  await service.call(session, 'POST', 'obo/scopes', { grant_id: 1, channel_id: 'bo', channel_type: 1, enabled: false });

  await button(page, 'Back').click();
  await page.getByRole('switch', { name: 'Helper' }).click();
  await page.getByRole('switch', { name: 'Helper', checked: false }).waitFor();
  await button(page, 'Helper Persona Be brief.').click();
  await sees(page, 'Group chat · design');
  await page.getByRole('switch', { name: 'Global switch' }).click();
  await sees(page, 'DM · bo');
  await button(page, 'Restore replies').click();
  await sees(page, 'Excluded conversations (0)');
  // One request per change, in order: the saved prompt, the switch in the list, the global switch.
  // The last two send nothing but their own field.
  expect(await bodiesSent(service, 'PUT', 'obo/grants/1')).toEqual([
    { persona_prompt: ' Be brief. ', active: true },
    { active: false },
    { global_enabled: 1 },
  ]);

  await button(page, 'Delete persona').click();
  await button(page, 'Click again to confirm deletion').waitFor();
  // The first press only arms the button. After five seconds it has its old name again, so the
  // next press arms it once more and nothing has been deleted yet.
  await page.clock.fastForward(5000);
  await button(page, 'Delete persona').click();
  expect(await bodiesSent(service, 'DELETE', 'obo/grants')).toHaveLength(0);
  await button(page, 'Click again to confirm deletion').press('Enter');
  await sees(page, 'No personas created yet');
  await button(page, '+ New persona').waitFor();
});

test('an answer that comes after the user went back leaves the page in front alone', async ({ newProfile }) => {
  const page = await newProfile(ann);
  await openPersonas(page);

  // Sends a request, goes back while it is under way, and only then lets it through. The promise
  // hands over the caught route; requests with other methods pass at once. The pattern covers both
  // the list of grants and grant 1, which creating and deleting use.
  async function goBackDuring(method: string, start: () => Promise<void>) {
    const held = new Promise<Route>((hold) => {
      void page.route('**/obo/grants{,/1}', (route) =>
        route.request().method() === method ? hold(route) : route.continue(),
      );
    });
    await start();
    await button(page, 'Back').click();
    await (await held).continue();
  }

  await button(page, '+ New persona').click();
  await button(page, 'Helper helper').click();
  await goBackDuring('POST', () => button(page, 'Create persona').click());
  // The creation took effect although its page had been left: the list in front shows the persona.
  await button(page, 'Helper Persona No reply style set').click();

  await button(page, 'Delete persona').click();
  await goBackDuring('DELETE', () => button(page, 'Click again to confirm deletion').click());
  await sees(page, 'No personas created yet');
  await button(page, '+ New persona').click();
  await button(page, 'Helper helper').waitFor();
});

test('a failed list can be loaded again; a service without personas says so', async ({ newProfile, service }) => {
  // The faults are used up in this order: the first load meets the 500, the reload and whatever
  // follows meet the 404, which has no limit.
  await service.fault({ path: 'obo/grants', status: 500, times: 1 });
  await service.fault({ path: 'obo/grants', status: 404 });
  const page = await newProfile(ann);
  await openPersonas(page);
  await button(page, 'Reload').click();
  await sees(page, 'Persona is coming soon');
  expect(await button(page, '+ New persona').count()).toBe(0);
});

test.for(['no-preference', 'reduce'] as const)(
  'back leads through the pushed pages to the profile (motion: %s)',
  async (reducedMotion, { newProfile }) => {
    const page = await newProfile({ ...ann, reducedMotion });
    await openPersonas(page);
    // Waits for the button to have the focus, not just to be visible, so keyboard users start on
    // the page in front.
    await button(page, 'Back').and(page.locator(':focus')).waitFor();
    const title = panel(page).locator('.vz-route-header__title');
    expect(await title.textContent()).toBe('My personas');

    await button(page, 'Back').click();
    // textContent reads at once and insists on a single match. The title must therefore have
    // changed as soon as the click is done, with motion or without.
    expect(await title.textContent()).toBe('🧪 Experimental features');
    await button(page, 'Back').click();
    expect(await title.textContent()).toBe('Profile');
    // Polled, because a page that slides out may stay in the document for a moment.
    await expect.poll(() => page.getByText(/persona/i).count()).toBe(0);

    await button(page, 'Close').click();
    await panel(page).waitFor({ state: 'detached' });
  },
);
