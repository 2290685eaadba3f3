/*
 * Follows a message from the field to the service: what Enter sends, in which order files and
 * texts arrive, and what returns to the field when an upload fails. Tests delay requests with
 * `holdRequests` or break them with `service.fault`, act in the meantime, and then release them.
 * Whatever has to catch a request is set up before the step that causes it. The outcome is read
 * with `expectStored`, where the question from `openShowcase` in front of the expected messages
 * shows that nothing else was sent between them.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { expect, onTestFinished } from 'vitest';
import { duringOutage, field, holdRequests, log, open, row, send, start } from '../chat/steps';
import { chooseInMenu } from '../conversation/viewSteps';
import { test } from '../support/journey';
import { isLostWithPage, shows } from '../support/steps';
import {
  attach,
  expectStored,
  lines,
  openShowcase,
  PDF,
  PNG,
  paste,
  QUESTION,
  replyBar,
  replyToQuestion,
} from './steps';

/**
 * Spread into an expected payload to demand that it quotes the question.
 */
const quote = { reply: { from_name: 'Tess Vale', payload: { content: QUESTION } } };

test('Enter sends what was typed, as it was typed, also while the line is down', async ({ newProfile, service }) => {
  const sam = await openShowcase(await newProfile({ user: 'sam' }), service);
  await sam.keyboard.type('- milk');
  // An Enter that belongs to an input method confirms letters and must not send. Had it done so,
  // "- milk" would be stored as a message of its own.
  await field(sam).dispatchEvent('keydown', { key: 'Enter', isComposing: true });
  await sam.keyboard.press('Shift+Enter');
  await sam.keyboard.type('mem@[7:0] **x**');
  await sam.keyboard.press('Enter');
  // Undoing must not bring a sent text back into the empty field.
  await sam.keyboard.press('Control+z');
  expect(await lines(sam)).toEqual(['']);
  await expectStored(service, { content: QUESTION }, { type: 1, content: '- milk\nmem@[7:0] **x**' });

  // 2499 letters, one line break and 2500 letters make 5000, so the break counts. With the "!" it
  // is 5001 and refused, and the text stays in the field, where one Backspace makes it fit.
  const longest = `${'x'.repeat(2499)}\n${'y'.repeat(2500)}`;
  await paste(sam, { text: `${longest}!` });
  await sam.keyboard.press('Enter');
  await shows(sam, 'A message can have up to 5000 characters');
  await sam.keyboard.press('Backspace');
  await sam.keyboard.press('Enter');
  await expectStored(service, { content: longest });

  const texts = ['first', 'second', 'third', 'fourth', 'fifth'];
  await duringOutage(service, [sam], async () => {
    for (const text of texts) await send(sam, text);
    // Waits within the outage, so the last text has to show in the chat before the service can
    // have it.
    await log(sam).getByText('fifth').waitFor();
  });
  // Once the line is back, the five arrive in the order in which they were typed.
  await expectStored(service, ...texts.map((content) => ({ content })));
});

