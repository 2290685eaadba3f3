/*
 * Checks how the panels beside a chat share its room: which one stands, which one covers the chat
 * and which one makes way, and that drafts, focus and dragged widths survive the change. The page
 * is built with `testPanels`, which registers small panels and puts `emit`, `openIssue` and
 * `breakWebhooks` on the window; through these the tests act for messages and other features.
 * Widths are compared as exact pixels, so a change to the layout's limits has to be made here too.
 */
import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';
import { conversations, open, row, start } from '../chat/steps';
import { journeyWithModule } from '../support/journeyWithModule';
import { button, press, shows } from '../support/steps';
import { buttonIn, chat, chooseInMenu, composerIn, hasFocus, openThread, openThreads, panel } from './steps';

const RAIL_WIDTH = 56;

/**
 * Search is switched on for these tests because two of them open it from a menu or a button.
 */
const test = journeyWithModule(new URL('./testPanels.tsx', import.meta.url), 'testPanels', { messages_search_on: 1 });

/**
 * Widths in these tests leave out the rail: a content width of 1052 sets a viewport of 1108.
 */
const setContentWidth = (page: Page, width: number) => page.setViewportSize({ width: width + RAIL_WIDTH, height: 800 });
/**
 * A hidden element has no box, which gives undefined here, so a comparison with a number fails
 * instead of throwing.
 */
const widthOf = async (element: Locator) => (await element.boundingBox())?.width;
/**
 * `evaluate` passes a single argument into the page, so name and payload travel as one array. The
 * payload has to be serializable.
 */
const emit = (page: Page, name: string, payload: unknown) =>
  page.evaluate(([event, value]) => Reflect.get(window, 'emit')(event, value), [name, payload]);
const preview = (page: Page) => page.getByRole('complementary', { name: 'File preview' });

/**
 * The source channel decides where a reply to the file goes: type 2 with the id of a group, or
 * type 5 with group and thread joined by four underscores.
 */
function fileOf(name: string, sourceChannelId: string, sourceChannelType: number) {
  const message = { messageId: '1', messageSeq: 1, fromUID: 'bo', conversationDigest: `About ${name}` };
  return { url: `https://files.test/${name}`, name, extension: 'zip', sourceChannelId, sourceChannelType, ...message };
}

test('a panel stands beside the chat where there is room, then covers it, then the list makes way', async ({
  newProfile,
}) => {
  const page = await newProfile({ user: 'ann' });
  await setContentWidth(page, 1052);
  await openThreads(page);
  // The width is read once without retrying, so the panel has to be filled first.
  await buttonIn(panel(page), 'Press kit').waitFor();
  expect(await widthOf(chat(page))).toBe(432);
  expect(await button(page, 'Back').count()).toBe(0);

  // One pixel less and chat and panel no longer fit side by side. The panel takes all that the 300
  // pixel list leaves: 1051 - 300 = 751.
  await setContentWidth(page, 1051);
  await composerIn(chat(page)).waitFor({ state: 'hidden' });
  expect(await widthOf(panel(page))).toBe(751);

  // Now the list gives way as well and the panel gets the full 731. Only in this layout is there a
  // Back button, which leads from the chat to the list.
  await setContentWidth(page, 731);
  await conversations(page).waitFor({ state: 'hidden' });
  await expect.poll(() => widthOf(panel(page))).toBe(731);
  await buttonIn(panel(page), 'Close').click();
  await expect.poll(() => hasFocus(button(page, 'Threads'))).toBe(true);
  await press(page, 'Back');
  await conversations(page).waitFor();
});

