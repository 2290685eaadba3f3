/*
 * Checks where a chat's list of messages stands: rows must not move under a reader while pages
 * load, heights change or messages arrive, a list at its end has to stay there, and what is new,
 * quoted or mentioned has to come into view and counts as read only when it could be seen. The
 * messages and the read state are prepared through the service before the chat is opened, since
 * they decide where it opens. Positions are then compared with `topOf` before and after an event,
 * or with `distanceToEnd`, where less than two pixels counts as the end. Held requests and faults
 * stretch the moments in between.
 */
import { cardPayload } from '@service/bots/pilotCards';
import { WORKSHOP } from '@service/sample/sampleIds';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { type JsonObject, StreamFlag } from '@/imClient/frames';
import { OPS } from '../cards/steps';
import {
  connected,
  distanceToEnd,
  field,
  holdRequests,
  log,
  message,
  open,
  row,
  send,
  start,
  texts,
  topOf,
  unreadOf,
  writeToAnn,
} from '../chat/steps';
import { PNG, paste } from '../composer/steps';
import { choose } from '../sidebar/steps';
import { test } from '../support/journey';
import type { Service } from '../support/profile';
import { button, press, shows } from '../support/steps';
import { highlighted, isWhollyInView, quote, quoting, SHOWCASE, sayInShowcase } from './viewSteps';

/**
 * The button's name. The tests also take its absence as a sign that nothing new waits below the
 * reader.
 */
const TO_LATEST = 'Go to the latest message';

/** Rows of very different heights, so that no estimate fits. */
function seedUneven(service: Service, first: number, last: number): void {
  // `at` counts from 1, so the first message gets the number `first`.
  const payload = (at: number) => {
    const number = first + at - 1;
    // Only multiples of 7 grow, by the remainder of their division by 5: number 7 gets two more
    // paragraphs, 14 four, 21 one, and 35 none.
    return { type: 1, content: `Message ${number}${'\n\nand more'.repeat(number % 7 === 0 ? number % 5 : 0)}` };
  };
  // Both ends are included: 11 to 500 makes 490 messages.
  service.seedMessages({ from: 'sam', ...SHOWCASE, count: last - first + 1, payload });
}

/**
 * Marks the chat as read through the service, without a page of that user. Messages written before
 * the call are old to the user and those after it are new, so its place among the writes decides
 * where the chat opens.
 */
async function readAllOfShowcase(service: Service, user: string): Promise<void> {
  await service.call(await service.signIn(user), 'PUT', 'conversation/clearUnread', { ...SHOWCASE, unread: 0 });
}

/** Scrolls step by step, and answers the furthest that a text ever stood from where the steps should have put it. */
function scrollAndWatch(page: Page, step: number, untilText: string) {
  // The whole loop runs inside the page, so that each step is measured in the very next frames and
  // no round trip to the test gives the list time to put itself right.
  return log(page).evaluate(
    async (list, { step, untilText }) => {
      // The animation frame's callback runs before the frame is painted and the timeout after it,
      // so whoever waits for this sees what the user sees.
      const painted = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
      const drawn = () => [...list.querySelectorAll('.vz-msg-text')];
      const seen = { slip: 0, rows: 0 };
      // Stops as soon as the wanted text is drawn, in view or not. If it never is, the loop runs
      // until the test times out.
      while (!drawn().some((text) => text.textContent === untilText)) {
        const middle = list.getBoundingClientRect().top + list.clientHeight / 2;
        // Watches the first text that reaches below the middle of the view, as one near an edge
        // could leave it with the step and no longer be drawn.
        const watched = drawn().find((text) => text.getBoundingClientRect().bottom > middle);
        const before = list.scrollTop;
        const top = watched?.getBoundingClientRect().top ?? 0;
        list.scrollTop += step;
        // Works with the distance really scrolled, since the browser stops at the ends of the
        // list. With a step of 240 but only 100 left, a text at 500 is expected at 400.
        const expected = top - (list.scrollTop - before);
        // Looks at two frames, as a row may be measured in the first and the list corrected in the
        // second.
        for (let frame = 0; frame < 2; frame++) {
          await painted();
          // A text that was removed meanwhile reports a top of 0, and if none was found, 0 takes
          // the place of both tops. In either case the result is generally a large slip, so a list
          // that draws nothing doesn't pass unnoticed.
          seen.slip = Math.max(seen.slip, Math.abs((watched?.getBoundingClientRect().top ?? 0) - expected));
          seen.rows = Math.max(seen.rows, list.querySelectorAll('[data-locate-message-row]').length);
        }
      }
      return seen;
    },
    { step, untilText },
  );
}

