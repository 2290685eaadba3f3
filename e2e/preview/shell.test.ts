import { expect } from 'vitest';
import { open } from '../chat/steps';
import { startSignedIn } from '../shell/steps';
import { test } from '../support/desktop';
import { trySandbox } from './sandboxSteps';
import { control, openFile, reads } from './steps';

test('the desktop window shows PDFs and sandboxed reports, and hands a report to the browser', async ({
  desktop,
  service,
}) => {
  const page = await startSignedIn(desktop, 'ann');
  await page.getByRole('tab', { name: 'Recent' }).click();
  await open(page, 'Reference');
  await openFile(page, 'handbook.pdf');
  await reads(page, 'Leaf 1 of the handbook');
  await openFile(page, 'routes.xlsx');
  await reads(page, '200 rows');
  await trySandbox(page, service);

  await openFile(page, 'report.html');
  await control(page, 'Open in new tab').click();
  await expect.poll(() => desktop.opened()).toEqual([`${service.origin}/file/chat/sample/report.html`]);
  expect([desktop.pages().length, await page.getByRole('alert').count()]).toEqual([1, 0]);
});
