/*
 * Checks what happens inside an open chat: sending, paging, reading, drafts and scrolling. The
 * tests act through the page and, for the other side of a conversation, through the service, and
 * compare texts, sequence numbers and pixel positions. Held requests and outages of the IM server
 * fix the order of events that would otherwise race. Because the list draws just the rows near the
 * view, a check on the whole history goes through loadedTexts, and one on the end of the list
 * through lastTexts.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { test } from '../support/journey';
import { signIn } from '../support/steps';
import {
  distanceToEnd,
  duringOutage,
  field,
  holdRequests,
  loadedTexts,
  log,
  message,
  open,
  row,
  send,
  seqOf,
  start,
  texts,
  topOf,
  unreadOf,
  writeToAnn,
} from './steps';

/**
 * Counts back from the last drawn row, which is the newest message when the list is scrolled to
 * its end.
 */
const lastTexts = async (page: Page, count: number) => (await texts(page)).slice(-count);
const scrollToTop = (page: Page) => log(page).evaluate((list) => list.scrollTo(0, 0));

/** Runs in the page: takes its texts away and puts its own in their place, as a browser that translates does. */
function translate(): void {
  const translateAll = () => {
    // The texts are collected before any is replaced, since taking out the node the walker stands
    // on would end its walk early.
    const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    const texts: Text[] = [];
    while (walker.nextNode()) texts.push(walker.currentNode as Text);
    for (const text of texts) {
      // Skips elements marked as not to be translated, and texts already inside a font element.
      // Without the second check each replacement would trigger the observer again, without end.
      if (!text.parentElement?.translate || text.parentElement.tagName === 'FONT') continue;
      const translated = document.createElement('font');
      translated.append(text.data);
      text.replaceWith(translated);
    }
  };
  // The script runs before the document is parsed, when there is no body to observe yet.
  addEventListener('DOMContentLoaded', () =>
    new MutationObserver(translateAll).observe(document.body, { subtree: true, childList: true, characterData: true }),
  );
}

test('two users write to each other, also across a restart of the IM server', async ({ newProfile, service }) => {
  const [ann, bo] = [await start(await newProfile({ user: 'ann' })), await start(await newProfile({ user: 'bo' }))];
  await open(ann, 'Bo Berg');
  await open(bo, 'Ann Lee');
  await expect.poll(() => ann.title()).toContain('Bo Berg');

  await send(ann, 'hi');
  await message(bo, 'hi').waitFor();
  await send(bo, 'hello');
  await message(ann, 'hello').waitFor();

  const waiting = message(ann, 'written offline');
  await duringOutage(service, [ann, bo], async () => {
    await send(ann, 'written offline');
    await waiting.getByText('Sending').waitFor();
    // Marks the element itself. If the bubble were drawn anew once the message is stored, the mark
    // would be lost, and the check after the outage would fail.
    await waiting.evaluate((bubble) => bubble.setAttribute('data-first-drawn', ''));
    await writeToAnn(service, 'bo', 'sent from the phone');
  });

  for (const page of [ann, bo]) {
    // The offline message comes last although it was written first, because it reaches the server
    // after the one from the phone.
    await expect.poll(() => lastTexts(page, 4)).toEqual(['hi', 'hello', 'sent from the phone', 'written offline']);
  }
  expect(await waiting.getAttribute('data-first-drawn')).toBe('');
  expect(await seqOf(waiting)).toBe(await seqOf(message(bo, 'written offline')));
  await row(bo, 'Ann Lee').getByText('written offline').waitFor();
});

test('a refused message stays through a reconnection, and goes out once when sent again', async ({
  newProfile,
  service,
}) => {
  const owner = await service.signIn('ann');
  await service.call(owner, 'PUT', 'groups/launch/members/bo', { forbidden: 1 });
  const bo = await start(await newProfile({ user: 'bo' }));
  await open(bo, 'Launch');
  await send(bo, 'may I');
  const refusal = message(bo, 'may I').getByText('You are muted, or all members are muted.');
  await refusal.waitFor();

  // Gives the reconnection something to fetch. Once this message shows, the list has been brought
  // up to date and the refusal must still be in it.
  const missed = { from: 'ann', channel_id: 'launch', channel_type: 2, payload: { type: 1, content: 'one moment' } };
  await duringOutage(service, [bo], () => service.message(missed));
  await message(bo, 'one moment').waitFor();
  expect(await refusal.count()).toBe(1);

  await service.call(owner, 'PUT', 'groups/launch/members/bo', { forbidden: 0 });
  await bo.getByRole('button', { name: 'Send again' }).click();
  await bo.getByRole('dialog').getByRole('button').last().click();
  // Sent again, the message moves behind the one that came in between. A second copy in its old
  // place would not fit these two texts.
  await expect.poll(() => lastTexts(bo, 2)).toEqual(['one moment', 'may I']);
  await expect.poll(() => seqOf(message(bo, 'may I'))).not.toBeNull();
});

