// A card looks the same wherever its pictures lie. What the page must not draw itself is drawn by a frame.
import { cardPayload } from '@service/bots/pilotCards';
import type { Locator } from 'playwright-core';
import { expect } from 'vitest';
import { open } from '../chat/steps';
import { blankPng } from '../hostile/payloads';
import { startSmallServer } from '../shell/smallServer';
import { test } from '../support/journey';
import { cardWith, openChat, pilotWrites } from './steps';

/**
 * The size is given as attributes of the root element: a width and height, or only a viewBox,
 * which gives the picture proportions but no size of its own.
 */
const svg = (inside: string, size: string) => `<svg xmlns="http://www.w3.org/2000/svg" ${size}>${inside}</svg>`;
/** Clipped and with letters that are made smaller, as the services for such badges write them. */
const BADGE = svg(
  `<clipPath id="a"><rect width="90" height="20" rx="3"/></clipPath><g clip-path="url(#a)">
  <path fill="#4c1" d="M0 0h90v20H0z"/></g><text font-size="110" x="20" y="140" transform="scale(.1)">ok</text>`,
  'width="90" height="20"',
);
/**
 * A blue square under a round mask, so its middle is blue whatever size it is drawn at.
 */
const AVATAR = svg(
  '<mask id="a"><circle cx="9" cy="9" r="9" fill="#fff"/></mask><path mask="url(#a)" fill="#00f" d="M0 0h18v18H0z"/>',
  'viewBox="0 0 18 18"',
);
/**
 * The names become the ends of the addresses, and their endings decide the content type.
 */
const FILES = { 'photo.png': blankPng(100), 'badge.svg': BADGE, 'avatar.svg': AVATAR };

/** Each folder has the same pictures. Only the first lets scripts read them. */
async function startHost() {
  const { routes, origin } = await startSmallServer('https');
  // Two folders with three pictures make six routes. Without the header a page can still show a
  // picture from "closed" in an img, but its scripts can't read the bytes.
  for (const [folder, headers] of Object.entries({ open: { 'access-control-allow-origin': '*' }, closed: {} })) {
    for (const [name, content] of Object.entries(FILES)) {
      const type = name.endsWith('svg') ? 'image/svg+xml' : 'image/png';
      routes[`/${folder}/${name}`] = (response) =>
        response.writeHead(200, { ...headers, 'content-type': type }).end(content);
    }
  }
  return origin;
}

/** The size of each picture and of what stands on one, and the colour that shows in its middle. */
async function looksOf(card: Locator): Promise<string[]> {
  // The shot is taken from outside the page. Drawing a foreign picture straight onto a canvas
  // would taint it, and getImageData would then throw. The shot also holds what frames have drawn.
  const shot = (await card.screenshot()).toString('base64');
  return card.evaluate(async (element, png) => {
    const bitmap = await createImageBitmap(await (await fetch(`data:image/png;base64,${png}`)).blob());
    const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d');
    context?.drawImage(bitmap, 0, 0);
    // The shot begins at the card's corner, so positions are taken from there. With the card at
    // 100 and a picture 40 wide at 110, the pixel read is 110 - 100 + 20 = 30. This needs one CSS
    // pixel to be one pixel of the shot.
    const edge = element.getBoundingClientRect();
    return [...element.querySelectorAll('img, [data-card-id=ground]')].map((part) => {
      const { x, y, width, height } = part.getBoundingClientRect();
      // Four bytes come back for the pixel, and slice drops the last one, the opacity.
      const colour = context?.getImageData(x - edge.x + width / 2, y - edge.y + height / 2, 1, 1).data.slice(0, 3);
      return `${Math.round(width)} x ${Math.round(height)}, rgb ${colour?.join(' ')}`;
    });
  }, shot);
}

/**
 * In document order: the person, the plain photo, the badge, the avatar, the two pictures of the
 * set, the container's background and the button's icon. The badge's #4c1 is short for #44cc11,
 * which is 68 204 17. In the set it grows from 90 x 20 to 180 x 40 and keeps its proportions.
 */
const LOOKS = [
  '40 x 40, rgb 0 0 0',
  '100 x 100, rgb 0 0 0',
  '90 x 20, rgb 68 204 17',
  '80 x 80, rgb 0 0 255',
  '180 x 40, rgb 68 204 17',
  '40 x 40, rgb 0 0 0',
  '446 x 60, rgb 68 204 17',
  '16 x 16, rgb 0 0 255',
];