test('a quote leads far back, and paging from there to the end moves no row', async ({ newProfile, service }) => {
  seedUneven(service, 1, 9);
  // Sent on its own and not seeded, because the quote needs the answer of the service to this very
  // message.
  const tenth = await sayInShowcase(service, 'sam', 'Message 10');
  seedUneven(service, 11, 500);
  await sayInShowcase(service, 'sam', 'as I said', quoting(tenth, 'Message 10'));
  await readAllOfShowcase(service, 'tess');
  // The service now refuses what tess writes, so `may I` stays in her list as a failed message,
  // marked by an alert.
  await service.call(await service.signIn('sam'), 'PUT', `groups/${SHOWCASE.channel_id}/members/tess`, {
    forbidden: 1,
  });
  const tess = await start(await newProfile({ user: 'tess' }));
  await open(tess, 'Showcase');
  await send(tess, 'may I');
  await message(tess, 'may I').getByRole('alert').waitFor();

  const place = await topOf(message(tess, 'may I'));
  // Keeps the page around the quoted message from arriving, so that the state of loading can be
  // looked at for as long as needed.
  const release = await holdRequests(tess, '**/message/channel/sync');
  await quote(tess, 'Message 10').click();
  await shows(tess, 'Loading…');
  // Until the page arrives, the list stays where the click was made.
  expect(await topOf(message(tess, 'may I'))).toBe(place);
  release();
  await highlighted(tess).getByText('Message 10', { exact: true }).waitFor();
  expect(await isWhollyInView(message(tess, 'Message 10'))).toBe(true);
  await highlighted(tess).waitFor({ state: 'detached' });
  expect(await tess.getByText('Loading…').count()).toBe(0);

  const down = await scrollAndWatch(tess, 240, 'Message 500');
  // Two pixels are left for rounding. The number of rows shows that the list draws a part of the
  // 500 messages at a time and takes away what lies far off.
  expect(down.slip).toBeLessThanOrEqual(2);
  expect(down.rows).toBeLessThan(60);

  // Goes away from the end first, so that there is something to jump over.
  await log(tess).evaluate((list) => list.scrollBy(0, -2000));
  await press(tess, TO_LATEST);
  await expect.poll(() => distanceToEnd(tess)).toBeLessThan(2);
  // The failed message must still stand last after the list has been far back and has returned.
  await expect.poll(async () => (await texts(tess)).slice(-2)).toEqual(['as I said', 'may I']);
  await button(tess, TO_LATEST).waitFor({ state: 'detached' });
});

test('a photo that takes long to send takes nobody along who has gone on reading', async ({ newProfile, service }) => {
  const tenth = await sayInShowcase(service, 'sam', 'Message 10');
  seedUneven(service, 11, 100);
  await sayInShowcase(service, 'sam', 'as I said', quoting(tenth, 'Message 10'));
  await readAllOfShowcase(service, 'tess');
  const tess = await start(await newProfile({ user: 'tess' }));
  await open(tess, 'Showcase');
  /** Within a text, it has to be stored before the message shows. */
  async function sendPhoto(text: string, meanwhile?: () => Promise<unknown>): Promise<void> {
    // Holds the upload, so that the message stays under way until `release` is called.
    const release = await holdRequests(tess, '**/file/store/**');
    await field(tess).fill(text);
    await paste(tess, { file: PNG });
    await field(tess).getByRole('img').waitFor();
    // So near the end, the emptied field gives the list more room than lies below, and the browser pushes it back.
    await log(tess).hover();
    await tess.mouse.wheel(0, -10);
    await expect.poll(() => distanceToEnd(tess)).toBeGreaterThan(5);
    await field(tess).press('Enter');
    // Runs between Enter and the end of the upload, the time in which the user may have gone on to
    // read elsewhere.
    await meanwhile?.();
    release();
    // Awaited in the row of the sidebar, since the list may stand far from the end and not draw
    // the message.
    await row(tess, 'Showcase').getByText(text).waitFor();
    // An answer follows each photo, so that a list which wrongly believes itself at the end would
    // give itself away by following it.
    await sayInShowcase(service, 'sam', `${text}, nice`);
    await row(tess, 'Showcase').getByText('nice').waitFor();
  }

  // Jumps to an old message while the photo is on its way; neither the photo nor the answer may
  // pull the list back.
  await sendPhoto('The view', async () => {
    await quote(tess, 'Message 10').click();
    await highlighted(tess).getByText('Message 10', { exact: true }).waitFor();
  });
  expect(await isWhollyInView(message(tess, 'Message 10'))).toBe(true);

  // Nobody has scrolled meanwhile, so here the list does have to go along to the end.
  await sendPhoto('The hut');
  await message(tess, 'The hut, nice').waitFor();
  await expect.poll(() => distanceToEnd(tess)).toBeLessThan(2);

  await sendPhoto('The pass');
  await message(tess, 'The pass, nice').waitFor();
  await expect.poll(() => distanceToEnd(tess)).toBeLessThan(2);

  await sendPhoto('The lake', async () => {
    // The wheel acts on what lies under the pointer, so the pointer is put over the list first.
    await log(tess).hover();
    await tess.mouse.wheel(0, -900);
    await expect.poll(() => distanceToEnd(tess)).toBeGreaterThan(600);
  });
  expect(await distanceToEnd(tess)).toBeGreaterThan(600);
});

