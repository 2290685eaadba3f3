/*
 * Walks through the showcase chat, which holds messages of many kinds, and checks that each can be
 * seen and used. The first test goes through KINDS from the newest message to the oldest and
 * collects the text on the way, once for each of two looks. The others open single messages: a
 * chat history with its inner levels, media sent without a size, a file, a review request and a
 * thread notice. They rely on scrollBackTo to bring a message into view before it is used.
 */
import { expect } from 'vitest';
import { topOf } from '../chat/steps';
import { test } from '../support/journey';
import { button } from '../support/steps';
import { hasFocus } from '../threads/steps';
import { card, flow, openShowcase, postToShowcase, scrollBackTo } from './showcaseSteps';

/** From the last message to the first: a selector, or the words in English and in Chinese. */
const KINDS: (string | [english: string, chinese?: string])[] = [
  'img[alt="poster.png"]',
  ['Packing list'],
  ['The week before the opening'],
  ['Tess Vale summarized the chat', 'Tess Vale总结了群聊内容'],
  ['5 of 5'],
  ['777'],
  ['Unknown file', '未知文件'],
  ['end-to-end encryption', '端对端加密'],
  ['took a screenshot', '在聊天中截屏了'],
  ['would like to add'],
  ['Ann Lee invited you to join Acme', 'Ann Lee 邀请加入 Acme'],
  ['Contact card', '个人名片'],
  ['Group chat history', '群的聊天记录'],
  ['The wall texts, ready for proofreading.'],
  ['Access required', '需要访问权限'],
  ['You are invited'],
  ['Planned'],
  ['Dawn to dusk'],
  ['Five large prints of the same view'],
  ['12 River Walk'],
  '[role=timer]',
  'img[src$="route.gif"]',
  'video[poster]',
  'img[alt="noon.png"]',
  ['Good morning!'],
];

test.for([
  { locale: 'en-US', colorScheme: 'light' },
  { locale: 'zh-CN', colorScheme: 'dark' },
] as const)('every kind of message shows something of its own: $locale, $colorScheme', async (look, { newProfile }) => {
  const page = await newProfile({ user: 'sam', ...look });
  // The init script runs in the new document before the page's own scripts, so the theme is
  // already stored when they first read it.
  await page.addInitScript((theme) => sessionStorage.setItem('theme-mode', theme), look.colorScheme);
  await openShowcase(page);
  const seen: string[] = [];
  for (const kind of KINDS) {
    // A plain string is a selector and yields no words. For zh-CN, ['Unknown file', '未知文件'] yields
    // the Chinese text, while ['Planned'] has no second entry and falls back to the English one.
    const words = typeof kind === 'string' ? undefined : (look.locale === 'zh-CN' && kind[1]) || kind[0];
    await scrollBackTo(page, words ? flow(page).getByText(words) : flow(page).locator(String(kind)));
    // Read at each stop and not once at the end, so that cells drawn only while they are near the
    // view are covered too.
    seen.push(await flow(page).innerText());
  }
  const all = seen.join('\n');
  expect(all).not.toContain('4711');
  // A cell that fails is drawn like one of an unknown type, with its number.
  const unshown = [...all.matchAll(/(?:This version can’t show|当前版本).*?(\d+)/g)].map(([, type]) => type);
  // The same cell may be read at several stops, so the numbers are compared as a set. An empty set
  // fails as well, which proves that the message of type 777 did appear.
  expect(new Set(unshown)).toEqual(new Set(['777']));
});

test('a history opens level by level, with a viewer and a file menu of its own above it', async ({ newProfile }) => {
  const page = await openShowcase(await newProfile({ user: 'sam', viewport: { width: 960, height: 600 } }));
  const opener = await scrollBackTo(page, button(page, 'Group chat history'));
  await opener.press('Enter');
  const history = page.getByRole('dialog', { name: 'Group chat history' });

  await history.getByRole('button', { name: 'cover-dusk.png' }).click();
  // Waits until the picture has loaded in the viewer before turning it.
  await page.getByRole('status', { name: 'Image 1 of 1 loaded image' }).waitFor();
  await button(page, 'Rotate').click();
  // Must close the viewer alone, since the next step goes on inside the history beneath it.
  await page.keyboard.press('Escape');

  // Shift+F10 opens the context menu from the keyboard. The Escape on its item must likewise leave
  // the history open.
  await history.getByRole('button', { name: 'print-order.csv' }).press('Shift+F10');
  await page.getByRole('menuitem', { name: 'Save As' }).press('Escape');

  const nested = history.getByRole('button', { name: 'Group chat history' });
  await nested.focus();
  // Measured after the focus call, because focusing can scroll the list.
  const place = await topOf(nested);
  await nested.press('Enter');
  await history.getByText('哑光纸周三能到，来得及。', { exact: true }).waitFor();
  await button(page, 'Back').click();
  await expect.poll(() => hasFocus(nested)).toBe(true);
  // Coming back must restore the scroll position as well as the focus, so that readers find the
  // place they left.
  expect(await topOf(nested)).toBe(place);
  await page.keyboard.press('Escape');
  await expect.poll(() => hasFocus(opener)).toBe(true);
});

test('a picture and a video without a size take that of their file', async ({ newProfile, service }) => {
  await postToShowcase(service, 'tess', { type: 2, name: 'bare', url: 'file/preview/chat/sample/route.gif' });
  await postToShowcase(service, 'tess', { type: 5, url: 'file/preview/chat/sample/sunrise.webm' });
  const page = await openShowcase(await newProfile({ user: 'sam' }));
  // Only the size is compared, as toMatchObject ignores x and y. boundingBox gives null until the
  // picture is there, and the poll goes on until it matches.
  await expect.poll(() => page.getByAltText('bare').boundingBox()).toMatchObject({ width: 240, height: 150 });
  await expect.poll(() => page.locator('video').boundingBox()).toMatchObject({ width: 358, height: 224 });
});

test('a file downloads, a request leads to its review, and a notice to its thread', async ({ newProfile }) => {
  const page = await openShowcase(await newProfile({ user: 'sam' }));
  await (await scrollBackTo(page, card(page, '[Thread] Packing list'))).click();
  await page.getByText('I bring the ladder.').waitFor();
  // The click on the notice led to the thread, so the chat is opened anew for the next steps.
  await openShowcase(page);

  const review = await scrollBackTo(page, button(page, 'Review'));
  // The wait and the click start together, so the new page cannot open before someone listens for
  // it.
  const [reviewPage] = await Promise.all([page.context().waitForEvent('page'), review.click()]);
  await reviewPage.getByText('showcase-1').waitFor();
  await reviewPage.close();

  const file = await scrollBackTo(page, card(page, 'wall-texts.md'));
  const [download] = await Promise.all([page.waitForEvent('download'), file.getByLabel('Download').click()]);
  expect(download.suggestedFilename()).toBe('wall-texts.md');
});
