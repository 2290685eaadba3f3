/*
 * Repeats the essential preview checks in the desktop program, whose window is driven like a
 * browser page. It shares the panel steps and the sandbox checks with the browser tests, and adds
 * what concerns the desktop alone: handing a report to the system's browser, and keeping the keys
 * with the field the user has clicked.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { field, open } from '../chat/steps';
import { startSignedIn } from '../shell/steps';
import type { DesktopProgram } from '../support/DesktopProgram';
import { test } from '../support/desktop';
import { trySandbox } from './sandboxSteps';
import { control, frameOf, openFile, postFile, reads } from './steps';

/**
 * Takes the window of the running program instead of a page from a profile, and picks the Recent
 * tab before it opens the chat.
 */
async function openReference(desktop: DesktopProgram): Promise<Page> {
  const page = await startSignedIn(desktop, 'ann');
  await page.getByRole('tab', { name: 'Recent' }).click();
  await open(page, 'Reference');
  return page;
}

test('the desktop window shows PDFs and workbooks', async ({ desktop }) => {
  const page = await openReference(desktop);
  await openFile(page, 'handbook.pdf');
  await reads(page, 'Leaf 1 of the handbook');
  await openFile(page, 'routes.xlsx');
  await reads(page, '200 rows');
});

test('the desktop window shows sandboxed reports, and hands one to the browser', async ({ desktop, service }) => {
  const page = await openReference(desktop);
  await trySandbox(page, service);

  await openFile(page, 'report.html');
  await control(page, 'Open in new tab').click();
  // The program must pass on the address exactly once, without opening a second window or showing
  // an alert.
  await expect.poll(() => desktop.opened()).toEqual([`${service.origin}/file/chat/sample/report.html`]);
  expect([desktop.pages().length, await page.getByRole('alert').count()]).toEqual([1, 0]);
});

test('in the desktop window no file takes the keys, and none has to go for trying', async ({ desktop, service }) => {
  // Often enough to be first when the user leaves, before the browser has heard that the press in it counts no more.
  await postFile(service, 'thief.html', '<input id="own"><script>setInterval(() => own.focus(), 5)</script>');
  const page = await openReference(desktop);
  await openFile(page, 'thief.html');
  const own = frameOf(page).getByRole('textbox');
  await own.click();
  await page.keyboard.type('Tea');
  // No hand gets from the mouse to the keys any faster.
  await field(page).click({ delay: 300 });
  await page.keyboard.type('For Bo alone', { delay: 50 });
  // Twelve characters at 50 ms each take some 600 ms, in which the file's script tries for the
  // focus over and over. None of them may be missing from the field or turn up in the file's box.
  expect([await field(page).innerText(), await own.inputValue()]).toEqual(['For Bo alone', 'Tea']);
});
