/*
 * Opens one kind of file after another in the preview and checks what the reader gets: documents,
 * PDFs, tables, code, images, and files that are too large, broken or of an unknown type. Tests
 * mostly post their own files, and use the sample files of the Reference chat for the rest.
 * Several open a second file in the same panel on purpose, because state kept from the first one,
 * such as a scroll position or an error, is part of what they check.
 */
import { DAWN } from '@service/sample/attachments';
import { workbook } from '@service/sample/officeFiles';
import { ROUTES } from '@service/sample/reference';
import type { Locator, Route } from 'playwright-core';
import { expect } from 'vitest';
import { topOf } from '../chat/steps';
import { pdf, stream } from '../hostile/pdfPayloads';
import { test } from '../support/journey';
import {
  cellsOf,
  choose,
  control,
  openFile,
  openReference,
  pageField,
  postFile,
  preview,
  reads,
  sourceOf,
} from './steps';

const MIB = 1024 * 1024;

test('each entry of a document’s outline brings its own heading to the top', async ({ newProfile }) => {
  const page = await openReference(await newProfile({ user: 'ann' }));
  await openFile(page, 'guide.md');
  await preview(page).getByRole('cell', { name: 'Scree' }).waitFor();
  await preview(page).locator('.katex-display').waitFor();

  await control(page, 'Expand outline').click();
  const outline = preview(page).getByRole('navigation', { name: 'Outline' });
  // Measured against the outline's top edge, so the result does not depend on where the panel lies
  // in the window.
  const belowTop = async (heading: Locator) => Number(await topOf(heading)) - Number(await topOf(outline));
  for (const name of ['Fixes', 'The card']) {
    await outline.getByRole('button', { name }).last().click();
    // A precision of -1 allows a difference of less than 5, so anything between 11 and 21 pixels
    // passes.
    await expect.poll(() => belowTop(preview(page).getByRole('heading', { name }).last())).toBeCloseTo(16, -1);
    await expect.poll(() => outline.getByRole('button', { name }).last().getAttribute('aria-current')).toBeTruthy();
  }

  await choose(page, 'Source');
  await sourceOf(page).locator('[data-line="1"]', { hasText: '# Field guide' }).waitFor();
  // The two names are the two states of one button, so a count of zero means that it is gone
  // whichever state it was in.
  expect(await control(page, 'Expand outline').or(control(page, 'Collapse outline')).count()).toBe(0);
});

test('a PDF turns its pages and zooms, and a broken one says so', async ({ newProfile, service }) => {
  const page = await openReference(await newProfile({ user: 'ann' }));
  await openFile(page, 'handbook.pdf');
  await reads(page, 'of 12');
  await reads(page, 'Leaf 1 of the handbook');
  const isOn = (number: number) => expect.poll(() => pageField(page).inputValue()).toBe(String(number));

  // The handbook has 12 pages: 99 is out of range and the field must fall back to page 1, while 5
  // is accepted.
  for (const [typed, shown] of [
    ['99', 1],
    ['5', 5],
  ] as const) {
    await pageField(page).fill(typed);
    await pageField(page).press('Enter');
    await isOn(shown);
  }
  // The click takes the focus out of the page field, so that the arrow key moves the document and
  // not the caret.
  await preview(page).getByText('Leaf 5 of the handbook').click();
  await page.keyboard.press('ArrowDown');
  await isOn(6);
  await choose(page, 'Outline');
  await preview(page).getByRole('link', { name: 'Huts' }).click();
  await isOn(7);

  // parseInt keeps the leading digits and drops whatever follows them, such as a percent sign.
  const scale = async () => Number.parseInt(await preview(page).locator('output').innerText(), 10);
  await choose(page, 'Thumbnails');
  // Waits until the sheet has its width beside the thumbnails; a scale read earlier could belong
  // to another layout. A sheet without a box gives undefined, which also makes the poll try again.
  await expect
    .poll(async () => (await preview(page).locator('.vz-pdf__sheet').first().boundingBox())?.width)
    .toBeGreaterThan(270);
  const fitted = await scale();
  await control(page, 'Zoom in').click();
  expect(await scale()).toBeGreaterThan(fitted);
  await control(page, 'Fit width').click();
  expect(await scale()).toBe(fitted);
  await isOn(7);
  // The wheel acts on whatever is under the mouse, so the mouse has to be over the pages first.
  await preview(page).locator('.vz-pdf__pages').hover();
  await page.mouse.wheel(0, 10_000);
  await isOn(12);

  await postFile(service, 'broken.pdf', 'Only words');
  await openFile(page, 'broken.pdf');
  await reads(page, 'PDF failed to load');
  expect(await preview(page).getByRole('status').count()).toBe(0);
  await openFile(page, 'handbook.pdf');
  // The handbook comes back at the page where it was left, even though a file that failed to load
  // was shown in between.
  await isOn(12);
  await reads(page, 'Leaf 12 of the handbook');
});

