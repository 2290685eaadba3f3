/*
 * Tests pictures, the image viewer, voice messages and document cards in the showcase chat, mostly
 * while something fails or is late. Routes in the browser replace or delay single answers, and the
 * service provides faults, access rights and new messages. The voice tests put listenToSounds into
 * the page before it loads, because a sound that plays cannot be read from the document. Order
 * matters throughout: routes, faults and scripts have to be in place before the page asks for what
 * they change.
 */
import { DAWN } from '@service/sample/attachments';
import { SAMPLE_DOCUMENTS, SAMPLE_GROUPS } from '@service/sample/sampleIds';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { field, message, row, send } from '../chat/steps';
import { test } from '../support/journey';
import { button, logOut, press, signIn } from '../support/steps';
import { card, flow, openShowcase, postToShowcase, scrollBackTo } from './showcaseSteps';

const viewer = (page: Page) => page.getByRole('dialog', { name: 'Image viewer' });
/**
 * The viewer can hold neighbouring slides as well, so the picture is taken from the current one.
 */
const shownPicture = (page: Page) => viewer(page).locator('.yarl__slide_current img');
/** With a part that the page leaves to a frame. */
const DRAWING = `<svg xmlns="http://www.w3.org/2000/svg" width="240" height="120"><mask id="a"/><path d="M0 0h240v120z"/></svg>`;
/**
 * A picture that was never turned has an empty style, which is given as 'none'.
 */
const rotation = (page: Page) => shownPicture(page).evaluate((picture) => picture.style.rotate || 'none');

test('a picture whose upload was refused is sent by a click on it', async ({ newProfile }) => {
  const page = await openShowcase(await newProfile({ user: 'sam' }));
  let isRefused = true;
  // The flag is read at each request, so setting it to false lets the next upload through without
  // touching the route. Requests other than PUT pass in either case.
  await page.route('**/*', (route) =>
    isRefused && route.request().method() === 'PUT' ? route.fulfill({ status: 403 }) : route.continue(),
  );
  // Picture decoders stop at the end of the image data, so the zeros make the file larger than 2
  // MiB and the picture still displays.
  const buffer = Buffer.concat([DAWN.bytes(), Buffer.alloc(2 * 1024 * 1024)]);
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), button(page, 'Attach files').click()]);
  await chooser.setFiles({ name: 'large.png', mimeType: 'image/png', buffer });
  await page.locator('.vz-composer').getByAltText('large.png').or(page.getByText('large.png')).first().waitFor();
  await page.getByRole('textbox', { name: /^Send / }).press('Enter');

  const retry = button(page, 'Upload failed. Click to retry');
  await retry.waitFor();
  // Has to come before the click, whose upload would otherwise be refused again.
  isRefused = false;
  await retry.click();
  await button(page, 'large.png').waitFor();

  const tess = await openShowcase(await newProfile({ user: 'tess' }));
  await button(tess, 'large.png').waitFor();
  // A single picture means that the retry took the place of the failed message and did not add a
  // second one.
  expect(await flow(page).getByAltText('large.png').count()).toBe(1);
});

test('a picture that still loads shows no sign of a broken one', async ({ newProfile, service }) => {
  const name = 'late.png';
  await postToShowcase(service, 'tess', {
    type: 2,
    url: `file/preview/chat/sample/${name}`,
    name,
    width: 48,
    height: 32,
  });
  const page = await newProfile({ user: 'sam' });
  let load = () => {};
  // A promise runs its function at once, so load already holds the resolver when the route below
  // is set.
  const loading = new Promise<void>((resolve) => {
    load = resolve;
  });
  await page.route(`**/${name}`, async (route) => {
    await loading;
    await route.fulfill({ contentType: 'image/png', body: Buffer.from(DAWN.bytes()) });
  });
  const picture = flow(await openShowcase(page)).getByAltText(name);
  const width = () => picture.evaluate((element: HTMLImageElement) => element.naturalWidth);
  // A broken one has none.
  await expect.poll(width).toBe(1);
  // The file is let go only after the width of 1 has been seen. Otherwise it could arrive first,
  // and the state while loading would never be checked.
  load();
  await expect.poll(width).toBeGreaterThan(1);
});