test('scrolling up through pages that were never measured moves no row, and the chat reopens there in the next frame', async ({
  newProfile,
  service,
}) => {
  seedUneven(service, 1, 200);
  // Gives tess a second chat, under the name of Sam Rivers, to go to and come back from.
  await service.message({ from: 'sam', channel_id: 'tess', channel_type: 1, payload: { type: 1, content: 'hi' } });
  await readAllOfShowcase(service, 'tess');
  const tess = await start(await newProfile({ user: 'tess' }));
  await open(tess, 'Showcase');
  expect(await distanceToEnd(tess)).toBeLessThan(2);

  // A negative step scrolls up, into rows whose heights the list can only have estimated before
  // they are drawn.
  expect((await scrollAndWatch(tess, -170, 'Message 60')).slip).toBeLessThanOrEqual(2);
  const read = log(tess).getByText('Message 75', { exact: true });
  const place = await topOf(read);

  // As a picture or a formula does that comes late, above the view and at its upper edge.
  await log(tess).evaluate((list) => {
    const { top } = list.getBoundingClientRect();
    // Takes each drawn message that begins above the upper edge, also the one that the edge cuts
    // through. Each grows by 90 pixels, which would push the text being read down if the list
    // didn't scroll by the same amount.
    const above = [...list.querySelectorAll('article')].filter((drawn) => drawn.getBoundingClientRect().top < top);
    for (const grown of above) grown.style.paddingTop = '90px';
    return new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  });
  expect(await topOf(read)).toBe(place);
  await log(tess).evaluate((list) => {
    for (const grown of list.querySelectorAll('article')) grown.style.paddingTop = '';
    return new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  });

  // Measured once more after the padding is gone, as this is the place that the chat has to come
  // back to.
  const left = await topOf(read);
  await open(tess, 'Sam Rivers');
  // No page can arrive before `release`, so what shows after the click comes from what the window
  // has kept.
  const release = await holdRequests(tess, '**/message/channel/sync');
  // Clicks and waits for one frame inside the page; a click from the test would allow the list
  // several frames to find its place.
  await row(tess, 'Showcase').evaluate((button: HTMLElement) => {
    button.click();
    return new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  });
  expect(await topOf(read)).toBe(left);
  release();
  // The list is no longer busy once the held answer has been worked in, and that must not move the
  // rows either.
  await expect.poll(() => log(tess).getAttribute('aria-busy')).toBe('false');
  expect(await topOf(read)).toBe(left);

  // Whoever sends something wants to see it, so this does lead from far back to the end.
  await send(tess, 'back to now');
  await expect.poll(async () => (await texts(tess)).at(-1)).toBe('back to now');
});

/** Taller than any window of the journeys. */
const LONG_ANSWER = Array.from({ length: 60 }, (_, at) => `- Step ${at + 1}`).join('\n');

