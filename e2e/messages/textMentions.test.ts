/*
 * Posts one text that mentions two people of the same name, and checks that each mention leads to
 * its own person. The service is asked afterwards which profiles were fetched.
 */
import { expect } from 'vitest';
import { test } from '../support/journey';
import { openShowcase } from './showcaseSteps';
import { rowWith, sayInShowcase } from './textSteps';

test('each of two namesakes is mentioned once, and a skin tone stays with its sign', async ({
  newProfile,
  service,
}) => {
  const page = await openShowcase(await newProfile({ user: 'sam' }));
  const text = '- @Li leads\n  - @Li follows 👍🏽 👍';
  // The offsets come out as 2 and 16; only they tell the two apart.
  const entities = [
    { uid: 'li1', offset: text.indexOf('@Li'), length: 3 },
    { uid: 'li2', offset: text.lastIndexOf('@Li'), length: 3 },
  ];
  await sayInShowcase(service, text, { mention: { entities } });

  const body = rowWith(page, 'follows 👍🏽').getByRole('group');
  const mentions = body.getByRole('button', { name: '@Li' });
  await expect.poll(() => mentions.count()).toBe(2);
  expect(await body.getByRole('img', { name: '👍' }).count()).toBe(1);
  await mentions.last().click();
  await page.getByRole('dialog').getByRole('heading', { name: 'Li' }).waitFor();
  const asked = (await service.requests('users/li')).map(({ path }) => path);
  // Avatars may be fetched for either, so they don't count.
  expect(new Set(asked.filter((path) => !path.endsWith('/avatar')))).toEqual(new Set(['users/li2']));
});
