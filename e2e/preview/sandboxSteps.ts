import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import type { Service } from '../support/profile';
import { control, frameOf, openFile, postFile } from './steps';

/** A document's own storage is one in its memory, so it asks a frame without that, too. */
const INTRUDER = `<body><script>
const bare = document.body.appendChild(document.createElement('iframe')).contentWindow;
const attempts = {
  storage: () => localStorage.length + sessionStorage.length || bare.localStorage,
  parent: () => parent.document,
  top: () => (top.location = 'about:blank'),
  window: () => open('about:blank'),
  bridge: () => window.ipc || window.zunoDesktop,
};
const refused = Object.keys(attempts).filter((name) => { try { return !attempts[name](); } catch { return true; } });
document.body.append('Refused: ' + refused);
</script>`;

/** A report runs, and a hostile document reaches nothing. */
export async function trySandbox(page: Page, service: Service): Promise<void> {
  const [address, windows] = [page.url(), page.context().pages().length];
  await openFile(page, 'report.html');
  const frame = frameOf(page);
  await frame.getByRole('heading', { name: 'Season report 季度报告' }).waitFor();
  // To a page, the driver's mouse never is over a frame of another process, which seems to steal the focus from a field.
  await control(page, 'Close').focus();
  await frame.getByRole('button', { name: 'Clicks: 0' }).click();
  await frame.getByRole('link', { name: 'To the end' }).click();
  await expect.poll(() => frame.locator('body').evaluate(() => scrollY)).toBeGreaterThan(1000);
  expect(await frame.getByRole('button').textContent()).toBe('Clicks: 1');

  await postFile(service, 'intruder.html', INTRUDER);
  await openFile(page, 'intruder.html');
  await frame.getByText('Refused: storage,parent,top,window,bridge').waitFor();
  expect([page.url(), page.context().pages().length]).toEqual([address, windows]);
}
