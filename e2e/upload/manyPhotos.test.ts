import { log, open, start } from '../chat/steps';
import { attach, PNG } from '../composer/steps';
import { test } from '../support/journey';

test('another chat opens while two windows send more photos than the line can take', async ({
  newProfile,
  service,
}) => {
  const first = await newProfile({ user: 'ann' });
  const second = await first.context().newPage();
  await service.fault({ method: 'PUT', path: 'file/store', delayMs: 60_000 });
  for (const page of [first, second]) {
    await open(await start(page), 'Launch');
    await attach(page, ...Array.from({ length: 7 }, (_, index) => ({ ...PNG, name: `${index}.png` })));
    await page.keyboard.press('Enter');
    await log(page).getByAltText('6.png').waitFor();
  }
  await open(second, 'Design');
});