test('the settings close the threads, keep the focus and give it back, and the row of the open chat gives it to the field', async ({
  newProfile,
}) => {
  const page = await openThreads(await newProfile({ user: 'ann' }));
  await panel(page).waitFor();
  await press(page, 'Chat info');
  const drawer = page.getByRole('dialog', { name: 'Chat info' });
  await expect.poll(() => hasFocus(drawer)).toBe(true);
  expect(await panel(page).count()).toBe(0);

  const [first, last] = [buttonIn(drawer, 'Close'), buttonIn(drawer, 'Delete and leave')];
  // The last button has to be there before the keys are pressed, or Shift+Tab would wrap to a
  // different one.
  await last.waitFor();
  // Focus starts on the drawer itself. Tab enters at the first button, Shift+Tab wraps from there
  // to the last, and Tab wraps round to the first again.
  for (const [key, stop] of [
    ['Tab', first],
    ['Shift+Tab', last],
    ['Tab', first],
  ] as const) {
    await page.keyboard.press(key);
    expect(await hasFocus(stop)).toBe(true);
  }
  await page.keyboard.press('Escape');
  await drawer.waitFor({ state: 'hidden' });
  expect(await hasFocus(button(page, 'Chat info'))).toBe(true);

  await press(page, 'Threads');
  await panel(page).waitFor();
  // Launch is already open, so the click changes no chat and just moves the focus to the message
  // field.
  await row(page, 'Launch').click();
  await expect.poll(() => hasFocus(composerIn(chat(page)))).toBe(true);
});

test('a preview returns to the thread that it covered, and answers in the chat that its file is from', async ({
  newProfile,
}) => {
  const page = await openThreads(await newProfile({ user: 'ann', viewport: { width: 1556, height: 800 } }));
  await openThread(page, 'Press kit');
  // This draft has to outlast the webhook page and both file previews; it is looked for again near
  // the end.
  await composerIn(panel(page)).fill('half a thought');
  await chooseInMenu(page, 'Message push');
  await press(page, 'New webhook');
  // Only who runs the thread's group gets this field.
  await page.getByRole('textbox', { name: 'Avatar URL' }).press('Escape');
  await press(page, 'Back to thread');

  // The file comes from the group, so Reply quotes it in the chat, and the preview has taken the
  // place of the thread panel.
  await emit(page, 'vz:file-preview', fileOf('group.zip', 'launch', 2));
  await buttonIn(preview(page), 'Reply').click();
  await chat(page).getByText('About group.zip').waitFor();
  expect(await panel(page).count()).toBe(0);
  const splitter = page.getByRole('separator', { name: 'Width of the preview' });
  await splitter.hover();
  await page.mouse.down();
  // The list leaves 1556 - 56 - 300 = 1200 pixels. A drag to x = 200 asks for more than that, but
  // the preview stops at 600 and the chat keeps the other 600.
  await page.mouse.move(200, 400);
  await page.mouse.up();
  expect(await widthOf(chat(page))).toBe(600);
  expect(await page.evaluate(() => localStorage['vz-thread-panel-width'])).toBe('600');

  // This file comes from the thread, so Reply brings the panel back next to the preview, and the
  // chat makes way for the two.
  await emit(page, 'vz:file-preview', fileOf('thread.zip', 'launch____press-kit', 5));
  await buttonIn(preview(page), 'thread.zip').waitFor();
  await buttonIn(preview(page), 'Reply').click();
  await panel(page).getByText('About thread.zip').waitFor();
  await chat(page).waitFor({ state: 'hidden' });

  await buttonIn(preview(page), 'Close').click();
  await chat(page).waitFor();
  expect(await composerIn(panel(page)).textContent()).toContain('half a thought');

  // Chosen in the thread's menu, search opens the thread itself as the chat, with the search field
  // beside it.
  await chooseInMenu(page, 'Search chat history');
  await chat(page, 'Press kit').waitFor();
  await page.getByRole('searchbox').waitFor();
});