test('the viewer walks through the chat, turns one picture only, and closes with its message', async ({
  newProfile,
  service,
}) => {
  // Other clients send drawings as pictures too.
  const latest = await postToShowcase(service, 'tess', { type: 2, url: 'file/preview/chat/sample/map.svg' });
  const page = await newProfile({ user: 'sam' });
  await page.route('**/map.svg', (route) => route.fulfill({ contentType: 'image/svg+xml', body: DRAWING }));
  await openShowcase(page);
  const noon = await scrollBackTo(page, button(page, 'noon.png'));
  await noon.press('Enter');
  await page.getByRole('status', { name: 'Image 2 of 7 loaded images' }).waitFor();
  // The arrow keys below have to change the picture even while this one is enlarged.
  await button(page, 'Zoom in').click();
  await page.keyboard.press('ArrowLeft');
  await page.getByRole('status', { name: 'Image 1 of 7 loaded images' }).waitFor();
  await page.keyboard.press('ArrowRight');
  await page.getByRole('status', { name: 'Image 2 of 7 loaded images' }).waitFor();
  await button(page, 'Rotate').click();
  await expect.poll(() => rotation(page)).toBe('90deg');
  await page.keyboard.press('ArrowRight');
  await page.getByRole('status', { name: 'Image 3 of 7 loaded images' }).waitFor();
  // The turn belongs to the one picture. It is also given up on leaving, as the way back to image
  // 2 shows below.
  expect(await rotation(page)).toBe('none');
  await button(page, 'Previous image').click();
  await page.getByRole('status', { name: 'Image 2 of 7 loaded images' }).waitFor();
  expect(await rotation(page)).toBe('none');
  await page.keyboard.press('Escape');
  // The focus returns to the message from which the viewer was opened.
  await expect.poll(() => noon.evaluate((element) => element === document.activeElement)).toBe(true);

  await noon.click();
  // The viewer opens at 2, so five steps lead to 7, the drawing sent last.
  for (const position of [3, 4, 5, 6, 7]) {
    await button(page, 'Next image').click();
    await page.getByRole('status', { name: `Image ${position} of 7 loaded images` }).waitFor();
  }
  const drawing = viewer(page).locator('.yarl__slide_current .vz-framed-picture');
  // The frame takes the width and height written in the drawing, 240 by 120.
  await expect.poll(() => drawing.evaluate((frame) => [frame.clientWidth, frame.clientHeight])).toEqual([240, 120]);
  const query = new URLSearchParams({
    channel_id: SAMPLE_GROUPS.showcase,
    channel_type: '2',
    message_id: latest.message_id,
  });
  // The message is revoked by its sender while sam looks at it, so the viewer has to close without
  // any action on his side.
  await service.call(await service.signIn('tess'), 'POST', `message/revoke?${query}`);
  await viewer(page).waitFor({ state: 'detached' });
});

test('a tab that was open before a release sends large files, and offers a reload to see a picture', async ({
  newProfile,
}) => {
  const page = await newProfile({ user: 'sam' });
  // Listens before the chat opens and without any file being sent. The code for large uploads must
  // therefore load with the page, where a later release cannot take it away.
  const uploader = page.waitForResponse('**/assets/multipartUpload-*.js');
  await openShowcase(page);
  await uploader;
  const viewerCode = '**/assets/Lightbox-*';
  // Answers as a server does once a release has replaced the file that the open tab still asks
  // for.
  await page.route(viewerCode, (route) => route.fulfill({ status: 404 }));
  const noon = await scrollBackTo(page, button(page, 'noon.png'));
  await noon.click();
  await button(page, 'Reload').waitFor();

  // unroute finds the route by its pattern, hence the shared constant.
  await page.unroute(viewerCode);
  await press(page, 'Retry');
  await shownPicture(page).waitFor();
  await page.keyboard.press('Escape');
  await field(page).and(page.locator(':focus')).waitFor();
});

