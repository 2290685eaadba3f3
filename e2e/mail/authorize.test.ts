/*
 * Follows a bot's authorization link from the service's start action to the page where the owner
 * of a mailbox approves it. Each test gets its link from service.mailAuth with ACME, opens it in a
 * profile prepared for the case, and checks what the page shows. The cases differ in who is signed
 * in, which space is current and whether the request is still open.
 */
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { expect } from 'vitest';
import { test } from '../support/journey';
import { button, loginForm, press, shows, signIn } from '../support/steps';
import { SUPPORT, seen } from './mailSteps';

const ACME = { bot: 'helper', space_id: SAMPLE_SPACES.acme };

// Both visitors must meet the login form: the first has no profile options, the second has a user
// but the token 'expired' in its storage.
for (const [visitor, profile] of [
  ['a signed-out user', undefined],
  ['a session that has expired', { user: 'ann', storage: { tokene2e001: 'expired' } }],
] as const) {
  test(`a bot’s link waits for the sign-in of ${visitor}, and outlives a reload`, async ({ newProfile, service }) => {
    const { link, code } = await service.mailAuth({ action: 'start', ...ACME });
    const page = await newProfile(profile);
    await page.goto(link);
    await loginForm(page).waitFor();
    await signIn(page, 'ann');
    await shows(page, code);
    // Showing the code again after a reload means that the request is not held in the page's
    // memory alone.
    await page.reload();
    await shows(page, code);
  });
}

test('a link for another space is approved there, and then leads nowhere any more', async ({ newProfile, service }) => {
  const { link } = await service.mailAuth({ action: 'start', ...ACME });
  // The link names Acme while Blue Lab is the current space, which brings up the checkbox about
  // the difference.
  const ann = await newProfile({ user: 'ann', storage: { currentSpaceId: SAMPLE_SPACES.blueLab } });
  await ann.goto(link);
  await shows(ann, 'Target organization: Acme');
  // Neither the checkbox nor a mailbox has been chosen yet, so the button must still be disabled.
  expect(await button(ann, 'Authorize').isDisabled()).toBe(true);
  await ann.getByRole('checkbox', { name: /currently in organization Blue Lab/ }).click();
  await ann.getByRole('radio', { name: SUPPORT }).check();
  await press(ann, 'Authorize');
  await shows(ann, 'Mailbox connected');
  await shows(ann, 'Automatic send is enabled; outbound rules and system safety limits remain active.');
  const [approval] = await seen(service, 'POST', 'agent-auth/');
  // The approval must carry the space of the link, not the Blue Lab that the profile began with.
  expect(approval?.headers['x-space-id']).toBe(SAMPLE_SPACES.acme);
  expect(await ann.evaluate(() => Object.keys(sessionStorage).filter((key) => /authorize|Return/.test(key)))).toEqual(
    [],
  );
});

test('a link that is over says so', async ({ newProfile, service }) => {
  const { link } = await service.mailAuth({ action: 'start', ...ACME, mailbox: 'nobody@agents.acme.test' });
  const page = await newProfile({ user: 'ann' });
  await page.goto(link);
  await page.getByText('Mailbox nobody@agents.acme.test does not belong to this account.').waitFor();
  expect(await button(page, 'Authorize').isDisabled()).toBe(true);
  await service.mailAuth({ action: 'expire', ...ACME });
  await page.goto(link);
  await shows(page, 'This authorization request has expired. Ask the Bot to start again.');
  // As part of a path, '..' would climb one step up, so such a code must be called invalid.
  await page.goto(`/mail/authorize?code=..&space_id=${SAMPLE_SPACES.acme}`);
  await shows(page, 'The authorization code is invalid. Ask the Bot to start again.');
});