test('whoever reads a long answer stays there, whatever is written meanwhile and after a look into another chat', async ({
  newProfile,
  service,
}) => {
  await service.message({ from: 'sam', channel_id: 'tess', channel_type: 1, payload: { type: 1, content: 'hi' } });
  await sayInShowcase(service, 'sam', 'how do I do it?');
  await sayInShowcase(service, 'helper', LONG_ANSWER);
  await readAllOfShowcase(service, 'tess');
  const tess = await start(await newProfile({ user: 'tess' }));
  await open(tess, 'Showcase');
  // Only its first lines show.
  const question = message(tess, 'how do I do it?');
  await log(tess)
    .getByText('Step 4', { exact: true })
    .evaluate((line) => {
      // Scrolls until the top of step 4 meets the lower edge of the list: with the line at 300 and
      // the edge at 900, by 600 upwards. Three steps of the answer remain in view.
      const list = line.closest('[role=log]');
      list?.scrollBy(0, line.getBoundingClientRect().top - list.getBoundingClientRect().bottom);
    });
  const first = await topOf(question);
  await open(tess, 'Sam Rivers');
  await open(tess, 'Showcase');
  // The place has to be kept by pixels and not by message, since a single message fills more than
  // the view.
  expect(await topOf(question)).toBe(first);

  await log(tess).press('End');
  await expect.poll(() => distanceToEnd(tess)).toBeLessThan(2);
  await log(tess).hover();
  await tess.mouse.wheel(0, -250);
  const read = log(tess).getByText('Step 45', { exact: true });
  // Waits for the exact distance, so that the wheel's scrolling has come to rest before the place
  // is measured.
  await expect.poll(() => distanceToEnd(tess)).toBe(250);
  const place = await topOf(read);

  const param = { ...SHOWCASE, from_uid: 'helper', from_name: 'Helper' };
  await service.command({ to: 'tess', cmd: 'typing', param });
  await log(tess)
    .getByRole('img', { name: /Helper/ })
    .last()
    .waitFor();
  // Lets two frames pass, so that the row of the typing bot has been laid out and could have moved
  // the list.
  await tess.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve))));
  // Somebody typing is no message yet: it moves nothing and brings up no button.
  expect([await topOf(read), await button(tess, TO_LATEST).count()]).toEqual([place, 0]);
  // One message comes from the bot and one from tess herself on another device. Even her own takes
  // her nowhere if it wasn't sent in this window.
  for (const [from, content] of [
    ['helper', 'And that was all.'],
    ['tess', 'thanks, from the phone'],
  ] as const) {
    const below = await distanceToEnd(tess);
    await sayInShowcase(service, from, content);
    // The end has moved further away, which proves that the message stands in the list before the
    // place is compared.
    await expect.poll(() => distanceToEnd(tess)).toBeGreaterThan(below);
    await button(tess, TO_LATEST).waitFor();
    expect(await topOf(read)).toBe(place);
  }
  // Now nothing is unread any more, and still the chat has to reopen at the place where she was
  // reading and not at its end.
  await readAllOfShowcase(service, 'tess');
  await expect.poll(() => unreadOf(tess, 'Showcase')).toBe(0);
  await open(tess, 'Sam Rivers');
  await open(tess, 'Showcase');
  expect(await topOf(read)).toBe(place);

  // Whoever sees the newest message has got to the end, though not to the last pixel.
  await press(tess, TO_LATEST);
  await expect.poll(() => distanceToEnd(tess)).toBeLessThan(2);
  await log(tess).hover();
  await tess.mouse.wheel(0, -40);
  await expect.poll(() => distanceToEnd(tess)).toBe(40);
  await open(tess, 'Sam Rivers');
  // Comes while the chat is closed. The place 40 pixels above the end was as good as the end, so
  // the chat opens at the new end and not at the old place.
  await sayInShowcase(service, 'tess', 'on my way');
  await row(tess, 'Showcase').getByText('on my way').waitFor();
  await open(tess, 'Showcase');
  expect(await distanceToEnd(tess)).toBeLessThan(2);
});

test('a run of replies unfolds only around the one that is being read, which stays in place', async ({
  newProfile,
  service,
}) => {
  seedUneven(service, 1, 20);
  await sayInShowcase(service, 'sam', 'how do I do it?');
  // Two replies of the bot in a row make a run, which the list folds behind a button.
  for (const said of ['Let me look', 'Found it']) await sayInShowcase(service, 'helper', said);
  await readAllOfShowcase(service, 'tess');
  const tess = await start(await newProfile({ user: 'tess' }));
  await open(tess, 'Showcase');
  const run = log(tess).getByRole('button', { name: /discussion/i });
  const scroll = (by: number) => log(tess).evaluate((list, top) => list.scrollBy(0, top), by);
  // The answer mostly comes before the page has drawn again, and takes nobody back.
  await scroll(-60);
  await sayInShowcase(service, 'helper', LONG_ANSWER);
  await expect.poll(() => distanceToEnd(tess)).toBeGreaterThan(600);
  // The long answer has arrived, but the reader stands above it, so the run stays folded.
  expect(await run.getAttribute('aria-expanded')).toBe('false');

  // Now the reader goes down into the answer, with the question still in view.
  await scroll(400);
  const read = log(tess).getByText('Step 5', { exact: true });
  const place = await topOf(read);
  expect(await isWhollyInView(message(tess, 'how do I do it?'))).toBe(true);
  await sayInShowcase(service, 'helper', 'And that was all.');
  // The answer is no longer the last of its run, and folding it would take away what is being
  // read. So the run unfolds, and step 5 must not move.
  await expect.poll(() => run.getAttribute('aria-expanded')).toBe('true');
  expect(await topOf(read)).toBe(place);
});