test('a PDF has its masks and corrected tones', async ({ newProfile, service }) => {
  // Maps a value x to 1 - x, so 0 becomes 1 and 1 becomes 0. It serves both as the tone curve and
  // inside the mask.
  const inverse = '/TR<</FunctionType 2/Domain[0 1]/C0[1]/C1[0]/N 1>>';
  // The numbers 6, 7 and 8 refer to the last three arguments in their order, so these must not be
  // swapped. Red (1 0 0) fills the upper half and is inverted to cyan (0 1 1). Blue fills the
  // lower half through a mask that is white on the left; inverted, it hides the left and lets the
  // right show.
  const content = pdf(
    '/ExtGState<</Tone 6 0 R/Mask 7 0 R>>',
    'q /Tone gs 1 0 0 rg 0 400 600 400 re f Q /Mask gs 0 0 1 rg 0 0 600 400 re f',
    `<<${inverse}>>`,
    `<</SMask<</S/Luminosity/G 8 0 R${inverse}>>>>`,
    stream('/Subtype/Form/BBox[0 0 600 800]/Group<</S/Transparency/CS/DeviceGray>>', '1 g 0 0 300 400 re f'),
  );
  await postFile(service, 'tones.pdf', content);
  const page = await openReference(await newProfile({ user: 'ann' }));
  await openFile(page, 'tones.pdf');
  const sheet = preview(page).locator('.vz-pdf__sheet canvas').first();
  const colours = () =>
    sheet.evaluate((picture: HTMLCanvasElement) => {
      // Shrinks the sheet to 4 by 4 pixels, so that a corner pixel stands for its whole area:
      // upper left cyan, lower left the white paper, lower right blue.
      const copy = document.createElement('canvas').getContext('2d');
      copy?.drawImage(picture, 0, 0, 4, 4);
      const colourAt = (x: number, y: number) => copy?.getImageData(x, y, 1, 1).data.join(' ');
      return [colourAt(0, 0), colourAt(0, 3), colourAt(3, 3)];
    });
  await expect.poll(colours).toEqual(['0 255 255 255', '255 255 255 255', '0 0 255 255']);
});