test('undoing takes one deed back, and the mouse selects a line, or up to an edge that it passes', async ({
  newProfile,
  service,
}) => {
  const sam = await openShowcase(await newProfile({ user: 'sam' }), service);
  const { keyboard, mouse } = sam;
  await keyboard.type('Ask @te');
  // With the list of names open, Enter picks the name instead of sending.
  await keyboard.press('Enter');
  await keyboard.type('at noon');
  await keyboard.press('Control+Backspace');
  await paste(sam, { text: '7' });
  // The field after each deed: typing, choosing the name, typing on, deleting a word, pasting. The
  // loop walks backwards through them, so one undo must lead exactly to the entry before.
  const texts = ['Ask @te', 'Ask @Tess Vale ', 'Ask @Tess Vale at noon', 'Ask @Tess Vale at ', 'Ask @Tess Vale at 7'];
  for (const text of texts.toReversed()) {
    expect(await lines(sam)).toEqual([text]);
    await keyboard.press('Control+z');
  }
  // The last one finds nothing to redo.
  for (const _ of [...texts, 'again']) await keyboard.press('Control+Shift+z');
  expect(await lines(sam)).toEqual(texts.slice(-1));

  await keyboard.press('Shift+Enter');
  await keyboard.type('second');
  await field(sam)
    .getByText('Ask')
    .click({ position: { x: 10, y: 10 }, clickCount: 3 });
  await keyboard.type('First');
  const { x = 0, y = 0 } = (await field(sam).locator('p').boundingBox()) ?? {};
  // Presses inside the second line and drags left beyond the field's edge. The selection must
  // reach back to the start of the line, so Delete removes the "s" and what follows up to the
  // press, while something of the word remains.
  await mouse.move(x + 30, y + 35);
  await mouse.down();
  await mouse.move(x + 15, y + 35);
  await mouse.move(x - 90, y + 35);
  await mouse.up();
  await keyboard.press('Delete');
  expect(await field(sam).innerText()).toMatch(/^First\n(?!s)./);

  await keyboard.press('Control+a');
  // Clicking in the chat and then at the start of the field must give up the earlier selection of
  // everything. Otherwise the ">" would replace the text instead of standing before it.
  await log(sam).getByText('Who brings the rope?').last().click();
  await mouse.click(x + 1, y + 10);
  await keyboard.type('>');
  await expect.poll(() => field(sam).innerText()).toMatch(/^>First\n/);
});

test('typing works as soon as a chat shows, though the sign-in page fetches no editor', async ({
  newProfile,
  service,
}) => {
  const stranger = await newProfile();
  const scripts: Promise<string>[] = [];
  // Listens before the page is loaded, so that the first scripts are not missed.
  stranger.on('response', (response) => response.url().endsWith('.js') && scripts.push(response.text()));
  await stranger.goto('/');
  await stranger.locator('input[type=password]').waitFor();
  // Without a script the next check would pass while proving nothing.
  expect(scripts).not.toEqual([]);
  expect((await Promise.all(scripts)).some((script) => script.includes('ProseMirror'))).toBe(false);

  const sam = await start(await newProfile({ user: 'sam' }));
  await row(sam, 'Showcase').click();
  // Waits for a message to show, not for the field, and then types without a click. Letters typed
  // this early must not be lost.
  await log(sam).locator('[data-message-seq]').first().waitFor();
  await sam.keyboard.type('early bird');
  await sam.keyboard.press('Enter');
  await expectStored(service, { content: 'early bird' });
});

test('files go first and a text carries the quote, an empty one if need be', async ({ newProfile, service }) => {
  const sam = await openShowcase(await newProfile({ user: 'sam' }), service);
  await replyToQuestion(sam);
  await attach(sam, PDF, PNG);
  await sam.keyboard.type('see');
  await sam.keyboard.press('Enter');
  const stored = await expectStored(
    service,
    { type: 8, name: 'plan.pdf' },
    { type: 2, width: 2, height: 1 },
    { content: 'see', ...quote },
  );
  // `expectStored` would overlook a quote on the files, so its absence is checked here.
  expect(stored.map((payload) => 'reply' in payload)).toEqual([false, false, true]);

  await replyToQuestion(sam);
  // Calls itself a picture, but its bytes can't be drawn, so it goes out as a file of type 8. No
  // text was typed, and an empty one is sent to carry the quote.
  await attach(sam, { name: 'photo.heic', mimeType: 'image/heic', buffer: Buffer.from('no picture to a browser') });
  await sam.keyboard.press('Enter');
  await expectStored(service, { type: 8, name: 'photo.heic' }, { type: 1, content: '', ...quote });
});