test('older pages come in without a jump, and the first message can be reached after a reconnection', async ({
  newProfile,
  service,
}) => {
  service.seedMessages({ from: 'ann', channel_id: 'liming', channel_type: 1, count: 100 });
  const ann = await start(await newProfile({ user: 'ann', viewport: { width: 960, height: 600 } }));
  await open(ann, '李明');

  // The row at the edge loses its name line to the page that comes, so its text is what has to stay.
  const edge = log(ann).getByText('Message 71', { exact: true });
  // Holding the page back leaves time to measure the row before anything is put in above it.
  const release = await holdRequests(ann, '**/message/channel/sync');
  await scrollToTop(ann);
  const before = await topOf(edge);
  release();
  await message(ann, 'Message 70').waitFor();
  expect(await topOf(edge)).toBe(before);

  await writeToAnn(service, 'liming', 'are you there');
  await expect.poll(() => unreadOf(ann, '李明')).toBe(1);
  // A message added at the end must not move a reader who has scrolled up, and it stays unread.
  expect(await topOf(edge)).toBe(before);

  // Each try scrolls to the top again, which brings in another page, until the first message is
  // among the drawn rows.
  const reachFirst = () => expect.poll(() => scrollToTop(ann).then(() => texts(ann))).toContain('Message 1');
  await reachFirst();
  const top = await topOf(message(ann, 'Message 1'));
  // Listening starts before the outage, since the request goes out during the reconnection and
  // could be over by the time duringOutage returns.
  const refreshed = ann.waitForResponse('**/message/channel/sync');
  await duringOutage(service, [ann], () => writeToAnn(service, 'liming', 'still there?'));
  await refreshed;
  // The response alone does not mean that the list has been drawn, so the position is read after
  // the list is no longer busy.
  await ann.locator('[aria-busy=false] [data-message-seq]').first().waitFor();
  expect(await topOf(message(ann, 'Message 1'))).toBe(top);

  await ann.getByRole('button', { name: 'Go to the latest message' }).click();
  await message(ann, 'still there?').waitFor();
  await reachFirst();
  // 100 seeded messages and the two written later. A page left out between the oldest and newest
  // rows would make this smaller.
  expect(await loadedTexts(ann)).toHaveLength(102);
});

test('a chat opens at its unread marker, and reading to the end clears the count', async ({ newProfile }) => {
  const ann = await start(await newProfile({ user: 'ann', viewport: { width: 960, height: 600 } }));
  expect(await unreadOf(ann, 'Design')).toBe(30);
  await open(ann, 'Design');
  // What comes into view is read at once, but the low window cannot show all 30, so some have to
  // remain unread.
  await expect.poll(() => unreadOf(ann, 'Design')).toBeLessThan(30);
  expect(await unreadOf(ann, 'Design')).toBeGreaterThan(0);
  // The marker has to sit near the top of the window, with the unread messages below it.
  expect(await topOf(log(ann).getByText('Above are historical messages'))).toSatisfy((top) => top > 56 && top < 300);

  await ann.getByRole('button', { name: 'Go to the latest message' }).click();
  await field(ann).and(ann.locator(':focus')).waitFor();
  await expect.poll(() => unreadOf(ann, 'Design')).toBe(0);
});

test('what is seen while a page is on its way has been read when the user goes on to another chat', async ({
  newProfile,
  service,
}) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  // Visiting Bo first and then Launch leaves Bo's chat loaded but not open, so the next message to
  // him counts as unread.
  for (const name of ['Bo Berg', 'Launch']) await open(ann, name);
  await writeToAnn(service, 'bo', 'one');
  await expect.poll(() => unreadOf(ann, 'Bo Berg')).toBe(1);

  const release = await holdRequests(ann, '**/message/channel/sync');
  // A plain click, because open also waits for a list that is not busy, and the request for it is
  // being held.
  await row(ann, 'Bo Berg').click();
  await message(ann, 'one').waitFor();
  await writeToAnn(service, 'bo', 'two');
  await message(ann, 'two').waitFor();
  await expect.poll(() => unreadOf(ann, 'Bo Berg')).toBe(0);
  // Leaves the chat before the held page is released, so that its late arrival cannot be what
  // marks the messages as read.
  await row(ann, 'Launch').click();
  await release();
  await ann.getByRole('region', { name: 'Launch', exact: true }).waitFor();
  expect(await unreadOf(ann, 'Bo Berg')).toBe(0);
});

