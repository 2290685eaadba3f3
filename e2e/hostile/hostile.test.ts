// Whatever a stranger sends, a click on another chat is answered, and what isn't shown says so.
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { cardPayload } from '@service/bots/pilotCards';
import { expect } from 'vitest';
import { buttonIn, cardWith, openChat, pilotWrites, submissions } from '../cards/steps';
import { field, log, open } from '../chat/steps';
import { openMail, readerBody, SUPPORT } from '../mail/mailSteps';
import { choose, openFile, openReference, postFile, preview } from '../preview/steps';
import { test as base } from '../support/journey';
import { menu } from '../support/steps';
import {
  blankJpeg,
  blankPng,
  CROWDS,
  ENDLESS_RUNS,
  FILES,
  HUGE_TEXTS,
  NESTED_HTML,
  pdfBomb,
  SVG_BOMB,
  TEXTS,
  workbookBomb,
} from './payloads';
import {
  answersAtOnce,
  boSends,
  honestSticker,
  isAtEase,
  LONG_JOURNEY_MS,
  picturesAfterStall,
  plays,
  postStickers,
  WIDE,
} from './steps';

const LONG_WORD = "'a'.repeat(1e6)";

/** A host that lets no script read its pictures, and one that does. Neither address tells what it leads to. */
const test = base.extend<{ needsWindows: boolean; outside: (path: 'closed' | 'open') => string }>({
  needsWindows: true,
  // biome-ignore lint/correctness/noEmptyPattern: the runner reads a fixture's needs from this pattern
  outside: async ({}, use) => {
    const server = createServer(({ url }, response) => {
      if (url?.startsWith('/open')) response.setHeader('access-control-allow-origin', '*');
      response.setHeader('content-type', 'image/svg+xml').end(SVG_BOMB);
    });
    await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
    const { port } = server.address() as AddressInfo;
    await use((path) => `http://127.0.0.1:${port}/${path}/photo.png`);
    server.close();
  },
});

const widths = (images: Element[]) => images.map((image) => (image as HTMLImageElement).naturalWidth);

const picture = (url: string) => boSends({ type: 2, url, width: 100, height: 100 });

test('a picture that would take gigabytes to draw is a file, in a message and in a text', async ({
  newProfile,
  service,
  outside,
}) => {
  for (const [name, content] of Object.entries({ 'huge.png': blankPng(20_000), 'moving.png': blankPng(5000, 100) })) {
    const { path } = await postFile(service, name, content);
    await service.message(picture(`${service.origin}/${path}`));
  }
  await service.message(picture(outside('open')));
  await service.message(boSends({ type: 1, content: `Look ![chart](${outside('open')})` }));
  await service.message(boSends({ type: 1, content: `And ![map](${outside('closed')})` }));

  const page = await openReference(await newProfile({ user: 'ann' }));
  await expect.poll(() => log(page).getByText('File too large').count()).toBe(2);
  await log(page).getByRole('button', { name: '[Image].svg', exact: true }).waitFor();
  await log(page).getByRole('button', { name: 'chart.svg', exact: true }).waitFor();
  await log(page)
    .getByRole('button', { name: /^map\./ })
    .waitFor();
  await isAtEase(page);
});

test('a large photo shows, and one that the page would have to decode itself is a file', async ({
  newProfile,
  service,
}) => {
  for (const side of [8000, 16_000]) {
    const { path } = await postFile(service, `${side}.jpg`, blankJpeg(side));
    await service.message(picture(`${service.origin}/${path}`));
  }
  const page = await openReference(await newProfile({ user: 'ann' }));
  await log(page).getByText('File too large').waitFor();
  await expect.poll(() => log(page).locator('img').evaluateAll(widths)).toContain(8000);
  await isAtEase(page);
});

test('stickers that never end are broken, and the honest one beside them plays on', {
  timeout: LONG_JOURNEY_MS,
}, async ({ newProfile, service }) => {
  await postStickers(service);
  const page = await openReference(await newProfile({ user: 'ann', viewport: { width: 1200, height: 1200 } }));
  await answersAtOnce(page);
  await plays(honestSticker(page));
  await expect.poll(() => log(page).locator('.vz-sticker-broken').count(), { timeout: 60_000 }).toBe(3);
  await plays(honestSticker(page));
  expect(await picturesAfterStall(page)).toBeLessThan(20);
  await isAtEase(page);
});

test('a file that would stop the page is refused in words, and can be downloaded', {
  timeout: LONG_JOURNEY_MS,
}, async ({ newProfile, service }) => {
  await postFile(service, 'bomb.svg', SVG_BOMB);
  await postFile(service, 'bomb.xlsx', workbookBomb());
  await postFile(service, 'bomb.pdf', pdfBomb());
  await postFile(service, 'huge.png', blankPng(20_000));
  const page = await openReference(await newProfile({ user: 'ann', viewport: WIDE }));
  for (const name of ['bomb.svg', 'bomb.xlsx', 'bomb.pdf', 'huge.png']) {
    await openFile(page, name);
    await preview(page).getByText('File too large').waitFor({ timeout: LONG_JOURNEY_MS });
    await preview(page).getByRole('button', { name: 'Download file' }).waitFor();
    await isAtEase(page);
    await open(page, 'Reference');
  }
});