// A row holds the title, the file, its caption if it has one, and what is stored in the end. An
// empty caption joins to an empty string, which types nothing.
test.for([
  ['a file', PDF, [], [{ name: 'plan.pdf' }]],
  ['a picture with its caption', PNG, ['the route'], [{ plain: '[图片]the route' }]],
] as const)(
  'nobody waits longer than half a minute for %s that goes up slowly',
  async ([, file, caption, stored], { newProfile, service }) => {
    const page = await newProfile({ user: 'sam' });
    // The clock is replaced before the app starts, so that the app's timers follow `runFor`.
    await page.clock.install();
    const sam = await openShowcase(page, service);
    const release = await holdRequests(sam, '**/file/store/object*');
    const upload = sam.waitForRequest('**/file/store/object*');
    await attach(sam, file);
    await sam.keyboard.type(caption.join());
    await sam.keyboard.press('Enter');
    await send(sam, 'at the hut');
    // Time is moved on only after the upload has begun and is being held.
    await upload;
    // After 20 seconds the question is still the newest message, so the text is waiting for the
    // file. Ten more make 30, and the text goes ahead.
    await sam.clock.runFor(20_000);
    await expectStored(service, { content: QUESTION });

    await sam.clock.runFor(10_000);
    await expectStored(service, { content: 'at the hut' });
    // The file now lands behind the text that overtook it, and the chat must show it last as well.
    release();
    await expectStored(service, { content: 'at the hut' }, ...stored);
    await expect
      .poll(() => log(sam).locator('[data-message-seq]').last().innerText())
      .toContain(caption[0] ?? 'plan.pdf');
  },
);

test('a recalled message is sent again as a whole, though its picture is slow, and leaves the cursor where it is', async ({
  newProfile,
  service,
}) => {
  const sam = await openShowcase(await newProfile({ user: 'sam' }), service);
  await sam.keyboard.type('the ');
  await paste(sam, { file: PNG });
  await sam.keyboard.type(' route');
  await sam.keyboard.press('Enter');
  await expectStored(service, { plain: 'the [图片] route' });
  await chooseInMenu(log(sam).getByRole('article').last(), 'Recall');

  // Holds the picture of the recalled message, so the next Enter comes while it is still being
  // fetched.
  const release = await holdRequests(sam, '**/file/chat/**');
  const fetched = sam.waitForRequest('**/file/chat/**');
  await log(sam).getByRole('button', { name: 'Re-edit' }).last().click();
  await fetched;
  // Lands at the end and turns "route" into "routes", which tells the second message from the
  // first.
  await sam.keyboard.type('s');
  await sam.keyboard.press('Enter');
  await open(sam, 'Packing list');
  await sam.keyboard.type('rope');
  release();
  await expectStored(service, { plain: 'the [图片] routes' });
  // Typed without a click after the other chat's message has gone out. It must continue behind
  // "rope", so neither focus nor cursor may have moved.
  await sam.keyboard.type(', tent');
  expect(await lines(sam)).toEqual(['rope, tent']);
});

test('a refused file comes back alone, and the text goes out', async ({ newProfile, service }) => {
  const sam = await openShowcase(await newProfile({ user: 'sam' }), service);
  // Fails one request, so the second attempt below succeeds. The service's words become the end of
  // the notice that is shown.
  await service.fault({ path: 'file/upload/credentials', status: 400, body: { msg: 'is too secret' }, times: 1 });
  await attach(sam, PDF);
  await send(sam, 'the plan');
  await shows(sam, 'File "plan.pdf" is too secret');
  await sam.getByRole('list', { name: 'Attachments' }).getByText('plan.pdf').waitFor();
  // Only the file returns. The text was sent and must not appear in the field again.
  expect(await lines(sam)).toEqual(['']);

  await field(sam).press('Enter');
  await expectStored(service, { content: 'the plan' }, { type: 8, name: 'plan.pdf' });
});