/** Notes the sounds that have begun and not been stopped. Each loops, so that none ends before the journey looks. */
function listenToSounds() {
  // This function is sent to the page as text, so it can use nothing from outside its own body.
  const sounding = new Set<AudioBufferSourceNode>();
  // The built-in methods are kept before they are replaced, since the new ones have to call them.
  const { start, stop } = AudioBufferSourceNode.prototype;
  Object.assign(AudioBufferSourceNode.prototype, {
    start(this: AudioBufferSourceNode) {
      // Sounds of 0.1 seconds or less, and nodes without a buffer, are neither looped nor counted.
      // A counted one leaves the set by stop alone, not by ending.
      this.loop = (this.buffer?.duration ?? 0) > 0.1;
      if (this.loop) sounding.add(this);
      start.call(this);
    },
    stop(this: AudioBufferSourceNode) {
      sounding.delete(this);
      stop.call(this);
    },
  });
  // Placed on the window so that the tests can read it with a string such as 'sounding.size'.
  Object.assign(window, { sounding });
}

test('a voice message plays after a failed download, one at a time, out of view too, and not beyond its chat', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile({ user: 'sam' });
  await page.addInitScript(listenToSounds);
  const sounds = () => page.evaluate('sounding.size');
  await openShowcase(page);
  await scrollBackTo(page, flow(page).locator('img[src$="route.gif"]'));
  const [first, second] = [card(page, '[Voice]').nth(0), card(page, '[Voice]').nth(1)];

  // Fails the first download only, so the second click on the same card can succeed.
  await service.fault({ path: 'file/chat/sample/voice-1', status: 503, times: 1 });
  await Promise.all([page.waitForResponse(/voice-1/), first.getByLabel('Play voice message').click()]);
  // Waits until the failed attempt is over, as the button is busy while the download runs.
  await first.getByLabel('Play voice message').and(page.locator('[aria-busy=false]')).click();
  await first.getByLabel('Stop voice message').waitFor();
  // The timer leaves 00:02 once the sound is really moving.
  await first.getByRole('timer').filter({ hasNotText: '00:02' }).waitFor();

  await second.click();
  await second.getByLabel('Stop voice message').waitFor();
  await first.getByLabel('Play voice message').waitFor();
  // One sound is left, so starting the second has ended the first.
  expect(await sounds()).toBe(1);

  // Scrolls the playing card out of view. It has to go on sounding there, also while a new message
  // is sent.
  await flow(page).evaluate((list) => list.scrollTo(0, list.scrollHeight));
  await flow(page).locator('.vz-msg-text').last().click();
  await send(page, 'listening');
  await message(page, 'listening').waitFor();
  expect(await sounds()).toBe(1);

  // Without the loop the sound can come to its end. The click below waits for the play label and
  // so for that end.
  await page.evaluate('for (const sound of sounding) sound.loop = false');
  await scrollBackTo(page, second);
  await second.getByLabel('Play voice message').click();
  await second.getByLabel('Stop voice message').waitFor();
  // Opening another chat has to silence the voice message that was just started.
  await row(page, 'Packing list').click();
  await expect.poll(sounds).toBe(0);
});

