import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { field, log } from '../chat/steps';
import { test } from '../support/journey';
import { control, openFile, openReference, postFile, preview, reads } from './steps';

async function copied(page: Page): Promise<string> {
  await page.keyboard.press('Control+C');
  return page.evaluate(() => navigator.clipboard.readText());
}

test('what is selected of a file is copied as the file has it, also where it has left the view', async ({
  newProfile,
  service,
}) => {
  const textWith = (count: number) =>
    Array.from({ length: count }, (_, line) => (line % 3 ? `\t${line}:\u00a0${'x '.repeat(line % 50)}` : '')).join(
      '\n',
    );
  const rows = Array.from({ length: 3000 }, (_, row) => [`n${row}`, row % 2 ? '' : 'two\nlines', `v${row}`]);
  const csv = rows.map((cells) => cells.map((cell) => `"${cell}"`).join()).join('\n');
  const table = rows.map((cells) => cells.join('\t').replace('\n', ' ')).join('\n');
  const files = [
    { name: 'short.js', content: `\n${textWith(450)}\nBottom\n` },
    { name: 'long.txt', content: `\n${textWith(9000)}\n${'y'.repeat(9000)}\nBottom\n` },
    { name: 'rows.csv', content: `Name,Note,Value\n${csv}`, all: `Name\tNote\tValue\n${table}`, stretch: table },
  ];
  for (const { name, content } of files) await postFile(service, name, content);
  const page = await openReference(
    await newProfile({ user: 'ann', permissions: ['clipboard-read', 'clipboard-write'] }),
  );

  for (const { name, content, all = content, stretch = content.trimEnd() } of files) {
    await openFile(page, name);
    const area = preview(page).locator('.vz-source, .vz-data-table');
    const pieces = area.locator('.vz-source__line, .vz-source__text, td');
    await pieces.first().waitFor();
    await page.keyboard.press('Control+A');
    expect(await copied(page)).toBe(all);

    // The first click only ends the selection.
    await pieces.first().click({ position: { x: 20, y: 5 } });
    await pieces.first().click({ position: { x: 20, y: 5 } });
    const scrollTo = (part: number) =>
      area.evaluate((element, place) => element.scrollTo(0, element.scrollHeight * place), part);
    await expect.poll(() => scrollTo(1).then(() => pieces.last().textContent())).toMatch(/Bottom\n$|v2999$/);
    const { width = 0, height = 0 } = (await pieces.last().boundingBox()) ?? {};
    await pieces.last().click({ position: { x: width - 1, y: height - 5 }, modifiers: ['Shift'] });
    await scrollTo(0.5);
    expect(await copied(page)).toBe(stretch);
  }

  await preview(page).getByRole('cell', { name: 'n1500', exact: true }).click({ clickCount: 3 });
  expect(await copied(page)).toBe('n1500');
  await control(page, 'Close').click();
  await field(page).and(page.locator(':focus')).waitFor();

  for (const [name, title] of [
    ['guide.md', 'Field guide'],
    ['handbook.pdf', 'Packing'],
  ] as const) {
    await openFile(page, name);
    await reads(page, title);
    await control(page, 'Download').press('Control+A');
    expect((await copied(page)).split('\n')[0]).toBe(title);
  }

  await openFile(page, 'rows.csv');
  await log(page).focus();
  await page.keyboard.press('Control+A');
  expect(await copied(page)).toContain('Above are historical messages');
});