test('a chat opens at what is new, also below a long message', async ({ newProfile, service }) => {
  await sayInShowcase(service, 'sam', LONG_ANSWER);
  await readAllOfShowcase(service, 'tess');
  // Written after the chat was marked as read, so this alone is new, below an answer that is
  // taller than the window.
  await sayInShowcase(service, 'sam', 'any questions?');
  const tess = await start(await newProfile({ user: 'tess' }));
  await open(tess, 'Showcase');
  await expect.poll(() => unreadOf(tess, 'Showcase')).toBe(0);
  expect(await isWhollyInView(message(tess, 'any questions?'))).toBe(true);
});

test('a card that grows below what is new or was found leaves that in view', async ({ newProfile, service }) => {
  const say = (content: string, more?: JsonObject) =>
    service.message({ from: 'tom', ...OPS, payload: { type: 1, content, ...more } });
  service.seedMessages({ from: 'tom', ...OPS, count: 40 });
  const found = await say('is it out?');
  // Everything up to `is it out?` is read, which makes the message that quotes it the first new
  // one.
  await service.call(await service.signIn('ivy'), 'PUT', 'conversation/clearUnread', { ...OPS, unread: 0 });
  await say('it is', quoting(found, 'is it out?'));
  const body = Array.from({ length: 40 }, (_, at) => ({ type: 'TextBlock', text: `Step ${at + 1}` }));
  // The card stands last and has forty lines, so it grows a lot once it is drawn.
  await service.message({ from: WORKSHOP.pilot, ...OPS, payload: cardPayload('Forty steps', { body }) });
  const ivy = await start(await newProfile({ user: 'ivy' }));

  for (const text of ['it is', 'is it out?']) {
    // Holds back the code that draws cards, so that the card first shows as a short text and grows
    // only after the chat has found its place.
    const release = await holdRequests(ivy, '**/assets/renderZunoCard*');
    await open(ivy, 'Ops');
    // The first round stays where the chat opens, at what is new; the second goes on to the quoted
    // message.
    if (text === 'is it out?') await quote(ivy, text).click();
    await log(ivy).getByText('Forty steps').waitFor();
    // Both messages stand so near the end that the list is also at its end. If it stuck to that
    // end while the card grows, they would be pushed out of the view.
    await expect.poll(() => distanceToEnd(ivy)).toBeLessThan(2);
    release();
    await log(ivy).locator('.ac-adaptiveCard').waitFor();
    expect(await isWhollyInView(message(ivy, text))).toBe(true);
    // A new page hasn't loaded the code for cards yet, so the second round can hold it back again.
    await ivy.reload();
    await connected(ivy);
  }
});

test('whoever sees the end of a chat that has opened at what is new keeps it in view', async ({
  newProfile,
  service,
}) => {
  await service.message({ from: 'sam', channel_id: 'tess', channel_type: 1, payload: { type: 1, content: 'hi' } });
  seedUneven(service, 1, 40);
  await readAllOfShowcase(service, 'tess');
  const tess = await start(await newProfile({ user: 'tess' }));
  // The parts of one streamed message share the `stream_no` and are ordered by `stream_seq`; the
  // flag says that more is to come.
  const streamed = (content: string, stream_seq: number) => {
    const stream = { stream_no: 'steps', stream_seq, stream_flag: StreamFlag.running };
    return service.message({ from: 'helper', ...SHOWCASE, payload: { type: 1, content }, ...stream });
  };
  // Looked up anew at each use, so it means whatever message is the last one at that moment.
  const last = log(tess).getByRole('article').last();
  const isAtEnd = () => expect.poll(() => distanceToEnd(tess)).toBeLessThan(2);

  await sayInShowcase(service, 'sam', 'any questions?');
  await open(tess, 'Showcase');
  await isAtEnd();
  // Something that has come late takes all the room that was left.
  const lastRead = log(tess).locator('.vz-flow__row').filter({ hasText: 'Message 40' });
  // The height between the upper edge of the list and the last message already read, which is how
  // far the new one can grow before that row is pushed out at the top.
  const room = ((await topOf(lastRead)) ?? 0) - ((await topOf(log(tess))) ?? 0);
  await last.evaluate((grown, px) => Object.assign(grown.style, { paddingTop: `${px}px` }), room);
  await isAtEnd();
  // Done with the keyboard, so that no pointer scrolls the list on the way to the menu.
  await last.getByRole('group').first().press('Shift+F10');
  await tess.getByRole('menuitem', { name: 'React' }).press('Enter');
  await tess.getByRole('dialog', { name: 'React' }).getByRole('button').first().press('Enter');
  // The reaction adds to the height of the last message, and the end has to follow.
  await last.getByRole('button', { pressed: true }).waitFor();
  await isAtEnd();

  await open(tess, 'Sam Rivers');
  // The first part comes while the chat is closed and the rest when it is open, so the new message
  // at which the chat opened grows far beyond the window.
  await streamed('- Step 0\n', 0);
  await open(tess, 'Showcase');
  await isAtEnd();
  await streamed(LONG_ANSWER, 1);
  await log(tess).getByText('Step 60', { exact: true }).waitFor();
  await isAtEnd();

  await open(tess, 'Sam Rivers');
  const { message_id } = await sayInShowcase(service, 'sam', 'at work');
  await open(tess, 'Showcase');
  await isAtEnd();
  // An edit makes a message that was short at the opening taller than the window.
  await service.edit(message_id, { type: 1, content: `${LONG_ANSWER}\n- Done` });
  await log(tess).getByText('Done', { exact: true }).waitFor();
  await isAtEnd();

  await open(tess, 'Sam Rivers');
  // Takes the first 14 steps, and the window is then made lower, so this time it is the view that
  // shrinks and not a row that grows.
  await sayInShowcase(service, 'sam', LONG_ANSWER.slice(0, LONG_ANSWER.indexOf('- Step 15')));
  await open(tess, 'Showcase');
  await isAtEnd();
  await tess.setViewportSize({ width: 1200, height: 500 });
  await isAtEnd();
});

