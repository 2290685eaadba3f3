/*
 * Follows captures from the request to the delivery in a test shell, where the capture tool
 * finishes when the test says so. The tests check who receives the capture, the file's content and
 * mode, and its removal. The temporary directory starts with `.keep` alone, which the clean-up
 * must leave.
 */
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { IPC_SCREENSHOTS_OK, IPC_SCREENSHOTS_START } from '@shared/channels';
import { expect, test } from 'vitest';
import { startTestShell } from './testing/testShell';

const PNG = new TextEncoder().encode('picture');
const SHORTCUT = 'CommandOrControl+shift+a';
const files = { 'temp/.keep': '' };

test('a capture goes to the page that asked, in a private file that ends with the process or at the next start', async () => {
  const { page, desktop, home, exitSteps, openExtraWindow } = await startTestShell({ files });
  const { contents } = await openExtraWindow();
  contents.sendFromPage(IPC_SCREENSHOTS_START);
  expect(desktop.captureTool.running).toBe(true);
  desktop.captureTool.finish('ok', PNG);

  const filePath = join(home, 'temp', readdirSync(join(home, 'temp')).find((name) => name.endsWith('.png')) ?? '');
  // The extra window asked, so the main page's list stays empty.
  expect([contents.sent, page.sent]).toEqual([[{ channel: IPC_SCREENSHOTS_OK, payload: { filePath } }], []]);
  expect([readFileSync(filePath, 'utf8'), statSync(filePath).mode & 0o777]).toEqual(['picture', 0o600]);
  const left = () => readdirSync(join(home, 'temp'));
  for (const step of exitSteps) step();
  expect(left()).toEqual(['.keep']);

  // This capture is stored after the exit steps have run, so only the next start on the same home
  // can remove it.
  desktop.captureTool.finish('ok', PNG);
  expect(left()).toHaveLength(2);
  await startTestShell({ home });
  expect(left()).toEqual(['.keep']);
});

test('the shortcut delivers only when the main window had the focus', async () => {
  const { page, desktop, openExtraWindow } = await startTestShell({ files });
  desktop.shortcuts.get(SHORTCUT)?.();
  desktop.captureTool.finish('ok', PNG);
  // The extra window now has the focus, so the second capture finds no receiver.
  const extra = await openExtraWindow();
  desktop.shortcuts.get(SHORTCUT)?.();
  desktop.captureTool.finish('ok', PNG);
  expect([page.sent.length, extra.contents.sent.length]).toEqual([1, 0]);
});