test('workbooks, CSV and JSON show what their files hold', async ({ newProfile, service }) => {
  const page = await openReference(await newProfile({ user: 'ann' }));
  const rows = preview(page).getByRole('row');
  await openFile(page, 'routes.xlsx');
  await reads(page, '200 rows');
  // The sheet has 200 rows, but only those near the visible part may be in the page.
  expect(await rows.count()).toBeLessThan(50);
  await preview(page).getByRole('tab', { name: 'Huts' }).click();
  await reads(page, '3 rows');

  await openFile(page, 'codes.csv');
  // Two columns share a name and both must stay. In the row below, 007 must keep its zeros, so
  // codes are not to be read as numbers.
  await expect.poll(() => cellsOf(rows.nth(0))).toEqual(['Code', 'Name', 'Name']);
  expect(await cellsOf(rows.nth(1))).toEqual(['007', 'Larch Hut', '落叶松小屋']);

  const words = 'A remark that no column is wide enough for, however it is set';
  await postFile(service, 'remarks.csv', `REMARK,DIMENSIONS_MM,Mail\n"${words}",7,commander@swimming.example`);
  await openFile(page, 'remarks.csv');
  await reads(page, '1 row');
  // Text that is wider than its cell is cut off. Only the long remark may be; the headers and the
  // mail address have to fit.
  const cutCells = (cells: Element[]) =>
    cells.filter((cell) => cell.scrollWidth > cell.clientWidth).map((cell) => cell.textContent);
  expect(await preview(page).locator('th, td').evaluateAll(cutCells)).toEqual([words]);
  await preview(page).getByRole('cell', { name: words }).hover();
  await page.getByRole('tooltip', { name: words }).waitFor();

  await openFile(page, 'ids.json');
  // This is 2^63 - 1, more than a JavaScript number holds exactly: parsed and printed again it
  // would end in 6000. The digits must come from the file's text.
  await expect.poll(() => sourceOf(page).textContent()).toContain('"largest": 9223372036854775807,');
  await openFile(page, 'events.jsonl');
  // The third line breaks off in the middle, so it counts as a line but not as a record. The Code
  // view still shows it.
  await reads(page, '3 lines · 2 valid records');
  await reads(page, '9223372036854775807');
  await choose(page, 'Code');
  await expect.poll(() => sourceOf(page).textContent()).toContain('{"id":3,"event":"cut off');

  // An xlsx file is a ZIP archive with its directory at the end, so its beginning alone cannot be
  // opened.
  await postFile(service, 'cut.xlsx', ROUTES.bytes().slice(0, 2000));
  await openFile(page, 'cut.xlsx');
  await preview(page).getByRole('alert').getByRole('button', { name: 'Retry' }).waitFor();
});

test('each sheet is found again where it was left, and a workbook opens at the start of its first', async ({
  newProfile,
  service,
}) => {
  const peaks = Array.from({ length: 200 }, () => Array.from({ length: 30 }, () => 7));
  await postFile(service, 'peaks.xlsx', workbook('peaks.xlsx', { Peaks: peaks, Huts: [['Hut'], ['Larch']] }).bytes());
  const page = await openReference(await newProfile({ user: 'ann' }));
  const table = preview(page).locator('.vz-data-table');
  const place = () => table.evaluate(({ scrollLeft, scrollTop }) => [scrollLeft, scrollTop]);
  await openFile(page, 'peaks.xlsx');
  await table.evaluate((element) => element.scrollTo(500, 3000));
  await preview(page).getByRole('tab', { name: 'Huts' }).click();
  await reads(page, 'Larch');
  await preview(page).getByRole('tab', { name: 'Peaks' }).click();
  await expect.poll(place).toEqual([500, 3000]);

  await preview(page).getByRole('tab', { name: 'Huts' }).click();
  await openFile(page, 'codes.csv');
  await reads(page, '007');
  await openFile(page, 'peaks.xlsx');
  // 200 rows were written, and the first serves as the header, which leaves 199. Unlike the PDF
  // above, a workbook that is opened again forgets its place.
  await reads(page, '199 rows');
  expect(await place()).toEqual([0, 0]);
});

test('copied code is the file’s text, without the numbers of its lines', async ({ newProfile, service }) => {
  const code = Array.from({ length: 450 }, (_, line) => (line % 3 ? `  let a${line} = "${line}";` : '')).join('\n');
  await postFile(service, 'long.js', `// long\n${code}`);
  const page = await openReference(await newProfile({ user: 'ann' }));
  await openFile(page, 'long.js');
  await sourceOf(page).locator('.hljs-keyword').first().waitFor();
  await sourceOf(page).selectText();
  await expect.poll(() => page.evaluate(() => getSelection()?.toString().trim())).toBe(`// long\n${code}`);
});

