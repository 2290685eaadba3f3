import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { open } from '../chat/steps';
import { startSignedIn } from '../shell/steps';
import type { DesktopProgram } from '../support/DesktopProgram';
import { test } from '../support/desktop';
import { trySandbox } from './sandboxSteps';
import { control, openFile, reads } from './steps';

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
  await expect.poll(() => desktop.opened()).toEqual([`${service.origin}/file/chat/sample/report.html`]);
  expect([desktop.pages().length, await page.getByRole('alert').count()]).toEqual([1, 0]);
});