test('a quote leads to the very reply of a bot, though many others stand around it and none was loaded', async ({
  newProfile,
  service,
}) => {
  const replies = [];
  for (let at = 1; at <= 40; at++) replies.push(await sayInShowcase(service, 'helper', `Reply ${at}`));
  // A hundred later messages keep the replies out of what the chat loads when it opens.
  seedUneven(service, 1, 100);
  // The item at index 20 is the reply with number 21, as the texts count from 1.
  const [quoted] = replies.slice(20);
  if (quoted) await sayInShowcase(service, 'sam', 'as it said', quoting(quoted, 'Reply 21'));
  await readAllOfShowcase(service, 'tess');
  const tess = await start(await newProfile({ user: 'tess' }));
  await open(tess, 'Showcase');
  await quote(tess, 'Reply 21').click();
  await highlighted(tess).getByText('Reply 21', { exact: true }).waitFor();
  await expect.poll(() => isWhollyInView(message(tess, 'Reply 21'))).toBe(true);
});

test('a list at its end stays there while its rows grow and while somebody writes and erases', async ({
  newProfile,
  service,
}) => {
  await readAllOfShowcase(service, 'sam');
  const sam = await start(await newProfile({ user: 'sam' }));
  // The code that sets formulas arrives only after the chat has opened, so the last row changes
  // its height while the list already stands at its end.
  const release = await holdRequests(sam, '**/assets/mathSteps*');
  await sayInShowcase(service, 'sam', '$$\\sum_{k=1}^{n} \\frac{1}{\\frac{k}{2}}$$');
  await open(sam, 'Showcase');
  release();
  await log(sam).locator('.katex').last().waitFor();
  await expect.poll(() => distanceToEnd(sam)).toBeLessThan(2);

  await sam.setViewportSize({ width: 960, height: 600 });
  await expect.poll(() => distanceToEnd(sam)).toBeLessThan(2);
  // Writing and erasing can change the height of the composer and so that of the list, which must
  // not bring it off its end.
  await field(sam).press('a');
  await field(sam).press('Backspace');
  expect(await distanceToEnd(sam)).toBeLessThan(2);
  expect(await button(sam, TO_LATEST).count()).toBe(0);
});

test('a window that is made taller shows the rows above at once', async ({ newProfile, service }) => {
  seedUneven(service, 1, 100);
  await readAllOfShowcase(service, 'tess');
  const tess = await newProfile({ user: 'tess' });
  // The size is set before the chat opens, so that the first rows are chosen for a view of 800.
  await tess.setViewportSize({ width: 1200, height: 800 });
  await open(await start(tess), 'Showcase');
  const blankAbove = () =>
    log(tess).evaluate((list) => {
      // The gap between the upper edge of the list and its first drawn message, or 0 if that one
      // reaches above the edge. It is also 0 when no message is drawn at all.
      const first = list.querySelector('article')?.getBoundingClientRect().top ?? 0;
      return Math.max(0, first - list.getBoundingClientRect().top);
    });
  // Goes back to 800 in between, so that the last step has to fill a far larger room at once.
  for (const height of [1400, 800, 2160]) {
    await tess.setViewportSize({ width: 1200, height });
    await expect.poll(blankAbove).toBe(0);
    await expect.poll(() => distanceToEnd(tess)).toBeLessThan(2);
  }
});