/** Silence in the WAV format, a byte for each sample. */
function silence(seconds: number): Buffer {
  const rate = 8000;
  // 44 bytes of header, then one byte for each sample. 0x80 is the middle of the unsigned 8-bit
  // range and therefore silence.
  const wav = Buffer.alloc(44 + seconds * rate, 0x80);
  // Fills bytes 0 to 23: the chunk names, a format block of 16 bytes, uncompressed samples and one
  // channel. The zeros after RIFF are overwritten by the next line.
  wav.write('RIFF\0\0\0\0WAVEfmt \x10\0\0\0\x01\0\x01\0', 'latin1');
  // The RIFF size leaves out its own first 8 bytes. One second gives 8044 bytes in all, so 8036 is
  // written here and 8000 as the data size.
  wav.writeUInt32LE(wav.length - 8, 4);
  wav.writeUInt32LE(rate, 24);
  // Bytes per second equal the sample rate, because a sample is one byte.
  wav.writeUInt32LE(rate, 28);
  // Two 16-bit fields in one write: in little-endian order 0x80001 is 1 byte per sample frame,
  // then 8 bits per sample.
  wav.writeUInt32LE(0x80001, 32);
  wav.write('data', 36);
  wav.writeUInt32LE(wav.length - 44, 40);
  return wav;
}

test('a voice message that is no AMR plays to its end, and is never unpacked whole', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile({ user: 'sam' });
  await page.addInitScript(listenToSounds);
  // The larger one is more than the page holds.
  for (const [name, seconds] of Object.entries({ short: 1, long: 700 })) {
    // Name and content type say AMR while the bytes are WAV, so the page has to go by the content.
    await page.route(`**/${name}.amr`, (route) => route.fulfill({ contentType: 'audio/amr', body: silence(seconds) }));
    await postToShowcase(service, 'tess', { type: 4, url: `file/preview/chat/sample/${name}.amr` });
  }
  await openShowcase(page);
  // The messages were posted in the order short, long, which makes the long one the last card.
  const [short, long] = [card(page, '[Voice]').nth(-2), card(page, '[Voice]').last()];
  await long.click();
  // 700 seconds are 11 minutes and 40 seconds.
  await long.getByRole('timer').filter({ hasText: '11:40' }).waitFor();
  await short.click();
  await long.getByLabel('Play voice message').waitFor();
  // Nobody stops the short one, so the return of its play label means that it has reached its end.
  await short.getByLabel('Play voice message').and(page.locator('[aria-busy=false]')).waitFor();
  await short.getByRole('timer').filter({ hasText: '00:01' }).waitFor();
  // A sound unpacked whole into a buffer would have been noted and looped, and the short one could
  // not have ended by itself.
  expect(await page.evaluate('sounding.size')).toBe(0);
});

test('a document card follows the viewer’s access, and keeps nothing for the next user', async ({
  newProfile,
  service,
}) => {
  const page = await openShowcase(await newProfile({ user: 'sam' }));
  const secret = await scrollBackTo(page, card(page, 'Surprise for Sam'));
  // Imitates the return of the user to the tab, upon which the card asks for its document again.
  const comeBack = () => page.evaluate("dispatchEvent(new Event('focus'))");
  await secret.getByText('Access required').waitFor();

  await service.document({ doc_id: SAMPLE_DOCUMENTS.secret, readers: ['sam'] });
  await comeBack();
  await secret.getByText('The cake comes at eight').waitFor();
  await secret.getByText('Can view').waitFor();

  // One failed answer. The card must say so, and recover on the next return.
  await page.route('**/docs/secret/**', (route) => route.fulfill({ status: 500 }), { times: 1 });
  await comeBack();
  await secret.getByText('Preview temporarily unavailable').waitFor();
  await comeBack();
  await secret.getByText('The cake comes at eight').waitFor();

  const [opened] = await Promise.all([
    page.context().waitForEvent('page'),
    // It lies beneath the reach of the card's own button.
    secret.getByText('Can view').click({ force: true }),
  ]);
  await opened.waitForURL('**/d/secret');
  await opened.close();

  await logOut(page);
  await signIn(page, 'wang');
  await page.getByRole('navigation').waitFor();
  await openShowcase(page);
  // The locator is resolved anew for wang, who is not among the readers. The text that sam saw
  // must not appear from anything the page has kept.
  await (await scrollBackTo(page, secret)).getByText('Access required').waitFor();
});
