/*
 * Drives the app mainly by key presses and checks where the focus lands. `go` walks with one key
 * until a target is focused, and after each press `isFocusSeen` asks the page whether the focused
 * element is in view and marked. Waits on `focused(...)` cover the jumps that the app makes by
 * itself, such as the one to the text field after a reply is chosen. The first test goes through a
 * whole chat; the second looks at buttons that disappear when pressed.
 */
import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';
import { distanceToEnd, field, log, message, row, start } from '../chat/steps';
import { PDF, replyBar } from '../composer/steps';
import { handle } from '../mainWindow/steps';
import { hits, keywordField, searchPanel } from '../search/channelSteps';
import { sectionHead, tab } from '../sidebar/steps';
import { test } from '../support/journey';
import { button } from '../support/steps';

/**
 * Puts both conditions on one element, so a wait on it ends when the target itself, not something
 * inside it, has the focus.
 */
const focused = (target: Locator) => target.and(target.page().locator(':focus'));

/** Whether the user can see where the focus is. A field shows its caret, and the edge of a column another colour. */
const isFocusSeen = (page: Page) =>
  page.evaluate(() => {
    const own = document.activeElement ?? document.body;
    const { top, bottom, left, right } = own.getBoundingClientRect();
    // A part inside the window is enough: at a height of 600, an element from 590 to 640 passes
    // and one that begins at 600 doesn't.
    const isInView = bottom > 0 && right > 0 && top < innerHeight && left < innerWidth;
    const isMarked =
      own.matches('input, [contenteditable], hr') ||
      [null, '::after'].some((part) => getComputedStyle(own, part).outlineStyle !== 'none');
    return own !== document.body && isInView && isMarked;
  });

/** Presses the key until the target has the focus, which never gets lost on the way. */
async function go(page: Page, key: 'Tab' | 'Shift+Tab' | 'ArrowDown', target: Locator): Promise<void> {
  // A target that already has the focus takes no press; otherwise 60 presses are allowed before
  // the error names the key and the target.
  for (let stops = 0; (await focused(target).count()) === 0; stops++) {
    if (stops === 60) throw new Error(`${key} doesn't lead to ${target}`);
    await page.keyboard.press(key);
    expect(await isFocusSeen(page), `the focus shows after ${key} no. ${stops + 1} towards ${target}`).toBe(true);
  }
}

/** A page key scrolls for a while, and a menu closes when its message scrolls. */
const standsStill = (page: Page) =>
  log(page).evaluate(async (list) => {
    const frame = () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
    // Ends once the scroll position is the same two animation frames later. At a standstill of
    // 300, `place` goes from -1 to 300 and the next comparison stops the loop.
    for (let place = -1; place !== list.scrollTop; await frame()) place = list.scrollTop;
  });

test('a chat is read, answered, sent a file and searched by the keyboard alone', async ({ newProfile }) => {
  const page = await start(await newProfile({ user: 'ann', viewport: { width: 1200, height: 600 } }));
  const { keyboard } = page;
  await go(page, 'Tab', row(page, 'Design'));
  await go(page, 'ArrowDown', row(page, 'Launch'));
  await keyboard.press('Enter');
  await focused(field(page)).waitFor();
  await log(page).getByRole('group').last().waitFor();

  await go(page, 'Shift+Tab', log(page).getByRole('group').last());
  await keyboard.press('PageUp');
  await expect.poll(() => distanceToEnd(page)).toBeGreaterThan(100);
  await standsStill(page);

  const approval = message(page, 'The store has approved the build. 🚀').getByRole('group').first();
  await go(page, 'Shift+Tab', approval);
  // The first round closes the menu with Escape and proves that the focus returns to the message;
  // the second opens it again and picks the focused Reply.
  for (const answer of ['Escape', 'Enter']) {
    await focused(approval).waitFor();
    await keyboard.press('Shift+F10');
    await focused(page.getByRole('menuitem', { name: 'Reply', exact: true })).waitFor();
    await keyboard.press(answer);
  }
  await replyBar(page).waitFor();
  await focused(field(page)).waitFor();
  await keyboard.type('Good news');

  // The wait has to start before Enter is pressed, or the chooser's event could pass unheard.
  const chooser = page.waitForEvent('filechooser');
  await go(page, 'Tab', button(page, 'Attach files'));
  await keyboard.press('Enter');
  await (await chooser).setFiles([PDF]);
  await page.getByRole('list', { name: 'Attachments' }).getByText(PDF.name).waitFor();
  await focused(field(page)).waitFor();
  await keyboard.press('Enter');
  await log(page).getByRole('button', { name: PDF.name, exact: true }).waitFor();
  await log(page).getByText('Good news').waitFor();
  await focused(field(page)).waitFor();

  // Behind the page's last stop come the browser's own, and then its first.
  await go(page, 'Tab', handle(page, 'navigation'));
  // A bare press, as the focus can be outside the page here and the check in `go` would then fail.
  await keyboard.press('Tab');
  await go(page, 'Tab', button(page, 'Search chat history'));
  await keyboard.press('Enter');
  await focused(keywordField(page)).waitFor();
  await keyboard.type('approved');
  await hits(page).first().waitFor();
  await go(page, 'Tab', searchPanel(page).getByRole('button', { name: 'Locate in chat' }).first());
  await keyboard.press('Enter');
  await approval.waitFor();
  await go(page, 'Shift+Tab', button(page, 'Close search'));
  await keyboard.press('Enter');
  await searchPanel(page).waitFor({ state: 'detached' });
  await focused(button(page, 'Search chat history')).waitFor();
});

test('a button that goes with its press leaves the focus among the chats', async ({ newProfile, service }) => {
  const page = await newProfile({ user: 'chen', viewport: { width: 600, height: 600 } });
  const { keyboard } = page;
  await page.goto('/');
  await tab(page, 'Following').click();
  await button(page, 'New category').waitFor();
  // Delays one GET matching `spaces/` by 500 ms. It is set before the category is made, so that
  // the focus has to reach the new heading even with a late answer.
  await service.fault({ method: 'GET', path: 'spaces/', delayMs: 500, times: 1 });
  await button(page, 'New category').press('Enter');
  await keyboard.type('Trips');
  await keyboard.press('Enter');
  await focused(sectionHead(page, 'Trips')).waitFor();
  await keyboard.press('Shift+F10');
  await page.getByRole('menuitem', { name: 'Delete' }).press('Enter');
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).press('Enter');
  // The heading that had the focus goes with its category, so the focus has to move to a button
  // that still exists.
  await focused(button(page, 'New category')).waitFor();

  await tab(page, 'Recent').click();
  await row(page, 'Design').press('Enter');
  await button(page, 'Back').press('Enter');
  await focused(row(page, 'Design')).waitFor();
});