test('a document that changes on its disk comes back or fails with the reason, and the texts go out', async ({
  newProfile,
  service,
}) => {
  const folder = await mkdtemp(join(tmpdir(), 'zuno-documents-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const path = join(folder, 'plan.txt');
  const reason =
    'Failed to send file "plan.txt". It was changed, moved or deleted, or can’t be read. Please attach it again.';
  const sam = await openShowcase(await newProfile({ user: 'sam' }), service);
  const waiting = sam.getByRole('list', { name: 'Attachments' }).getByRole('listitem');
  await writeFile(path, 'draft');
  await attach(sam, path);
  // Changed after it was attached, so the browser can no longer read the file it was given.
  await writeFile(path, 'corrected');
  await send(sam, 'the plan');
  await shows(sam, reason);
  await waiting.getByText('plan.txt').waitFor();
  await expectStored(service, { content: 'the plan' });

  await attach(sam, path);
  // The stale entry gives way to the new one instead of standing beside it.
  await expect.poll(() => waiting.count()).toBe(1);
  const release = await holdRequests(sam, '**/file/store/object*');
  const upload = sam.waitForRequest('**/file/store/object*');
  await send(sam, 'once more');
  // The file is deleted while its upload is held, which is later than in the first case, where it
  // changed before sending.
  await upload;
  await rm(path);
  release();
  await shows(sam, reason);
  // The two texts are neighbours, so no document was stored between them.
  await expectStored(service, { content: 'the plan' }, { content: 'once more' });
});

test('what only looks like a picture goes out as a file, and its text behind it', async ({ newProfile, service }) => {
  const sam = await openShowcase(await newProfile({ user: 'sam' }), service);
  const drawing = Buffer.from('<svg xmlns="http://www.w3.org/2000/svg"/>');
  await attach(sam, { name: 'logo.svg', mimeType: 'image/svg+xml', buffer: drawing });
  // Twenty bytes hold the PNG signature and the beginning of the header, but no pixels.
  await paste(sam, { file: { ...PNG, name: 'cut-off.png', buffer: PNG.buffer.subarray(0, 20) } });
  await sam.keyboard.type('see');
  await sam.keyboard.press('Enter');
  await expectStored(service, { type: 8, name: 'logo.svg' }, { type: 8, name: 'cut-off.png' }, { content: 'see' });
});

test('what fails after the user has left waits in its own chat', async ({ newProfile, service }) => {
  // Gives Sam a second chat to move to while the first one is still sending.
  await service.message({
    from: 'tess',
    channel_id: 'sam',
    channel_type: 1,
    payload: { type: 1, content: 'psst', space_id: SAMPLE_SPACES.showroom },
  });
  const sam = await openShowcase(await newProfile({ user: 'sam' }), service);
  await service.fault({ path: 'file/upload/credentials', status: 500, times: 1 });
  // Holds back the failing answer until the user is in the other chat.
  const release = await holdRequests(sam, '**/file/upload/credentials*');
  await replyToQuestion(sam);
  await sam.keyboard.type('this one ');
  await paste(sam, { file: PNG });
  await sam.keyboard.press('Enter');
  await sam.getByRole('status', { name: 'Sending' }).waitFor();

  await row(sam, 'Tess Vale').click();
  await sam.getByRole('textbox', { name: 'Send to Tess Vale' }).fill('meanwhile');
  // The message on its way would be lost with the page, and after the failure the returned draft
  // still would be.
  expect(await isLostWithPage(sam)).toBe(true);
  release();
  await sam
    .getByRole('alert')
    .getByText(/^Image "a\.png"/)
    .waitFor();
  // The failed message must not spill into the chat that is open now.
  expect(await lines(sam)).toEqual(['meanwhile']);
  expect(await isLostWithPage(sam)).toBe(true);

  await open(sam, 'Showcase');
  await replyBar(sam).getByText(QUESTION).waitFor();
  expect(await lines(sam)).toEqual(['this one ']);
  // The picture has to be back with its pixels, not just its name: the sample is two pixels wide.
  await expect
    .poll(() =>
      field(sam)
        .getByAltText('a.png')
        .evaluate((image: HTMLImageElement) => image.naturalWidth),
    )
    .toBe(2);
  // Opening the chat again must not report the failure a second time.
  expect(await sam.getByRole('alert').count()).toBe(1);
  await sam.keyboard.press('Enter');
  await expectStored(service, { type: 14, plain: 'this one [图片]', ...quote });
});