test('search, summary and issue preview take turns beside a chat', async ({ newProfile }) => {
  const page = await start(await newProfile({ user: 'ann' }));
  await open(page, 'Bo Berg');
  expect(await button(page, 'Threads').count()).toBe(0);
  await press(page, 'Search chat history');
  await page.getByRole('searchbox').waitFor();

  const summary = { channelId: 'bo', channelType: 1, summaryPanelView: 'new' };
  await emit(page, 'vz:toggle-summary-panel', summary);
  // Chen's chat is not the open one, so this event must leave alone the panel that the event for
  // Bo has just opened.
  await emit(page, 'vz:toggle-summary-panel', { ...summary, channelId: 'chen' });
  await shows(page, 'Summary: new');
  expect(await page.getByRole('searchbox').count()).toBe(0);
  // With `forceOpen` the event switches the open panel to another view instead of closing it.
  await emit(page, 'vz:toggle-summary-panel', { ...summary, summaryPanelView: 'history', forceOpen: true });
  await shows(page, 'Summary: history');

  // The call does nothing without an active conversation, so a chat has to be open. That the
  // summary disappears shows that the issue took its place.
  await page.evaluate(() => Reflect.get(window, 'openIssue')());
  await page.getByText('Summary: history').waitFor({ state: 'hidden' });
  await press(page, 'Close the issue');
  await button(page, 'Close the issue').waitFor({ state: 'hidden' });
});

test('a message-push page that breaks costs the thread nothing', async ({ newProfile }) => {
  const page = await openThreads(await newProfile({ user: 'ann' }));
  await openThread(page, 'Release notes');
  await composerIn(panel(page)).fill('half a thought');
  // Registers a webhook panel that throws as soon as it is called, so it has to come before the
  // menu entry that opens it. The way back and the draft must survive the error.
  await page.evaluate(() => Reflect.get(window, 'breakWebhooks')());
  await chooseInMenu(page, 'Message push');
  await press(page, 'Back to thread');
  expect(await composerIn(panel(page)).textContent()).toContain('half a thought');
});

test('a group that the host has linked shows its workspace in the header', async ({ newProfile }) => {
  const page = await start(await newProfile({ user: 'ann' }));
  // The test's host returns a link for Design and null for other groups, which is why Launch has
  // no such button at the end.
  await open(page, 'Design');
  const disclosure = button(page, 'View and manage workspace relation');
  const details = page.getByRole('dialog', { name: 'Workspace relation' });
  await disclosure.click();
  await expect.poll(() => hasFocus(details)).toBe(true);
  await page.keyboard.press('Escape');
  await expect.poll(() => hasFocus(disclosure)).toBe(true);

  // The host's `open` always rejects, so the details have to appear with the failure in them.
  await press(page, 'Open workspace: Trail maps');
  await details.getByText(/^Unable to open the workspace/).waitFor();
  await buttonIn(details, 'Close').click();
  await open(page, 'Launch');
  expect(await disclosure.count()).toBe(0);
});

test('the issue preview is as wide as the user leaves it, and covers a narrow chat', async ({ newProfile }) => {
  const page = await newProfile({ user: 'ann' });
  await setContentWidth(page, 1300);
  await open(await start(page), 'Bo Berg');
  await page.evaluate(() => Reflect.get(window, 'openIssue')());
  const issue = page.getByRole('complementary', { name: 'Task detail · TR-7' });
  const stored = () => page.evaluate(() => localStorage['vz-webhook-issue-preview-panel-width']);
  await expect.poll(() => widthOf(issue)).toBe(750);
  // The initial width is not stored; storing begins with the user's own drag.
  expect(await stored()).toBeUndefined();

  await issue.getByRole('separator').hover();
  await page.mouse.down();
  // The viewport is 1356 wide, so a drag to x = 1300 would leave the issue 56 pixels. It stops at
  // 480, and the chat gets the rest of 1300 - 300 = 1000.
  await page.mouse.move(1300, 400);
  await page.mouse.up();
  expect([await widthOf(issue), await widthOf(chat(page, 'Bo Berg')), await stored()]).toEqual([480, 520, '480']);

  // At this width the chat is hidden and the issue fills 1259 - 300 = 959, whatever width is
  // stored. Escape closes it and uncovers the chat.
  await setContentWidth(page, 1259);
  await chat(page, 'Bo Berg').waitFor({ state: 'hidden' });
  expect(await widthOf(issue)).toBe(959);
  await page.keyboard.press('Escape');
  await chat(page, 'Bo Berg').waitFor();
});