test('the field leaves Enter to an input method, and keeps its draft', async ({ newProfile, service }) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  await row(ann, 'Design').focus();
  // The row below Design is Bo Berg's, so the draft typed here belongs to his chat.
  await ann.keyboard.press('ArrowDown');
  await ann.keyboard.press('Enter');
  await expect.poll(() => field(ann).evaluate((element) => element === document.activeElement)).toBe(true);
  await ann.keyboard.type('ni hao');
  // An Enter that is part of composing has to leave the text in the field. Were it sent, the draft
  // checked below would lack its first line.
  await field(ann).dispatchEvent('keydown', { key: 'Enter', isComposing: true });
  await ann.keyboard.press('Shift+Enter');
  await ann.keyboard.type('again');

  await open(ann, 'Launch');
  await row(ann, 'Bo Berg').getByText('[Draft]').waitFor();
  await start(ann);
  await open(ann, 'Bo Berg');
  // innerText may give more than one newline for a single break in an editable field, so their
  // number is left open.
  expect(await field(ann).innerText()).toMatch(/^ni hao\n+again$/);

  await field(ann).press('Enter');
  // The last request has to carry an empty draft, or the sent text would come back as a draft on
  // another load.
  await expect
    .poll(async () => (await service.requests('conversations/bo/1/extra')).at(-1)?.body)
    .toMatchObject({ draft: '' });
  expect(await lastTexts(ann, 1)).toEqual(['ni hao\nagain']);
});

test('a browser that translates the page changes the messages alone', async ({ newProfile, service }) => {
  const ann = await newProfile();
  // Added before the page is loaded, since an init script takes effect from the next navigation
  // on.
  await ann.addInitScript(translate);
  await ann.goto('/');
  await signIn(ann, 'ann');
  await open(ann, 'Bo Berg');
  await ann.keyboard.type('ni hao');
  await open(ann, 'Launch');
  await row(ann, 'Bo Berg').getByText('[Draft]').waitFor();
  await open(ann, 'Bo Berg');
  await field(ann).press('Enter');
  await message(ann, 'ni hao').locator('font').waitFor();
  await row(ann, 'Bo Berg').getByText('[Draft]').waitFor({ state: 'detached' });

  const { message_id } = await writeToAnn(service, 'bo', 'hello');
  await message(ann, 'hello').locator('font').waitFor();
  // By now the text node that the page drew has been replaced, so the new text must not end up in
  // the detached one.
  await service.edit(message_id, { type: 1, content: 'hello all' });
  await message(ann, 'hello all').locator('font').waitFor();
});

test('a burst of messages arrives whole and in order, and the list follows it to the end', async ({
  newProfile,
  service,
}) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  await open(ann, 'Bo Berg');
  service.seedMessages({ from: 'bo', channel_id: 'ann', channel_type: 1, count: 300 });
  await expect.poll(() => lastTexts(ann, 1)).toEqual(['Message 300']);
  await expect.poll(() => unreadOf(ann, 'Bo Berg')).toBe(0);
  // The last message has to lie above the field, not behind it. A field without a box counts as 0,
  // which makes the check fail.
  expect(await topOf(message(ann, 'Message 300'))).toBeLessThan((await topOf(field(ann))) ?? 0);
  // The slice drops the older messages of the chat. The rest must run from Message 1 to Message
  // 300 without a gap or a swap.
  expect((await loadedTexts(ann)).slice(-300)).toEqual(Array.from({ length: 300 }, (_, at) => `Message ${at + 1}`));
});

test('the list stays at its end when the field grows in the frame of a scroll', async ({ newProfile }) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  await open(ann, 'Bo Berg');
  // Less than 2 and not exactly 0, because scrollTop can be a fraction while the two heights are
  // rounded.
  await expect.poll(() => distanceToEnd(ann)).toBeLessThan(2);

  // Three lines are typed and the scroll event is sent in one go, so the list hears of the scroll
  // before the browser has drawn the taller field.
  await field(ann).evaluate(() => {
    for (const command of ['insertText', 'insertParagraph', 'insertText', 'insertParagraph', 'insertText']) {
      document.execCommand(command, false, 'line');
    }
    document.querySelector('[role=log]')?.dispatchEvent(new Event('scroll'));
  });
  await expect.poll(() => distanceToEnd(ann)).toBeLessThan(2);
});
