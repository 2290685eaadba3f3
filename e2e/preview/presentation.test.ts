/*
 * Checks that a deck file is shown page by page, each page in a frame of its own height. The deck
 * is JSON with a total and a list of pages, given as inline content or as the address of a posted
 * file.
 */
import { expect } from 'vitest';
import { journeyWithModule } from '../support/journeyWithModule';
import { openFile, openReference, postFile, preview, reads } from './steps';

const test = journeyWithModule(new URL('./testDeck.ts', import.meta.url), 'testDeck');

test('each page of a presentation is as high as it reports, scaled to the panel', async ({ newProfile, service }) => {
  const { path } = await postFile(service, 'second.html', '<body><div style="height: 1280px">Tall</div></body>');
  // The first page has both content and an address, and its content is what must show.
  const data = [{ content: '<h1 style="margin: 0; height: 720px">中文</h1>', url: '/never' }, { url: `/${path}` }];
  await postFile(service, `Bo's "<!--<script>.deck`, JSON.stringify({ total: 2, data }));
  // Differs from the good deck only in its total, a string instead of a number, which must be
  // refused.
  await postFile(service, 'odd.deck', JSON.stringify({ total: '2', data }));
  const page = await openReference(await newProfile({ user: 'ann' }));
  await openFile(page, `Bo's "<!--<script>.deck`);

  const slide = (name: string) => preview(page).getByRole('region', { name });
  async function ratioOf(name: string) {
    const { width = 1, height = 0 } = (await slide(name).locator('iframe').boundingBox()) ?? {};
    // The ratios fit a page laid out 1280 wide: 720 / 1280 gives 0.56 and 1280 / 1280 gives 1.00.
    // A frame without a box yields 0.00, so the poll goes on.
    return width < 432 ? (height / width).toFixed(2) : 'not scaled';
  }
  await slide('1/2').frameLocator('iframe').frameLocator('iframe').getByText('中文').waitFor();
  await expect.poll(() => Promise.all(['1/2', '2/2'].map(ratioOf))).toEqual(['0.56', '1.00']);
  await slide('2/2').getByRole('button', { name: 'Source' }).click();
  await slide('2/2').getByText('"height: 1280px"').waitFor();

  await openFile(page, 'odd.deck');
  await reads(page, 'Invalid PPT data format');
});
