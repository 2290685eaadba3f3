// Whatever has hung the window is not drawn again by the next start, where nobody has asked for it.
import { setTimeout as pause } from 'node:timers/promises';
import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';
import { open, row } from '../chat/steps';
import { mail, mails, reader } from '../mail/mailSteps';
import { frontWindow, startSignedIn } from '../shell/steps';
import type { DesktopProgram } from '../support/DesktopProgram';
import { test } from '../support/desktop';
import { mainWindow, menu } from '../support/steps';
import { answersAtOnce, honestSticker, LONG_JOURNEY_MS, plays, postStickers } from './steps';

const LUNCH = 'Lunch at half past twelve?';

/** Stands for a fault that nobody knows yet: the page never gets past drawing these words, or what is so. */
function hangAt(page: Page, words: string, panes = '[role=log], .vz-mail-body'): Promise<void> {
  return page.evaluate(
    ([text = '', selector = '']) => {
      new MutationObserver(() => {
        const drawn = [...document.querySelectorAll(selector)];
        if (!drawn.some(({ textContent }) => textContent?.includes(text))) return;
        console.log('hangs');
        for (;;);
      }).observe(document, { subtree: true, childList: true, characterData: true });
    },
    [words, panes],
  );
}

async function clickAndHang(page: Page, target: Locator): Promise<void> {
  const hangs = page.waitForEvent('console', (message) => message.text() === 'hangs');
  // The driver would click again as soon as the page is back.
  await target.evaluate((element: HTMLElement) => void setTimeout(() => element.click()));
  await hangs;
}

async function startAtRecent(desktop: DesktopProgram): Promise<Page> {
  const page = await startSignedIn(desktop, 'ann');
  await page.getByRole('tab', { name: /^Recent/ }).click();
  return page;
}

/** A program that is killed within a second of the sign-in would forget it. */
async function restartAtRecent(desktop: DesktopProgram): Promise<Page> {
  await startAtRecent(desktop);
  await desktop.quit();
  return desktop.start();
}

test('a chat that hangs the window stays closed at the next start, and can be hidden', {
  timeout: LONG_JOURNEY_MS,
}, async ({ desktop }) => {
  const first = await restartAtRecent(desktop);
  await hangAt(first, LUNCH);
  await clickAndHang(first, row(first, 'Bo Berg'));
  await desktop.kill();

  const second = await desktop.start();
  await mainWindow(second).waitFor();
  await hangAt(second, LUNCH);
  await open(second, 'Launch');
  await row(second, 'Bo Berg').click({ button: 'right' });
  await second.getByRole('menuitem', { name: 'Hide chat' }).click();
  await row(second, 'Bo Berg').waitFor({ state: 'detached' });
});

test('who starts the program while its window hangs gets one that answers', { timeout: LONG_JOURNEY_MS }, async ({
  desktop,
}) => {
  const page = await startAtRecent(desktop);
  await hangAt(page, LUNCH);
  await clickAndHang(page, row(page, 'Bo Berg'));
  const comesBack = page.waitForEvent('crash').then(() => page.waitForEvent('load'));
  expect(await desktop.launch()).toBe(0);
  await comesBack;
  await expect.poll(() => frontWindow(desktop)).toContain('Chats');
});

test('a mail that hangs the window opens by itself no more, until it was read', { timeout: LONG_JOURNEY_MS }, async ({
  desktop,
}) => {
  const newest = 'Map tiles stay grey in the valley';
  const first = await restartAtRecent(desktop);
  await hangAt(first, 'since the update');
  await clickAndHang(first, menu(first, 'Mail'));
  // Nobody gives a window up sooner. Until then another one may just be drawing the same mail.
  await pause(1000);
  await desktop.kill();

  const second = await desktop.start();
  await menu(second, 'Mail').click();
  await second.getByText('Select a message').waitFor();
  await mails(second).nth(1).click();
  await mail(second, newest).click();
  await reader(second, newest).getByText('since the update').waitFor();
  // The words are in the page before they are drawn.
  await menu(second, 'Chats').click();
  await desktop.kill();

  const third = await desktop.start();
  await menu(third, 'Mail').click();
  await reader(third, newest).getByText('since the update').waitFor();
});

test('no sticker needs to be remembered: the next start shows their chat and answers', {
  timeout: LONG_JOURNEY_MS,
}, async ({ desktop, service }) => {
  await postStickers(service);
  const first = await restartAtRecent(desktop);
  await open(first, 'Reference');
  await desktop.kill();

  const second = await desktop.start();
  await open(second, 'Reference');
  await answersAtOnce(second);
  await plays(honestSticker(second));
});