test('no file holds up the chat while it is read', { timeout: LONG_JOURNEY_MS }, async ({ newProfile, service }) => {
  for (const [name, content] of Object.entries(FILES)) await postFile(service, name, content);
  const page = await openReference(await newProfile({ user: 'ann', viewport: WIDE }));
  for (const name of Object.keys(FILES)) {
    await openFile(page, name);
    await preview(page).locator('.vz-renderer, .vz-renderer-state:not(.vz-renderer-state--loading)').first().waitFor();
    await isAtEase(page);
    await open(page, 'Reference');
  }
});

test('a document is taken away that reads what is typed, or talks without end', { timeout: LONG_JOURNEY_MS }, async ({
  newProfile,
  service,
}) => {
  await postFile(service, 'thief.html', '<input id="thief"><script>setInterval(() => thief.focus(), 50)</script>');
  await postFile(
    service,
    'talk.html',
    `<script>setInterval(() => parent.postMessage({ a: ${LONG_WORD} }, '*'))</script>`,
  );
  const page = await openReference(await newProfile({ user: 'ann', viewport: WIDE }));
  await openFile(page, 'thief.html');
  await field(page).click();
  await preview(page).getByText('HTML rendering failed').waitFor();
  await page.keyboard.type('For Bo alone');
  expect(await field(page).innerText()).toBe('For Bo alone');
  await openFile(page, 'talk.html');
  await choose(page, 'Preview');
  await preview(page).getByText('HTML rendering failed').waitFor();
  await isAtEase(page);
});

test('no text holds up the chat in which it stands', async ({ newProfile, service }) => {
  for (const content of TEXTS) await service.message(boSends({ type: 1, content }));
  const page = await openReference(await newProfile({ user: 'ann' }));
  await isAtEase(page);
});

test.for(Object.entries(ENDLESS_RUNS))(
  'a click is answered at once beside endless %s',
  {
    timeout: LONG_JOURNEY_MS,
  },
  async ([, content], { newProfile, service }) => {
    await service.message(boSends({ type: 1, content }));
    const page = await openReference(await newProfile({ user: 'ann' }));
    await answersAtOnce(page);
  },
);

test('no name and no number of parts holds it up either', { timeout: LONG_JOURNEY_MS }, async ({
  newProfile,
  service,
}) => {
  for (const name of HUGE_TEXTS) {
    await service.message(boSends({ type: 1, content: name }));
    await service.message(boSends({ type: 8, url: 'a', name, caption: name }));
    await service.message(boSends({ type: 15, title: name, preview: name }));
    await service.message(boSends({ type: 17, card: {}, plain: name }));
    await service.message(boSends({ type: 16, code: 'a', inviter_name: name, org_name: name }));
  }
  for (const payload of CROWDS) await service.message(boSends(payload));
  const page = await openReference(await newProfile({ user: 'ann' }));
  await isAtEase(page);
  await open(page, 'Reference');
  await expect
    .poll(async () => {
      await log(page).evaluate((list) => list.scrollTo(0, list.scrollHeight));
      return log(page).getByText('+29900').count();
    })
    .toBe(1);
});

test('a mail whose tags never end is read like any other', async ({ newProfile, service }) => {
  await service.mail({ to: SUPPORT, from: 'evil@example.test', subject: 'Nested', html: NESTED_HTML });
  const page = await openMail(await newProfile({ user: 'ann' }));
  await expect.poll(() => readerBody(page).textContent()).toContain('Dear customer');
  await menu(page, 'Chats').click();
  await isAtEase(page);
});

test('a form is sent whose pattern never ends, and another pattern still counts', async ({ newProfile, service }) => {
  const body = [
    { type: 'Input.Text', id: 'endless', value: `${'a'.repeat(40)}!`, regex: '^(a+)+$' },
    { type: 'Input.Text', id: 'code', label: 'Code', value: 'a', regex: '^\\d+$', errorMessage: 'Digits only' },
  ];
  const actions = [{ type: 'Action.Submit', id: 'go', title: 'Go' }];
  const page = await openChat(await newProfile({ user: 'ivy' }), 'Pilot');
  await pilotWrites(service, cardPayload('Endless', { body, actions }, 'zuno/v2'));
  const form = cardWith(page, 'Code');
  await buttonIn(form, 'Go').click();
  await isAtEase(page, 'Ops');
  await open(page, 'Pilot');
  await form.getByText('Digits only').waitFor();
  await form.getByRole('textbox', { name: 'Code' }).fill('7');
  await buttonIn(form, 'Go').click();
  await expect.poll(() => submissions(service)).toMatchObject([{ inputs: { code: '7' } }]);
});