test('nothing is read while the window has no focus, and all once it has, also while a bot types', async ({
  newProfile,
  service,
}) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  await open(ann, 'Bo Berg');
  await expect.poll(() => unreadOf(ann, 'Bo Berg')).toBe(0);
  const clears = async () => (await service.requests('conversation/clearUnread')).map(({ body }) => body);
  // Puts a function of its own on the document, which hides the built-in one of its prototype, so
  // the page believes that its window has lost the focus.
  await ann.evaluate(() => Object.assign(document, { hasFocus: () => false }));

  await writeToAnn(service, 'bo', 'one');
  await expect.poll(() => unreadOf(ann, 'Bo Berg')).toBe(1);
  // Taken while the first message is already waiting unread, so that any read mark sent from here
  // on shows up as a difference.
  const before = await clears();
  await writeToAnn(service, 'bo', 'two');
  await writeToAnn(service, 'bo', 'three');
  const param = { channel_id: 'bo', channel_type: 1, from_uid: 'helper', from_name: 'Helper' };
  await service.command({ to: 'ann', cmd: 'typing', param });
  await log(ann)
    .getByRole('img', { name: /Helper/ })
    .last()
    .waitFor();
  await expect.poll(() => unreadOf(ann, 'Bo Berg')).toBe(3);
  expect(await clears()).toEqual(before);

  await ann.evaluate(() => {
    // Taking the own property away uncovers the built-in `hasFocus`. The event has to be sent by
    // hand, since the window never really lost its focus.
    Reflect.deleteProperty(document, 'hasFocus');
    window.dispatchEvent(new Event('focus'));
  });
  await expect.poll(() => unreadOf(ann, 'Bo Berg')).toBe(0);
  // A single read mark covers all three messages; one for each of them would make the lists
  // differ.
  await expect.poll(clears).toEqual([...before, { channel_id: 'bo', channel_type: 1, unread: 0 }]);

  // Nor is what lies under a dialog.
  await press(ann, 'Settings');
  await writeToAnn(service, 'bo', 'covered');
  await expect.poll(() => unreadOf(ann, 'Bo Berg')).toBe(1);
  await ann.keyboard.press('Escape');
  await expect.poll(() => unreadOf(ann, 'Bo Berg')).toBe(0);
});

test('a mention far below has a button, and is done once it was seen', async ({ newProfile, service }) => {
  // Comes before the messages here, so that all of them are new and the chat opens far above the
  // mention.
  await readAllOfShowcase(service, 'tess');
  seedUneven(service, 1, 80);
  await sayInShowcase(service, 'sam', '@Tess look', { mention: { uids: ['tess'] } });
  const payload = () => ({ type: 1, content: LONG_ANSWER });
  // Forty answers of sixty steps each put the mention a long way from the end.
  service.seedMessages({ from: 'sam', ...SHOWCASE, count: 40, payload });
  const tess = await start(await newProfile({ user: 'tess' }));
  await open(tess, 'Showcase');

  const toMention = button(tess, 'Go to where you were mentioned');
  await toMention.click();
  await highlighted(tess).getByText('look').waitFor();
  // The jump has brought the mention into view, which settles it, and no other one is open.
  await toMention.waitFor({ state: 'detached' });

  // The list passes by the next one while nobody looks, and another is folded away. A reload makes neither of them seen.
  await log(tess).press('End');
  await expect.poll(() => distanceToEnd(tess)).toBeLessThan(2);
  await tess.evaluate(() => Object.assign(document, { hasFocus: () => false }));
  await sayInShowcase(service, 'sam', '@Tess and here', { mention: { uids: ['tess'] } });
  seedUneven(service, 161, 180);
  await sayInShowcase(service, 'sam', '@Tess and there', { mention: { uids: ['tess'] } });
  seedUneven(service, 181, 200);
  // Two replies of the bot in a row, of which the first holds the mention and is folded away while
  // the last one shows.
  await sayInShowcase(service, 'helper', '@Tess all done', { mention: { uids: ['tess'] } });
  await sayInShowcase(service, 'helper', 'the last one');
  await toMention.waitFor();
  await message(tess, 'the last one').waitFor();
  await tess.evaluate(() => {
    Reflect.deleteProperty(document, 'hasFocus');
    window.dispatchEvent(new Event('focus'));
  });
  // The chat is read to its end, and yet the mentions that were skipped or folded away must still
  // be open after the reload.
  await expect.poll(() => unreadOf(tess, 'Showcase')).toBe(0);
  await tess.reload();
  await connected(tess);
  await open(tess, 'Showcase');
  await message(tess, 'the last one').waitFor();
  // On its number, which hangs over the edge.
  await toMention.click({ position: { x: 36, y: -2 } });
  await highlighted(tess).getByText('and here').waitFor();
  const openMentions = () => tess.locator('.vz-flow__jump').filter({ has: toMention }).innerText();
  // Of three mentions the first has now been seen, which leaves `and there` and the folded `all
  // done`.
  await expect.poll(openMentions).toBe('2');
  // Whoever goes on to the latest message has done with what is skipped, but not with what is folded away there.
  await press(tess, TO_LATEST);
  // Going to the end settles `and there`, which was passed over, and leaves the folded one.
  await expect.poll(openMentions).toBe('1');
  await choose(row(tess, 'Showcase'), 'Mark as read');
  await toMention.waitFor({ state: 'detached' });

  // The next reminder comes when its message has been seen and has left the view.
  await expect.poll(() => distanceToEnd(tess)).toBeLessThan(2);
  // Delays the reminder by a second, so that it comes after its message was shown and the long one
  // below has pushed it away.
  await service.fault({ path: 'message/reminder/sync', delayMs: 1000, times: 1 });
  // Waits from before the message is written, so that the request can't slip by unnoticed.
  const isDone = tess.waitForRequest(/reminder\/done/);
  await sayInShowcase(service, 'sam', '@Tess and this', { mention: { uids: ['tess'] } });
  await message(tess, '@Tess and this').waitFor();
  await sayInShowcase(service, 'sam', 'a long one\n'.repeat(60));
  await isDone;
});

