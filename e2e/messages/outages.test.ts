// Whatever shows a stranger's picture shows it by itself once the picture's host is back.
import type { ServerResponse } from 'node:http';
import { cardPayload } from '@service/bots/pilotCards';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { openChat, pilotWrites } from '../cards/steps';
import { duringOutage, log, row, start } from '../chat/steps';
import { blankPng, HONEST_STICKER } from '../hostile/payloads';
import { startSmallServer } from '../shell/smallServer';
import { test } from '../support/journey';

/**
 * The pictures come from another origin, and the page may read their bytes only with this header.
 */
const READABLE = { 'access-control-allow-origin': '*' };
const PICTURE = blankPng(100);
/** Tall enough for all kinds. */
const READER = { user: 'ivy', ignoreHTTPSErrors: true, viewport: { width: 1200, height: 1600 } };

/** One message of each kind that shows a picture, each with an address of its own. */
function messagesWithPictures(origin: string) {
  // The last part of each address names the kind, and the routes and the log of requests are
  // matched by it.
  const at = (name: string) => `${origin}/${name}`;
  const card = {
    body: [
      { type: 'Image', url: at('card'), altText: 'Sales' },
      { type: 'TextBlock', text: 'A card' },
    ],
  };
  return [
    { type: 2, url: at('photo'), width: 100, height: 100 },
    { type: 14, content: [{ type: 'image', url: at('rich'), width: 100, height: 100 }], plain: '' },
    { type: 1, content: `![A picture](${at('markdown')})` },
    { type: 12, url: at('sticker'), format: 'png' },
    { type: 12, url: at('animation'), format: 'json' },
    { type: 5, url: at('video'), cover: at('cover'), width: 100, height: 100, second: 3 },
    { type: 6, title: 'The Old Boathouse', address: '12 River Walk', img: at('map') },
    cardPayload('', card),
  ];
}

/**
 * Each name is also a path in messagesWithPictures. The film itself, at 'video', is left out
 * because its cover is the picture that shows.
 */
const KINDS = ['photo', 'rich', 'markdown', 'sticker', 'map', 'card', 'cover', 'animation'];

/** How many of the kinds show their picture. */
const shown = (page: Page) =>
  log(page).evaluate((list) => {
    const scratch = new OffscreenCanvas(9, 9).getContext('2d', { willReadFrequently: true });
    const isDrawn = (canvas: HTMLCanvasElement) => {
      // The scratch canvas is shared, so it is cleared first. Otherwise the pixels of one canvas
      // would count for the next.
      scratch?.clearRect(0, 0, 9, 9);
      scratch?.drawImage(canvas, 0, 0, 9, 9);
      // An untouched canvas consists of zero bytes, so a single other byte proves that something
      // was drawn.
      return scratch?.getImageData(0, 0, 9, 9).data.some(Boolean);
    };
    // A blob address means that the page has fetched the bytes itself. A picture that is still
    // missing has none and is not counted.
    const pictures = list.querySelectorAll('img[src^="blob:"], video[poster^="blob:"]');
    return pictures.length + [...list.querySelectorAll('canvas')].filter(isDrawn).length;
  });

/** A picture that is still away is looked at every half minute. */
const AT_THE_LATEST = { timeout: 50_000 };

type Answer = (response: ServerResponse) => unknown;

/**
 * Drops the connection without any answer.
 */
const isGone: Answer = (response) => response.socket?.destroy();
const breaksOff: Answer = (response) => {
  // Announces the full length, but 60 bytes follow before the connection is cut, so the browser
  // can tell that the picture is incomplete.
  response.writeHead(200, { ...READABLE, 'content-length': PICTURE.length });
  response.write(PICTURE.subarray(0, 60), () => isGone(response));
};
const restarts: Answer = (response) => response.writeHead(502, READABLE).end('<html>Bad gateway</html>');

test.for([
  ['is gone', isGone],
  ['breaks off what it sends', breaksOff],
  ['restarts behind a proxy', restarts],
] as const)(
  'pictures whose host %s show by themselves when it is back',
  { timeout: 120_000 },
  async ([, answer], { newProfile, service }) => {
    const { routes, requests, origin } = await startSmallServer('https');
    let isBack = false;
    for (const kind of KINDS) {
      const file = kind === 'animation' ? HONEST_STICKER : PICTURE;
      // isBack is read at each request, so a single assignment brings the host back for all kinds
      // at once.
      routes[`/${kind}`] = (response) => (isBack ? response.writeHead(200, READABLE).end(file) : answer(response));
    }
    const page = await openChat(await newProfile(READER), 'Pilot');
    for (const payload of messagesWithPictures(origin)) await pilotWrites(service, payload);
    // Filtering KINDS keeps their order whatever the order of the requests, so the result can be
    // compared with KINDS directly.
    const asked = () => KINDS.filter((kind) => requests.some(({ path }) => path === `/${kind}`));
    await expect.poll(asked).toEqual(KINDS);
    // Means something only after each kind has been asked for. Before that, 0 would merely say
    // that nothing had been tried.
    expect(await shown(page)).toBe(0);
    isBack = true;
    await expect.poll(() => shown(page), AT_THE_LATEST).toBe(KINDS.length);
  },
);

test('the picture of a chat stays until its new version comes, and goes if there is none any more', async ({
  newProfile,
  service,
}) => {
  const page = await start(await newProfile({ user: 'ann' }));
  const pictureOf = (name: string) => row(page, name).locator('.vz-avatar').first().getAttribute('src');
  await expect.poll(() => pictureOf('Design')).toMatch(/avatar/);
  const before = await pictureOf('Design');
  // By then its address is too old to be kept.
  await page.clock.setSystemTime(Date.now() + 600_000);
  // These faults have no limit of times, so they hold for the rest of the test. 429 says that the
  // picture may come later, 404 that there is none.
  await service.fault({ path: 'groups/design/avatar', status: 429 });
  await service.fault({ path: 'groups/launch/avatar', status: 404 });
  const asked = async () => (await service.requests('groups/design/avatar')).length;
  const askedBefore = await asked();
  await duringOutage(service, [page]);
  // Waits for at least two more requests. The second shows that the page tries again after a
  // refusal, and that the old picture has outlasted one.
  await expect.poll(asked).toBeGreaterThan(askedBefore + 1);
  expect(await pictureOf('Design')).toBe(before);
  // A data address holds its picture within itself, so the chat no longer refers to the one that
  // is gone.
  await expect.poll(() => pictureOf('Launch')).toMatch(/^data:/);
});
