import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { log, open, start, writeToAnn } from '../chat/steps';
import { attach, PDF } from '../composer/steps';
import { write, writing } from '../mail/composeSteps';
import { openMail } from '../mail/mailSteps';
import { marketEntry, marketPage, openMarkets } from '../market/steps';
import { test } from '../support/journey';
import { button, field, loginForm, logOut, menu, press, shows } from '../support/steps';

async function stay(page: Page): Promise<void> {
  const question = page.getByRole('dialog', { name: 'Leave unfinished work?' });
  await question.waitFor();
  await press(page, 'Stay');
  await question.waitFor({ state: 'detached' });
}

/** From now on, a click on the newest notification is `clickNotification`. */
async function recordNotifications(page: Page): Promise<void> {
  await page.addInitScript(() => {
    class Recorded {
      static permission = 'granted';
      constructor() {
        Object.assign(window, { lastNotification: this });
      }
      close() {}
    }
    Object.assign(window, { Notification: Recorded });
  });
}

async function clickNotification(page: Page): Promise<void> {
  await expect.poll(() => page.evaluate(() => 'lastNotification' in window)).toBe(true);
  await page.evaluate(() => Reflect.get(window, 'lastNotification').onclick());
}

test('neither Back nor a notification drops a filled form, and each way to close it asks the same', async ({
  newProfile,
  service,
}) => {
  const ann = await newProfile({ user: 'ann' });
  await recordNotifications(ann);
  await openMarkets(ann);
  await marketEntry(ann, 'My publications').click();
  await marketPage(ann, 'My publications').getByRole('tab', { name: 'Expert', exact: true }).click();
  await press(ann, 'Publish a new version of Gear Advisor');
  const changelog = field(ann, 'Changelog');
  await changelog.fill('Lighter');

  await ann.evaluate(() => history.back());
  await stay(ann);
  await ann.keyboard.press('Escape');
  await stay(ann);
  await ann.mouse.click(5, 5);
  await stay(ann);
  await press(ann, 'Cancel');
  await stay(ann);
  expect(await changelog.inputValue()).toBe('Lighter');

  await writeToAnn(service, 'bo', 'Have a look');
  await clickNotification(ann);
  await press(ann, 'Leave anyway');
  await log(ann).getByText('Have a look', { exact: true }).waitFor();
  expect(await changelog.count()).toBe(0);
});

test('a mail comes back with the mailbox that the service has taken away', async ({ newProfile, service }) => {
  const ann = await openMail(await newProfile({ user: 'ann' }));
  await write(ann, { To: 'pat@example.test', Message: 'Half a thought' });
  const switchMail = async (mail_on: 0 | 1, seconds: number) => {
    await service.appconfig({ mail_on });
    // The page asks again when it gets the focus, but only once in five seconds.
    await ann.clock.setSystemTime(Date.now() + seconds * 1000);
    await ann.evaluate(() => window.dispatchEvent(new Event('focus')));
    await menu(ann, 'Mail').waitFor({ state: mail_on ? 'visible' : 'detached' });
  };
  await switchMail(0, 60);
  await switchMail(1, 120);
  await menu(ann, 'Mail').click();
  await press(ann, 'Compose');
  expect(await writing(ann, 'Message').inputValue()).toBe('Half a thought');
});

test('signing out asks before it takes an attached file along', async ({ newProfile }) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  await open(ann, 'Launch');
  await attach(ann, PDF);
  await logOut(ann);
  await shows(ann, 'Files attached to a message');
  await stay(ann);
  await ann.keyboard.press('Escape');
  await button(ann, 'Settings').waitFor();
  await ann.getByRole('list', { name: 'Attachments' }).getByText(PDF.name).waitFor();
  await logOut(ann);
  await press(ann, 'Log out anyway');
  await loginForm(ann).waitFor();
});