test('a chat that is opened is asked for once, and shows the same rows at once when the user comes back', async ({
  newProfile,
  service,
}) => {
  seedUneven(service, 1, 100);
  await service.message({ from: 'sam', channel_id: 'tess', channel_type: 1, payload: { type: 1, content: 'hi' } });
  await readAllOfShowcase(service, 'tess');
  const tess = await start(await newProfile({ user: 'tess' }));
  await open(tess, 'Showcase');
  expect(await service.requests('message/channel/sync')).toHaveLength(1);
  await open(tess, 'Sam Rivers');
  // A row that is taken away again, or comes after the others, was drawn by a wrong guess of the heights.
  const drawn = await row(tess, 'Showcase').evaluate(async (button: HTMLElement) => {
    // The callback does nothing, as the records are fetched by hand with `takeRecords` below.
    const changes = new MutationObserver(() => {});
    changes.observe(document.body, { childList: true, subtree: true });
    button.click();
    // Lets no more than a microtask pass, neither a frame nor an answer of the service, so the
    // rows must come from what the window has kept.
    await Promise.resolve();
    const rows = document.querySelector('[data-conversation-channel-type="2"] .vz-flow__rows');
    // Rows that enter the page together with their container are recorded on its parent. A record
    // on the container itself means that rows were added or removed afterwards.
    const corrections = changes.takeRecords().filter(({ target }) => target === rows);
    return { hasRows: Boolean(rows?.childElementCount), corrections: corrections.length };
  });
  expect(drawn).toEqual({ hasRows: true, corrections: 0 });
});

test('a page that fails is asked for again only when the user scrolls', async ({ newProfile, service }) => {
  seedUneven(service, 1, 100);
  await readAllOfShowcase(service, 'tess');
  const tess = await start(await newProfile({ user: 'tess' }));
  await open(tess, 'Showcase');
  const pages = async () => (await service.requests('message/channel/sync')).length;
  // Counts the requests made by the opening, so that the ones below are judged by the difference.
  const before = await pages();

  await service.fault({ method: 'POST', path: 'message/channel/sync', status: 503, times: 1 });
  // Reaching the top makes the list ask for the page before, and that one request fails.
  await log(tess).evaluate((list) => list.scrollTo(0, 0));
  await expect.poll(pages).toBe(before + 1);
  await sayInShowcase(service, 'sam', 'still there?');
  // The message has arrived and updated the chat, which must not be taken as a reason to ask for
  // the failed page again.
  await expect.poll(() => unreadOf(tess, 'Showcase')).toBe(1);
  expect(await pages()).toBe(before + 1);

  await log(tess).hover();
  // The fault was good for one request, so the one that this scrolling sets off succeeds and
  // brings the older messages.
  await tess.mouse.wheel(0, -100);
  await log(tess).getByText('Message 70', { exact: true }).waitFor();
});
