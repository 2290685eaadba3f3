import { expect } from 'vitest';
import { test } from '../support/journey';
import { loginForm, press, recordPageLoads, signIn } from '../support/steps';

const DEAD_SESSION = { user: 'nora', storage: { tokene2e001: 'expired' } };

test('an invitation that is opened with an expired session leads into its space', async ({ newProfile }) => {
  const page = await newProfile(DEAD_SESSION);
  await page.goto('/?invite=acme-open');
  await press(page, 'Log in to join');
  await signIn(page, 'nora');
  await page.getByText('✅ Joined the "Acme" organization').waitFor();
});

for (const [link, text] of [
  ['/mail/authorize?code=c0de&mailbox=m1', 'Authorize Agent mailbox access'],
  ['/s/task-7?sp=acme', 'Retry'],
] as const) {
  test(`${link} with an expired session is loaded again after the sign-in`, async ({ newProfile }) => {
    const page = await newProfile({ ...DEAD_SESSION, user: 'ann' });
    await page.goto(link);
    await loginForm(page).waitFor();
    const loads = recordPageLoads(page);
    await signIn(page, 'ann');
    await page.getByText(text, { exact: true }).waitFor();
    expect(loads).toEqual([link]);
  });
}

test('the word that a space was joined outlives the way into it', async ({ newProfile }) => {
  const page = await newProfile({ user: 'nora' });
  await page.goto('/');
  await press(page, 'Join with invite code');
  await page.getByRole('textbox', { name: 'Enter invite code' }).fill('acme-open');
  await page.keyboard.press('Enter');
  await press(page, 'Confirm join');
  await page.getByRole('navigation').waitFor();
  await page.getByText(/Joined.*Acme/).waitFor();
});