test('a large text is plain, and a too large one is not read, whatever its sender says', async ({
  newProfile,
  service,
}) => {
  await postFile(service, 'large.txt', { fill: 'First words\n', bytes: MIB });
  const { path } = await postFile(service, 'huge.txt', { fill: 'x', bytes: 30 * MIB });
  await postFile(service, 'liar.txt', { fill: 'y', bytes: 30 * MIB, declaredSize: 1 });
  const page = await openReference(await newProfile({ user: 'ann' }));
  await openFile(page, 'large.txt');
  await reads(page, 'This file is large (1.0 MB), so syntax highlighting is disabled.');
  // Only part of the text may be in the page: fewer than about 52,400 characters of a full MiB.
  expect((await sourceOf(page).innerText()).length).toBeLessThan(MIB / 20);

  for (const name of ['huge.txt', 'liar.txt']) {
    await openFile(page, name);
    await reads(page, 'This file is too large (30.0 MB). Download it to view locally.');
    expect(await sourceOf(page).count()).toBe(0);
  }
  // This path belongs to huge.txt, whose content must not be requested at all.
  expect(await service.requests(path)).toEqual([]);
});

test('the last line is in reach of a file that is higher than a browser can scroll', async ({
  newProfile,
  service,
}) => {
  const page = await openReference(await newProfile({ user: 'ann' }));
  for (const name of ['tall.txt', 'tall.csv']) {
    // Two million line breaks make 2,000,001 lines, with text only in the first and the last.
    await postFile(service, name, `First${'\n'.repeat(2_000_000)}Last`);
    await openFile(page, name);
    const area = preview(page).locator(name === 'tall.txt' ? '.vz-source' : '.vz-data-table');
    await area.getByText('First').waitFor();
    // Scrolls and reads in one go, possibly before the new lines are drawn, so the poll repeats
    // both until the end has arrived.
    const readEnd = (element: Element) => {
      element.scrollTop = element.scrollHeight;
      return element.textContent;
    };
    await expect.poll(() => area.evaluate(readEnd)).toContain('Last');
  }
});

test('a failure can be retried and sticks to no other file; an unknown type downloads', async ({
  newProfile,
  service,
}) => {
  await service.fault({ path: 'file/chat/sample/route.ts', status: 500, times: 1 });
  await postFile(service, 'broken.png', 'Only words');
  await postFile(service, 'dawn.png', DAWN.bytes());
  const page = await openReference(await newProfile({ user: 'ann' }));
  await openFile(page, 'route.ts');
  await reads(page, 'HTTP 500: Internal Server Error');
  // Fails the second attempt in the browser itself, after the service failed the first. Both
  // faults apply once, so the third attempt gets through.
  await page.route('**/route.ts*', (route) => route.abort(), { times: 1 });
  await control(page, 'Retry').click();
  await reads(page, 'Failed to load');
  await control(page, 'Retry').click();
  await reads(page, 'hoursOf');

  await openFile(page, 'broken.png');
  await reads(page, 'Image failed to load');
  await openFile(page, 'dawn.png');
  await preview(page).locator('img[data-state=loaded]').waitFor();

  await openFile(page, 'notes.docx');
  await reads(page, 'Preview is not supported for this file type');
  // The wait has to begin before the click, or a quick download could be missed.
  const [download] = await Promise.all([page.waitForEvent('download'), control(page, 'Download').last().click()]);
  expect(download.suggestedFilename()).toBe('notes.docx');
});

test('a PDF that is closed while it loads leaves no error behind', async ({ newProfile, service }) => {
  await postFile(service, 'slow.pdf', pdf('', '0 0 9 9 re f'));
  await postFile(service, 'next.txt', 'Next');
  const page = await openReference(await newProfile({ user: 'ann' }));
  for (let time = 0; time < 5; time++) {
    // Holds the request without answering it, so the PDF is still loading when the next file is
    // opened. The handler is set before the file is opened and serves one request, so each round
    // sets its own.
    const asked = new Promise<Route>((hold) => void page.route('**/slow.pdf*', hold, { times: 1 }));
    await openFile(page, 'slow.pdf');
    const route = await asked;
    await openFile(page, 'next.txt');
    // The page may have dropped the request by itself when the file was closed; aborting it then
    // can fail, which does not matter here.
    await route.abort().catch(() => {});
    await sourceOf(page).getByText('Next').waitFor();
  }
});