test('a card looks the same wherever its pictures lie', async ({ newProfile, service }) => {
  const origin = await startHost();
  const page = await openChat(await newProfile({ user: 'ivy', ignoreHTTPSErrors: true }), 'Pilot');
  // Both folders are held against the same list, so a picture that scripts can't read has to end
  // with the same size and colour as one they can.
  for (const folder of ['open', 'closed']) {
    const image = (name: string, more = {}) => ({ type: 'Image', url: `${origin}/${folder}/${name}`, ...more });
    const body = [
      { type: 'TextBlock', text: `From ${folder}` },
      image('photo.png', { width: '40px', style: 'person' }),
      image('photo.png'),
      image('badge.svg', {
        horizontalAlignment: 'right',
        altText: 'Build',
        selectAction: { type: 'Action.ToggleVisibility', targetElements: ['log'] },
      }),
      image('avatar.svg', { size: 'medium' }),
      { type: 'ImageSet', imageSize: 'small', images: [image('badge.svg'), image('photo.png')] },
      { type: 'Container', id: 'ground', minHeight: '60px', backgroundImage: image('badge.svg').url, items: [] },
      { type: 'TextBlock', id: 'log', text: 'All is well', isVisible: false },
    ];
    const actions = [{ type: 'Action.OpenUrl', title: 'Open', url: origin, iconUrl: image('avatar.svg').url }];
    await pilotWrites(service, cardPayload('', { body, actions }));
    const card = cardWith(page, `From ${folder}`);
    // Pictures arrive some time after the card, so the look is taken again until it fits.
    await expect.poll(() => looksOf(card)).toEqual(LOOKS);

    // The button's name is the picture's altText. The click has to reach the card's action in both
    // folders, and the hidden text shows that it did.
    await card.getByRole('button', { name: 'Build' }).click();
    await card.getByText('All is well').waitFor();
    // Coming back has to bring the same look again, not only the first drawing.
    await open(page, 'Ops');
    await open(page, 'Pilot');
    await expect.poll(() => looksOf(card)).toEqual(LOOKS);
  }
});

test('what can’t be shown leaves its words, wherever it lies', async ({ newProfile, service }) => {
  const origin = await startHost();
  const page = await openChat(await newProfile({ user: 'ivy', ignoreHTTPSErrors: true }), 'Pilot');
  // btoa takes only characters up to 255, which is enough for these sources.
  const inline = (source: string) => `data:image/svg+xml;base64,${btoa(source)}`;
  const image = (url: string, altText?: string) => ({ type: 'Image', url, altText, width: '40px' });
  // Only the first picture can be shown. The others are a drawing with a script in it, an address
  // without https, and one missing file in each folder. The last has no altText and falls back to
  // "[Image]".
  const body = [
    { type: 'TextBlock', text: 'Report' },
    image(inline(BADGE), 'Inline badge'),
    image(inline(svg('<script/>', '')), 'Sales by region'),
    image('http://a.test/a.png', 'Plain address'),
    image(`${origin}/open/missing`, 'Gone for the page'),
    image(`${origin}/closed/missing`),
  ];
  const actions = [{ type: 'Action.OpenUrl', title: 'Open', url: origin, iconUrl: `${origin}/closed/missing` }];
  await pilotWrites(service, cardPayload('', { body, actions }));
  const card = cardWith(page, 'Report');
  // Finds the pictures whose source was replaced by an empty one, which makes the browser show the
  // alt text. The card asks for a width of 40, so more than 60 means that the words were given
  // room.
  const words = () =>
    card
      .locator('img[src="data:,"]')
      .evaluateAll((images) => images.map((image) => [(image as HTMLImageElement).alt, image.clientWidth > 60]));
  await expect
    .poll(words)
    .toEqual(['Sales by region', 'Plain address', 'Gone for the page', '[Image]'].map((word) => [word, true]));
  // The inline badge keeps its proportions at a width of 40: 20 * 40 / 90 is 8.9, rounded to 9.
  await expect.poll(() => looksOf(card).then(([first]) => first)).toBe('40 x 9, rgb 68 204 17');
  // Five for the pictures in the body. The button's icon is missing too, but it leaves no img
  // behind.
  await expect.poll(() => card.locator('img').count()).toBe(5);
});
